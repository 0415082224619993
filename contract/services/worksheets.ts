/**
 * Worksheets that primary classes get as homework. The pages that play them belong to the worksheet module: they know a
 * worksheet by its code.
 */
import { adds, as, does, type ReplyOf, type RowOf, reads, service, takesBack } from '../service.ts';

/** Days "YYYY-MM-DD" with worksheets, and the id of the class's place. */
const days = { days: 'schRes: day', place: as<string>('freason') } as const;

/** A colouring with less data is a sheet that nobody coloured. */
export const leastColouring = 6 * 1024;
/**
 * A picture of a kind that browsers draw, as the address of its own data, which begins as such pictures do; nothing else
 * becomes a picture's address.
 */
export const isPicture = (data: string) =>
  /^data:image\/(png;base64,iVBORw0KGgo|jpeg;base64,\/9j\/|webp;base64,UklGR)[A-Za-z0-9+/]+={0,2}$/.test(data);

export const worksheetService = service('dwrChatService', {
  daysOfGroup: reads('getWsDtls', 'staff', 'month year branch group:group', days),
  ownDays: reads('getWsDtlsStu', 'student', 'month year $bid $sid $ovid', days),
  /** `done`: of how many `students`; two headings; `stars`: how many are to be collected. */
  worksheets: reads('getWrksht', 'anyone', 'day:day group:classGroup $ovid $role', {
    worksheets: 'schRes: students# done# code subject topic id stars# deleted:yes creator creatorId',
  }),
  /** Makes a worksheet homework of a class: the worksheet module hands it out, from what it has. */
  giveWorksheet: adds('addWrkshtHw', 'staff', 'group:classGroup day:day code subject:words50 topic:words50 stars'),
  /** How the class did with a worksheet, or a reminder to a class: `askStanding` and `askReminder` say which. */
  standing: does('getWrkshtStat', 'staff', 'id asked', {
    students: 'schRes: name _ rounds# submitted:yes submission?',
  }),
  colouring: reads('getWrkshtCnvs', 'staff', 'submission:worksheetSubmission', { pictures: 'schRes: picture code' }),
  /** `work`: how many rounds were played, or the colouring. */
  submitWorksheet: does('wrkshtSubmit', 'student', 'worksheet:worksheet work stars $eovid kind:rounds-D|colouring-C'),
  /** Also gives a worksheet again that was taken back. */
  deleteWorksheet: takesBack('delWrkshtHw', 'staff', 'worksheet:worksheet $eovid deleted:yes'),
});

export const askStanding = ({ id, stars }: Pick<Worksheet, 'id' | 'stars'>) => ({ id, asked: `S@${stars}` });
export const askReminder = (place: string, branch: string) => ({ id: place, asked: `N@${branch}` });
export const isReminder = (asked: string) => asked.startsWith('N@');

export type Standing = ReplyOf<typeof worksheetService, 'standing'>['students'];
export type Worksheet = RowOf<typeof worksheetService, 'worksheets', 'worksheets'>;
