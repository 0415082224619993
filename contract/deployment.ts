/** What whoever runs the server says of it to every phone, also before somebody has signed in. */
export interface Deployment {
  /** The client edition, as `client/config/personal.ts` lists them. */
  edition: string;
  /** The helpline: numbers, of which the fourth is for escalations, a mail address and a postal one. */
  help: { phones: string[]; mail: string; place: string };
  /** The app's place in a store. */
  store: string;
  /** A number that everybody can try the app with, and its one-time password. */
  trial: { number: string; code: string } | null;
}
/** Students of the institute with this number have worksheets alone. */
export const worksheetsAlone = 500;
/** Numbers that begin like the trial one have worksheets. */
export const isTrial = (trial: Deployment['trial'], number: string) =>
  !!trial && number.startsWith(trial.number.slice(0, 6));
