/**
 * Decides which late answers count in exams and tests. A phone without a network keeps the answers and sends them
 * later, each with the time when it was given. The server believes that time as long as the phone may have had no
 * network. Late answers are marked, so that teachers can judge them.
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
/**
 * A phone on which a student answers an exam or test. It is known by the hash of its session's key, so it gets another
 * seat when the student signs in on it again.
 */
interface Seat {
  /** When another phone took the exam over from this one; null while it has not. */
  takenOverAt: number | null;
  /** When the phone first had a network after its exam or test was over; null until then. */
  onlineAgainAt: number | null;
}
const seatOf = ({ kind, id, turn }: Sitting, sessionHash: string) =>
  store.one<Seat>(
    `select until takenOverAt, nullif(back, 0) onlineAgainAt from seat
     where ${kind} = ? and turn = ? and device = ?`,
    id,
    turn,
    sessionHash,
  );

/** Returns the seat of a phone, and adds it if the phone is new. */
export function takeSeat(sitting: Sitting, sessionHash: string): Seat {
  const seat = seatOf(sitting, sessionHash);
  if (seat) return seat;
  const { kind, id, turn, ends } = sitting;
  // There can be other seats with this turn: in a test those of other phones, in an exam that of the same phone before
  // the student signed in on it again.
  const others = store.one<{ takenOverAt: number | null; firstOnlineAgainAt: number | null }>(
    `select min(until) takenOverAt, min(nullif(back, 0)) firstOnlineAgainAt from seat where ${kind} = ? and turn = ?`,
    id,
    turn,
  )!;
  const { takenOverAt } = others;
  const end = takenOverAt ?? ends;
  let onlineAgainAt: number | null = null;
  if (now() > end) {
    // Nobody gets more time to send answers by changing the phone or signing in again. So the time doesn't begin now,
    // but when the student signed in here, or when another of these phones had a network again, if that was earlier.
    const signedInAt = signInOf(sessionHash);
    const firstOnlineAt = Math.min(signedInAt, others.firstOnlineAgainAt ?? signedInAt);
    // For somebody who signed in before the end, the time begins at the end.
    onlineAgainAt = Math.max(end, firstOnlineAt);
  }
  store.addWithoutId('seat', {
    exam_sheet: kind === 'exam_sheet' ? id : null,
    test_sheet: kind === 'test_sheet' ? id : null,
    turn,
    device: sessionHash,
    until: takenOverAt,
    back: onlineAgainAt ?? 0,
  });
  return { takenOverAt, onlineAgainAt };
}
/** When the student signed in on a phone. */
const signInOf = (sessionHash: string) =>
  store.one<{ created: number }>('select created from session where hash = ?', sessionHash)?.created ?? 0;
/** Whether a phone is known to have had this turn of an exam. */
export const isKnownTurn = (examSheet: number, turn: number) =>
  !!store.one('select 1 from seat where exam_sheet = ? and turn = ?', examSheet, turn);
/**
 * Ends an exam on the phones that have it open, because another phone takes it over. `back` is 0 until such a phone has a
 * network after this new end.
 */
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
export function noteCallFrom(sessionHash: string) {
  const over = store.all<{ id: number }>(
    `select seat.id from seat
       left join exam_sheet on exam_sheet.id = seat.exam_sheet left join exam on exam.id = exam_sheet.exam
       left join test_sheet on test_sheet.id = seat.test_sheet left join test on test.id = test_sheet.test
     where seat.device = ? and seat.back = 0 and coalesce(seat.until, exam.ends, test.ends) < ?`,
    sessionHash,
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
 * The times of an answer that arrives now, or why it doesn't count: it was given after the end, or after another phone
 * had taken the exam over. `phoneTime` is the time that the phone says, or 0 when it says none.
 */
export function timesOfAnswer(sitting: Sitting, sessionHash: string, phoneTime: number): Times | 'over' | 'takenOver' {
  const time = now();
  const { takenOverAt, onlineAgainAt } = takeSeat(sitting, sessionHash);
  // For this phone, the exam also ends when another one takes it over.
  const endsHere = Math.min(sitting.ends, takenOverAt ?? sitting.ends);
  const isLate = time > endsHere + travelTime;
  const isPastLatestArrival = time >= sitting.ends + latestArrival;
  const hadTimeToSend = onlineAgainAt !== null && time > onlineAgainAt + timeToSend;
  // By now it is too late, whatever time the phone says.
  if (isLate && (isPastLatestArrival || hadTimeToSend)) return takenOverAt === null ? 'over' : 'takenOver';

  // A time before the start means that the clock of the phone is wrong, so that time is ignored.
  const hasOwnTime = phoneTime >= sitting.started - second;
  const given = hasOwnTime ? Math.min(phoneTime, time) : time;
  if (takenOverAt !== null && given > takenOverAt) return 'takenOver';
  // Without a time from the phone, `given` is when the answer arrived, a little after the student gave it.
  const leeway = hasOwnTime ? second : travelTime;
  if (given > endsHere + leeway) return 'over';
  return { given, arrived: isLate ? time : null };
}
