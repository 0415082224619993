/** The services, the clock and the texts that all of the staff's exam screens use. */
import './staff.css';
import { type ExamRow, examService, sittingService } from '../../../../contract/services/exams.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { createServerClock } from '../../../kit/server-clock.ts';

/** The server's clock. It is set whenever a list of exams is loaded. */
export const serverClock = createServerClock();

/** The service with which staff write exams. */
export const exams = serviceOf(examService);
/** The service with which staff check the answers. */
export const sittings = serviceOf(sittingService);

/** What an exam is called in lists, such as "Unit test - Science". */
export const titleOf = ({ title, subject }: ExamRow) => [title, subject].filter(Boolean).join(' - ');
/** The heading above an exam's paper and above its answers. Here the subject comes first: "Science - Unit test". */
export const headingOf = ({ title, subject }: ExamRow) => [subject, title].filter(Boolean).join(' - ');
export const isAuthor = ({ author }: ExamRow) => author === account.member;
