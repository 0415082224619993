/**
 * Decides which late answers count in exams and tests. A phone without a network keeps the answers and sends them
 * later, each with the time when it was given. The server believes that time as long as the phone may have had no
 * network. Late answers are marked, so that teachers can judge them.
 *
 * `device` is here the hash of the session's key, so a phone gets a new one when the student signs in on it again. The
 * `device` of an exam's sheet is the id that the phone itself sends.
 */
import { isDiskFull, store } from '../store/store.ts';
import { dayLength, minute, now } from './clock.ts';

/** Phones send times in whole seconds, so a time can be up to a second off. */
const second = 1000;
/** How long an answer may be on its way. One that arrives so soon after the end is not marked as late. */
const travelTime = 5000;
/** How long a phone may take to send the answers that it kept, once it has a network again. Photos take longest. */
const timeToSend = 15 * minute;
/** How long after the end answers are accepted at all. */
const latestArrival = dayLength;

/** The exam or test that one student sits: its sheet, and the times between which answers can be given. */
export interface Sitting {
  kind: 'exam_sheet' | 'test_sheet';
  id: number;
  /**
   * Grows by one whenever another phone takes the exam over, so each phone's answers can be told apart. Tests have 0.
   */
  turn: number;
  started: number;
  ends: number;
}
/** A phone on which a student answers an exam or test. */
interface Seat {
  /** When another phone took the exam over from this one; null while it has not. */
  until: number | null;
  /** When the phone made its first call after the end, or after `until`; 0 as long as it has made none. */
  back: number;
}
const seatOf = ({ kind, id, turn }: Sitting, device: string) =>
  store.one<Seat>(`select until, back from seat where ${kind} = ? and turn = ? and device = ?`, id, turn, device);

/**
 * Returns the seat of a phone, and adds it if the phone is new. If that happens after the end, the phone's `timeToSend`
 * doesn't begin now. It began when the student signed in on this phone, or when another of the student's phones had a
 * network again, whichever was earlier.
 */
export function takeSeat(sitting: Sitting, device: string): Seat {
  const seat = seatOf(sitting, device);
  if (seat) return seat;
  const { kind, id, turn, ends } = sitting;
  // There can be other seats with this turn: in a test those of other phones, in an exam that of the same phone before
  // the student signed in on it again.
  const { until, firstBack } = store.one<{ until: number | null; firstBack: number | null }>(
    `select min(until) until, min(back) filter (where back > 0) firstBack from seat where ${kind} = ? and turn = ?`,
    id,
    turn,
  )!;
  const end = until ?? ends;
  const signedIn = signInOf(device);
  const onlineSince = Math.min(signedIn, firstBack ?? signedIn);
  const back = now() > end ? Math.max(end, onlineSince) : 0;
  store.addWithoutId('seat', {
    exam_sheet: kind === 'exam_sheet' ? id : null,
    test_sheet: kind === 'test_sheet' ? id : null,
    turn,
    device,
    until,
    back,
  });
  return { until, back };
}
/** When the student signed in on a phone. */
const signInOf = (device: string) =>
  store.one<{ created: number }>('select created from session where hash = ?', device)?.created ?? 0;
/** Whether a phone is known to have had this turn of an exam. */
export const isKnownTurn = (examSheet: number, turn: number) =>
  !!store.one('select 1 from seat where exam_sheet = ? and turn = ?', examSheet, turn);
/** Ends an exam on the phones that have it open, because another phone takes it over. */
export const leaveSeats = (examSheet: number) =>
  store.run('update seat set until = ?, back = 0 where exam_sheet = ? and until is null', now(), examSheet);
/** To be called after the end of an exam was changed: its phones are no longer counted as back after the end. */
export const reopenSeats = (exam: number) =>
  store.run(
    'update seat set back = 0 where until is null and exam_sheet in (select id from exam_sheet where exam = ?)',
    exam,
  );

/**
 * To be called for every call of a phone. If the phone has an exam or test that is over, this notes that it has a
 * network again: from now on it has `timeToSend` for the answers that it kept.
 */
export function noteCallFrom(device: string) {
  const over = store.all<{ id: number }>(
    `select seat.id from seat
       left join exam_sheet on exam_sheet.id = seat.exam_sheet left join exam on exam.id = exam_sheet.exam
       left join test_sheet on test_sheet.id = seat.test_sheet left join test on test.id = test_sheet.test
     where seat.device = ? and seat.back = 0 and coalesce(seat.until, exam.ends, test.ends) < ?`,
    device,
    now(),
  );
  try {
    for (const { id } of over) store.run('update seat set back = ? where id = ?', now(), id);
  } catch (error) {
    // On a full disk this note can't be saved. The call itself may only read, and goes on.
    if (!isDiskFull(error)) throw error;
  }
}

export interface Times {
  /** When the student gave the answer. */
  given: number;
  /** When a late answer reached the server; null for answers in time. */
  arrived: number | null;
}
/**
 * The times of an answer that arrives now, or why it doesn't count: "over" after the end, "left" when another phone has
 * taken the exam over. `phoneTime` is the time that the phone says, or 0 when it says none.
 */
export function timesOfAnswer(sitting: Sitting, device: string, phoneTime: number): Times | 'over' | 'left' {
  const time = now();
  const { until, back } = takeSeat(sitting, device);
  const ends = Math.min(sitting.ends, until ?? sitting.ends);
  // A time before the start means that the clock of the phone is wrong, so that time is ignored.
  const hasOwnTime = phoneTime >= sitting.started - second;
  const given = hasOwnTime ? Math.min(phoneTime, time) : time;
  const isLate = time > ends + travelTime;
  const isPastLatestArrival = time >= sitting.ends + latestArrival;
  const hadTimeToSend = back > 0 && time > back + timeToSend;
  // The server does not believe the time that the phone says for a doubtful answer.
  const isDoubtful = isLate && (isPastLatestArrival || hadTimeToSend);
  if (until !== null && (given > until || isDoubtful)) return 'left';
  // Without a time from the phone, `given` is when the answer arrived, a little after the student gave it.
  const leeway = hasOwnTime ? second : travelTime;
  if (isDoubtful || given > ends + leeway) return 'over';
  return { given, arrived: isLate ? time : null };
}
