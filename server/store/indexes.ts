/** Where a table is searched by what it refers to: whoever deletes a record looks for it there too. */
export const indexes = `
create index session_of on academic_session(branch);
create index enrolment_of on enrolment(account);
create index enrolled_section on enrolment(section);
create index booked_for on ledger(receipt);
create index mark_in on mark(subject);
create index rating_in on rating(subject);
create index exam_version_to on exam_version(question);
create index test_choice_of on test_choice(question);
create index receipt_for on receipt(charge);
create index payment_for on payment(charge);
create index homework_in on homework(subject);
create index slot_for on slot(subject);
create index lesson_attendance_in on lesson_attendance(subject);
create index account_photo on account(photo);
create index exam_sheet_in on exam_sheet(exam);
create index batch_chapter_in on batch_chapter(chapter);
create index charged_for on charge(class_fee);
create index term_maximum_in on term_maximum(subject);
create index attendance_in on attendance(academic_session);
`;
