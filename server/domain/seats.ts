/**
 * What counts of answers that come late, in exams and in tests. A phone says when each was given; that is believed for
 * as long as the phone may have been without a network since. What came late is marked, so that teachers can judge it.
 */
import { isDiskFull, store } from '../store/store.ts';
import { dayLength, minute, now } from './clock.ts';

/** Clocks of phones know whole seconds. */
const second = 1000;
/** An answer that comes without a time may have been on its way for so long. */
const travelTime = 5000;
/** A phone that is back sends what it kept within this time; photos take longest. */
const timeToSend = 15 * minute;
/** So long after the end nothing comes in any more, wherever the phone was. */
const latestArrival = dayLength;

/** A person's part in an exam or test. */
export interface Part {
  kind: 'exam_sheet' | 'test_sheet';
  id: number;
  turn: number;
  started: number;
  ends: number;
}
/** A phone on which somebody answers. */
interface Seat {
  /** When another phone took over. */
  until: number | null;
  /** When the server first heard from the phone after the end; 0 before that. */
  back: number;
}
const seatOf = ({ kind, id, turn }: Part, device: string) =>
  store.one<Seat>(`select until, back from seat where ${kind} = ? and turn = ? and device = ?`, id, turn, device);

/**
 * Somebody answers on this phone. A phone that first appears after the end gets no fresh time to send what it kept:
 * that counts from this sign-in, or from when another phone of the student was back.
 */
export function takeSeat(part: Part, device: string): Seat {
  const found = seatOf(part, device);
  if (found) return found;
  const { kind, id, turn, ends } = part;
  const { until, heard } = store.one<{ until: number | null; heard: number | null }>(
    `select min(until) until, min(back) filter (where back > 0) heard from seat where ${kind} = ? and turn = ?`,
    id,
    turn,
  )!;
  const end = until ?? ends;
  const signedIn = signInOf(device);
  const back = now() > end ? Math.max(end, Math.min(heard ?? signedIn, signedIn)) : 0;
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
const signInOf = (device: string) =>
  store.one<{ created: number }>('select created from session where hash = ?', device)?.created ?? 0;
export const hasSeats = ({ id, turn }: Pick<Part, 'id' | 'turn'>) =>
  !!store.one('select 1 from seat where exam_sheet = ? and turn = ?', id, turn);
/** Another phone takes an exam over: for the phones before it the exam ends now. */
export const leaveSeats = (sheet: number) =>
  store.run('update seat set until = ?, back = 0 where exam_sheet = ? and until is null', now(), sheet);
/** An exam ends at another time: a phone that was heard of after the old end is still answering. */
export const reopenSeats = (exam: number) =>
  store.run(
    'update seat set back = 0 where until is null and exam_sheet in (select id from exam_sheet where exam = ?)',
    exam,
  );

/** The server hears from a phone, whatever it calls: if its part is over, it can now send all that it kept. */
export function hearFrom(device: string) {
  const over = store.all<{ id: number }>(
    `select s.id from seat s left join exam_sheet a on a.id = s.exam_sheet left join exam e on e.id = a.exam
       left join test_sheet b on b.id = s.test_sheet left join test t on t.id = b.test
     where s.device = ? and s.back = 0 and coalesce(s.until, e.ends, t.ends) < ?`,
    device,
    now(),
  );
  try {
    for (const { id } of over) store.run('update seat set back = ? where id = ?', now(), id);
  } catch (error) {
    // People can still read when the disk is full.
    if (!isDiskFull(error)) throw error;
  }
}

/** When an answer was given, and when it came, if that was late. */
export interface Times {
  given: number;
  arrived: number | null;
}
/**
 * When an answer was given that comes now, or why it doesn't count: the exam is over, or the phone has left it to
 * another one. `at` is what the phone says, 0 for nothing.
 */
export function timesOfAnswer(part: Part, device: string, at: number): Times | 'over' | 'left' {
  const time = now();
  const { until, back } = takeSeat(part, device);
  const ends = Math.min(part.ends, until ?? part.ends);
  // Nothing was answered before the paper was there: a phone that says so has a wrong clock.
  const isTold = at >= part.started - second;
  const given = isTold ? Math.min(at, time) : time;
  const isLate = time > ends + travelTime;
  const isDoubtful = isLate && (time >= part.ends + latestArrival || (back > 0 && time > back + timeToSend));
  if (until !== null && (given > until || isDoubtful)) return 'left';
  if (isDoubtful || given > ends + (isTold ? second : travelTime)) return 'over';
  return { given, arrived: isLate ? time : null };
}
