/** What whoever runs the server says of it to every phone, also before somebody has signed in. */
export interface Deployment {
  /** Which edition of the app phones show: one of those in `client/config/personal.ts`. */
  edition: string;
  /** The helpline: numbers, of which the fourth is for escalations, a mail address and a postal one. */
  help: { phones: string[]; mail: string; place: string };
  /** The app's place in a store. */
  store: string;
  /** A number that everybody can try the app with, and its one-time password. */
  trial: { number: string; code: string } | null;
}
/** The id of the institute whose students see the worksheets and no other part of the app. */
export const worksheetsOnlyInstitute = 500;
/** Whether a mobile number begins like the trial one: its owner may open the worksheets, whatever the institute has. */
export const isTrialNumber = (trial: Deployment['trial'], number: string) =>
  !!trial && number.startsWith(trial.number.slice(0, 6));
