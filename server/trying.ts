/** Calls any method of the server with fitting arguments, for tests and measurements that go through all of them. */
import { toStoredList } from '../contract/attachments.ts';
import { type Context, paramsOf, service } from '../contract/service.ts';
import { keyOfPayment, openPayment } from './domain/payments.ts';
import type { Kinds } from './domain/records.ts';
import { signedKey } from './domain/secrets.ts';
import { answersKey, type Sheet, sittingKey } from './domain/sittings.ts';
import { addPart, keyOfPart, pictureKey } from './domain/website.ts';
import type { servedMethods } from './remoting.ts';
import { store } from './store/store.ts';
import type { ActingPerson } from './testing.ts';

/**
 * Runs a query, or an insert that ends in "returning id", and returns the `id` of the first row. An insert of a row that
 * may exist already has to update it, because "on conflict do nothing" returns no id.
 */
const idOf = (query: string) => String(store.one<{ id: number }>(query)!.id);

const anyExamSheet = () => store.one<Sheet>('select * from exam_sheet order by id limit 1')!;
/** A picture in an album of the school's website. */
const picture = { id: 'f1', name: 'a.jpg', size: 1, duration: '' };
/** A test of the type "A", which is a quiz, in a learning subject of Greenfield School. */
const quiz = { learning_subject: 1, type: 'A', title: 'A', text: 'A', options: 2 };

/**
 * The id of a record of Greenfield School for each kind of record. The school is the organisation 12, and its head
 * branch has the id 1. In tables without a branch, the demo's first record is one of this school. Some kinds have
 * signed ids, which `signedKey` makes. A new kind needs a line here.
 */
const records: Record<keyof Kinds, () => string> = {
  assignment: () => signedKey('assignment', 1),
  batch: () => records.section(),
  // Chapters of batches are something that only coaching institutes have, so this adds one to a section of the school.
  batchChapter: () =>
    signedKey(
      'batch chapter',
      idOf(
        `insert into batch_chapter(section, chapter) values (${records.section()}, 1)
         on conflict(section, chapter) do update set chapter = 1 returning id`,
      ),
    ),
  booking: () => idOf('select id from ledger where branch = 1'),
  branch: () => '1',
  class: () => idOf('select id from class where branch = 1'),
  classGroup: () => idOf('select id from section where branch = 1'),
  chapter: () => signedKey('chapter', 1),
  chapterVideo: () => idOf("select min(id) id from material where kind = 'V'"),
  chapterFile: () => signedKey('chapter file', idOf("select min(id) id from material where kind = 'F'")),
  colleague: () => signedKey('member', 1),
  charge: () =>
    idOf(
      'select charge.id from charge join account on account.id = charge.account where branch = 1 and receipt is null',
    ),
  postComment: () =>
    signedKey(
      'comment',
      idOf('select post_comment.id from post_comment join post on post.id = post_comment.post where post.branch = 1'),
    ),
  cycle: () => idOf('select max(id) id from cycle where branch = 1'),
  document: () => {
    const file = records.upload();
    const account = records.member();
    store.run(
      "insert into document(file, account, name, type, time) values (?, ?, 'a.pdf', '1', 0) on conflict do nothing",
      file,
      account,
    );
    return file;
  },
  enrolment: () =>
    idOf('select enrolment.id from enrolment join account on account.id = enrolment.account where branch = 1'),
  entry: () => idOf('select id from calendar_entry where organisation = 12'),
  fellow: () => signedKey('member', 1),
  anyFolder: () => records.folder(),
  folder: () => idOf('select id from drive_folder where branch = 1 and parent is null'),
  contribution: () => signedKey('answer', 1),
  exam: () => signedKey('exam', 1),
  examDraft: () => signedKey('exam', idOf("select id from exam where state = 'D'")),
  examQuestion: () => signedKey('exam question', 1),
  examAnswers: () => answersKey(anyExamSheet()),
  examSheet: () => sittingKey({ id: anyExamSheet().exam }, anyExamSheet().account),
  examSection: () => signedKey('exam section', 1),
  group: () => signedKey('chat group', idOf('select id from chat_group where branch = 1')),
  mark: () =>
    idOf("select exam || '-' || subject || '-' || account id from mark where exam = (select min(id) from term_exam)"),
  member: () => idOf("select id from account where branch = 1 and role = 'E'"),
  headSubject: () => signedKey('learning subject', 1),
  learningSubject: () => signedKey('learning subject', 1),
  lesson: () => signedKey('chapter', 1),
  libraryVideo: () => idOf('select min(id) id from library_video'),
  notice: () => idOf('select id from notice where branch = 1'),
  page: () => signedKey('page', idOf('select id from community_page where branch = 1')),
  post: () => signedKey('post', idOf('select id from post where branch = 1')),
  payment: () =>
    // Without a charge, the payment is for the fee.
    keyOfPayment(openPayment(Number(records.student()), null)!),
  place: () => idOf('select id from section where branch = 1'),
  poll: () => idOf('select id from poll where branch = 1'),
  ownQuestionComment: () => signedKey('question comment', idOf('select min(id) id from question_comment')),
  removableFile: () => signedKey('file', idOf('select min(file) id from drive_file')),
  ownPromotion: () => records.promotion(),
  promotion: () => idOf('select id from promotion where branch = 1'),
  promotionContact: () => idOf('select min(id) id from promotion_contact'),
  promotionDetail: () => idOf('select min(id) id from promotion_detail'),
  question: () => signedKey('question', 1),
  enquiry: () => idOf('select id from enquiry where branch = 1'),
  rating: () =>
    idOf("select cycle || '-' || subject || '-' || account id from rating where cycle = (select min(id) from cycle)"),
  receipt: () => idOf('select receipt.id from receipt join account on account.id = receipt.account where branch = 1'),
  route: () => idOf('select id from route where branch = 1'),
  traveller: () => idOf('select min(id) id from traveller'),
  student: () => idOf("select id from account where branch = 1 and role = 'S'"),
  photoOwner: () => records.member(),
  scheduledTest: () =>
    signedKey('test', store.add('test', { ...quiz, section: records.section(), starts: 0, ends: 1 })),
  section: () => idOf('select id from section where branch = 1'),
  submission: () => signedKey('submission', 1),
  session: () => idOf('select id from academic_session where branch = 1'),
  slot: () =>
    String(
      store.add('slot', {
        section: records.section(),
        weekday: 1,
        subject: records.subject(),
        teacher: records.member(),
        starts: '09:00',
      }),
    ),
  subject: () => idOf('select id from subject where branch = 1'),
  subjectAuthor: () => signedKey('subject author', 1),
  subjectClass: () => signedKey('subject class', 1),
  summary: () => signedKey('summary', idOf("select min(id) id from material where kind = 'S'")),
  termExam: () => idOf('select min(id) id from term_exam'),
  teacher: () => records.member(),
  test: () => records.scheduledTest(),
  testQuestion: () =>
    signedKey(
      'test question',
      idOf('insert into test_question(test) select id from test where learning_subject = 1 limit 1 returning id'),
    ),
  // Only Summit Classes, the coaching institute, has sheets of tests.
  testSheet: () => signedKey('test sheet', idOf('select id from test_sheet')),
  topic: () => signedKey('topic', 1),
  websiteAlbum: () => keyOfPart(addPart(1, 'album', { name: 'Sports' })),
  websiteBranch: () => keyOfPart(addPart(1, 'branch', { name: 'Hilltop' })),
  websiteDetail: () => keyOfPart(addPart(1, 'detail', { heading: 'Training' })),
  websitePicture: () =>
    pictureKey({ album: addPart(1, 'album', { name: 'Sports', files: toStoredList([picture]) }), file: picture.id }),
  websiteProgramme: () => keyOfPart({ branch: 1, section: 'programme', number: 1 }),
  videoCategory: () => idOf('select min(id) id from video_category'),
  worksheet: () => idOf('select id from worksheet where branch = 1'),
  worksheetSubmission: () =>
    idOf(
      `insert into worksheet_submission(worksheet, account, time)
       values (${records.worksheet()}, ${records.student()}, 0)
       on conflict(worksheet, account) do update set time = 0 returning id`,
    ),
  writtenTest: () => signedKey('test', store.add('test', quiz)),
  upload: () => idOf("select id from file where module = 'NOTICE' and organisation = 12"),
};

type ServedMethod = ReturnType<typeof servedMethods>[number];
/**
 * Returns "S" for a method that only schools have, and "C" for one that only coaching institutes have. The addresses of
 * these methods end in this letter, as in "Orvell dwrCoachingOVService.getBatchLst S".
 */
export const typeWithMethod = ({ address }: Pick<ServedMethod, 'address'>) => address.split(' ')[2];
/** Calls a method with records of Greenfield School. All other arguments get their value in `values`, or 1. */
export async function tryMethod(
  { address, method }: ServedMethod,
  caller: ActingPerson,
  values: Partial<Record<string, string>> = {},
) {
  const args = Object.fromEntries(
    paramsOf(method.params).map(({ name, recordKind, isList, isNumber }) => {
      const otherValue = isNumber ? 1 : (values[name] ?? '1');
      const value = recordKind ? records[recordKind as keyof Kinds]() : otherValue;
      return [name, isList ? [value] : value];
    }),
  );
  // An address is such as "Orvell noticeService.addNotice".
  const [context, path] = address.split(' ') as [Context, string];
  const [serviceName, methodName] = path.split('.') as [string, string];
  const client = caller.service(service(serviceName, { [methodName]: method }, { context }));
  return (client as unknown as Record<string, (args: object) => Promise<object>>)[methodName]!(args);
}
