/**
 * Worksheets that primary classes get as homework. Students do them in the pages of the worksheet module, which finds a
 * worksheet by its code.
 */
import { adds, as, columnList, does, type ReplyOf, type RowOf, reads, service, takesBack } from '../service.ts';

/** The days that have worksheets, "YYYY-MM-DD", and the id of the class or section. */
const daysReply = { days: 'schRes: day', place: as<string>('freason') } as const;

/** The data URL of a coloured picture has at least this many characters. A shorter one shows an empty sheet. */
export const minColouringLength = 6 * 1024;
/** Whether a text is the data URL of a PNG, JPEG or WebP picture. The app shows no other colourings. */
export const isPicture = (data: string) =>
  /^data:image\/(png;base64,iVBORw0KGgo|jpeg;base64,\/9j\/|webp;base64,UklGR)[A-Za-z0-9+/]+={0,2}$/.test(data);

const standing = columnList(
  'name',
  '_',
  /** How many rounds the student has played. */
  'rounds#',
  'submitted:yes',
  /** The id that `colouring` needs. Null for a student who has handed in nothing. */
  'submission?',
);
export const worksheetService = service('dwrChatService', {
  daysOfGroup: reads('getWsDtls', 'staff', 'month year branch group:group', daysReply),
  ownDays: reads('getWsDtlsStu', 'student', 'month year $bid $sid $ovid', daysReply),
  /**
   * `place` is the id of a class or section, by which the server finds the chat group. `done` says how many of the
   * `students` have handed a worksheet in, `stars` how many stars they have to collect.
   */
  worksheets: reads('getWrksht', 'anyone', 'day:day place:classGroup $ovid $role', {
    worksheets: 'schRes: students# done# code subject topic id stars# deleted:yes creatorName creatorId',
  }),
  /** Gives a class a worksheet as homework. The worksheet module calls this. */
  giveWorksheet: adds('addWrkshtHw', 'staff', 'place:classGroup day:day code subject:words50 topic:words50 stars'),
  /**
   * Does one of two things. With `standingArguments`, it returns what each student of the class has done of a worksheet.
   * With `reminderArguments`, it reminds the class of its worksheets.
   */
  standing: does('getWrkshtStat', 'staff', 'id asked', { students: `schRes: ${standing}` }),
  colouring: reads('getWrkshtCnvs', 'staff', 'submission:worksheetSubmission', { pictures: 'schRes: picture code' }),
  /** `work` is the number of rounds that the student played, or a colouring as a data URL. */
  submitWorksheet: does('wrkshtSubmit', 'student', 'worksheet:worksheet work stars $eovid kind:rounds-D|colouring-C'),
  /** Takes a worksheet back from the class, or gives it again if `deleted` is false. */
  deleteWorksheet: takesBack('delWrkshtHw', 'staff', 'worksheet:worksheet $eovid deleted:yes'),
});

/**
 * The parameters of `standing`. For a reminder, `id` is the id of the class in place of a worksheet's. Our server ignores
 * what follows the "@" in `asked`.
 */
export const standingArguments = ({ id, stars }: Pick<Worksheet, 'id' | 'stars'>) => ({ id, asked: `S@${stars}` });
export const reminderArguments = (place: string, branch: string) => ({ id: place, asked: `N@${branch}` });
export const isReminder = (asked: string) => asked.startsWith('N@');

export type Standing = ReplyOf<typeof worksheetService, 'standing'>['students'];
export type Worksheet = RowOf<typeof worksheetService, 'worksheets', 'worksheets'>;
