/** The service with which teachers give a class worksheets, and students hand them in. */
import { isDay } from '../../contract/dates.ts';
import { orgTypes } from '../../contract/records.ts';
import { isPicture, isReminder, minColouringLength, worksheetService } from '../../contract/services/worksheets.ts';
import type { Caller } from '../domain/accounts.ts';
import { classGroupOf, type Group, isOfClass, isPrimary, placeIdOf } from '../domain/chat.ts';
import { studentsOf } from '../domain/chat-members.ts';
import { today } from '../domain/clock.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import {
  daysWithWorksheets,
  giveWorksheet,
  remindClass,
  sessionEndOf,
  setDeleted,
  studentsWithWork,
  submit,
  worksheetOf,
  worksheetsOn,
} from '../domain/worksheets.ts';
import { serve } from '../remoting.ts';

const mostStars = 100;
const ownGroup = (caller: Caller) => classGroupOf(caller, placeIdOf(caller));

function daysReply(caller: Caller, group: Group | undefined, { year, month }: { year: string; month: string }) {
  if (!group || !isOfClass(group)) return notAllowed;
  if (!isDay(`${year}-${month}-01`)) return invalid;
  return { days: daysWithWorksheets(caller, group, `${year}-${month}`), place: placeIdOf(group) };
}

// Calls name a class or section by its `place`, and the handlers get its chat group.
serve(worksheetService, {
  daysOfGroup: (caller, { group, ...yearAndMonth }) => daysReply(caller, group, yearAndMonth),
  ownDays: (caller, yearAndMonth) => daysReply(caller, ownGroup(caller), yearAndMonth),

  worksheets(caller, { day, place: group }) {
    const students = studentsOf(group);
    return {
      worksheets: worksheetsOn(caller, group, students, day).map(({ creator, ...worksheet }) => ({
        ...worksheet,
        students: students.length,
        creatorId: creator,
      })),
    };
  },

  giveWorksheet(caller, { place: group, day, code, subject, topic, stars: typedStars }) {
    if (group.type !== orgTypes.school || !isPrimary(group)) return notAllowed;
    const stars = Number(typedStars);
    if (!/^[\w-]{1,50}$/.test(code)) return invalid;
    if (!Number.isInteger(stars) || stars < 0 || stars > mostStars) return invalid;
    if (day < today()) return refuse('This day is over');
    const sessionEnd = sessionEndOf(group);
    if (!sessionEnd || day > sessionEnd) return refuse('The session ends before that day');
    return giveWorksheet(caller, group, { day, code, subject, topic, stars });
  },

  standing(caller, { id, asked }) {
    // The app uses this call also to remind a class of its worksheets. Then `id` names the class, not a worksheet.
    if (isReminder(asked)) {
      const group = classGroupOf(caller, id);
      if (!group) return notAllowed;
      remindClass(caller, group);
      return { students: [] };
    }
    const worksheet = worksheetOf(caller, id);
    if (!worksheet) return notAllowed;
    return {
      students: studentsWithWork(worksheet).map(({ name, submission }) => ({
        name,
        rounds: submission?.rounds ?? 0,
        submitted: !!submission,
        submission: submission?.id ?? null,
      })),
    };
  },
  colouring: (_, { submission: { picture, code } }) => ({ pictures: [{ picture: picture ?? '', code }] }),

  submitWorksheet(caller, { worksheet, work, stars: sentStars, kind }) {
    if (worksheet.deleted) return refuse('Your teacher has taken this worksheet back');
    // A colouring has no stars to collect, and every other worksheet has some.
    if ((kind === 'colouring') !== (worksheet.stars === 0)) return invalid;
    if (kind === 'colouring') {
      if (!isPicture(work) || work.length < minColouringLength) return invalid;
      return submit(caller, worksheet, { rounds: 0, stars: 0, picture: work });
    }
    // For every other worksheet, `work` is the number of rounds that the student has played.
    const rounds = Number(work);
    const stars = Number(sentStars);
    // A worksheet can be handed in once the student has collected all its stars.
    if (![rounds, stars].every(Number.isSafeInteger) || rounds < 0 || stars < worksheet.stars) return invalid;
    return submit(caller, worksheet, { rounds, stars, picture: null });
  },

  deleteWorksheet(caller, { worksheet, deleted }) {
    if (!caller.admin && worksheet.creator !== caller.account) return notAllowed;
    return setDeleted(caller, worksheet, deleted);
  },
});
