/** Stores the errors that phones report of their local databases. */
import { store } from '../store/store.ts';
import { now } from './clock.ts';

const mostReports = 1000;

interface ErrorReport {
  /** The phone number. */
  phone: string;
  /** The person's name. */
  user: string;
  error: string;
  /** The SQL statement that failed. */
  statement: string;
  /** The module whose page had the error. */
  frame: string;
  /** The phone's model and system. */
  device: string;
}
export function keepError(report: ErrorReport) {
  store.run(
    `insert into database_error(time, phone, "user", error, statement, frame, device)
     values (:time, :phone, :user, :error, :statement, :frame, :device)`,
    { time: now(), ...report },
  );
  // Anybody can send reports, so the oldest are deleted before they fill the disk.
  store.run(`delete from database_error where id <= (select max(id) from database_error) - ${mostReports}`);
}
