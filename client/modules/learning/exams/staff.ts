/** What the staff's exam screens share. */
import './staff.css';
import { type ExamRow, examService, sittingService } from '../../../../contract/services/exams.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { createServerClock } from '../../../kit/server-clock.ts';

/** The server's clock, which each list of exams sets. */
export const serverClock = createServerClock();

/** Writing exams, and checking them. */
export const exams = serviceOf(examService);
export const sittings = serviceOf(sittingService);

export const titleOf = ({ title, subject }: ExamRow) => [title, subject].filter(Boolean).join(' - ');
export const isAuthor = ({ author }: ExamRow) => author === account.member;
