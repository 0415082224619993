/**
 * The codes that the server sends to report a result or a refusal, with a name for each. `commonCodes` mean the same on
 * every page. The other numbers have a different meaning on each page, so each page has a table. The texts that people
 * read stand under the same names in `client/kit/messages.ts` and in the `texts.ts` of each page. The server doesn't
 * send all of these codes: pages also show some of the texts by themselves.
 */

/**
 * The codes from `tooShort` to `empty` are about the text of a field. Some say what is wrong with it: with `noMail`, it
 * is no mail address. Others say what it has to be: `onlyPast` asks for a day in the past.
 */
export const commonCodes = {
  tooShort: 1,
  tooLong: 2,
  onlyLetters: 3,
  onlyDigits: 4,
  onlyLettersAndDigits: 5,
  noMobile: 6,
  noPhone: 7,
  noPostcode: 8,
  noMail: 9,
  noWebAddress: 10,
  onlyPast: 11,
  onlyToday: 12,
  onlyFuture: 13,
  notPast: 14,
  atLeast: 15,
  moreThan: 16,
  mustContain: 17,
  /** The two entries of a new password differ. */
  otherPassword: 18,
  noDateFormat: 19,
  noDate: 20,
  chooseOne: 21,
  empty: 22,
  nothingChanged: 23,
  /** There is nothing to save, because no form is open. */
  nothingOpen: 24,
  submitted: 100,
  updated: 101,
  created: 102,
  deleted: 103,
  notAllowed: 1001,
  notValid: 1002,
  /** Somebody else has changed the record since the form was opened. */
  changedMeanwhile: 1005,
  /** The reply has the reason as a text, which is shown. */
  withReason: 2000,
  serverFailed: 5001,
} as const;

export const activityCodes = {
  noCourse: 25,
  nothingToPost: 26,
  tooManyFiles: 27,
  /** The record can't be deleted, because others refer to it. */
  inUse: 28,
  wrongOtp: 29,
  endsTooSoon: 30,
  sessionTooLong: 31,
  sessionsOverlap: 32,
  admissionIdTaken: 33,
  noGroup: 34,
  notRegistered: 35,
  sent: 104,
  noSmsLeft: 163,
  /** The student already has leave on one of these days. */
  leaveTaken: 183,
  /** Means the same as `inUse`. The server never sends it. */
  hasData: 1004,
  /** Only "ERP Detailed" shows the details that were asked for. */
  detailedOnly: 4001,
  duplicate: 6001,
} as const;

export const chatCodes = {
  tooManyFiles: 25,
  nothingToSend: 26,
  tooLong: 27,
  homeworkTooLong: 28,
  noSubject: 29,
  noGroup: 30,
  notRegistered: 31,
  /** The school has no valid academic session. */
  noSession: 12345,
} as const;

export const communityCodes = {
  noCourse: 25,
  nothingToPost: 26,
  postGone: 27,
  noAudience: 28,
  tooManyFiles: 29,
  pageGone: 30,
  noDetails: 104,
} as const;

export const learningCodes = {
  noCourse: 25,
  nothingToPost: 26,
  notAllowedHere: 27,
  /** Answers can only be checked once the exam is over. */
  checkedAfter: 29,
  submitted: 94,
  examOver: 96,
  examBlocked: 97,
  otherDevice: 98,
  examNotYet: 99,
  /** Too many students open their papers at this moment. The page tries again after a second. */
  crowded: 1003,
  inUse: 1004,
  imported: 104,
  synced: 105,
  sent: 106,
} as const;
