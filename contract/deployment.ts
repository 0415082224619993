/** The operator's settings that every phone reads, also before anybody signs in. */
export interface Deployment {
  /** The edition of the app that phones show. `client/config/personal.ts` lists the editions. */
  edition: string;
  /** The helpline. If it has four phone numbers, the last is only for escalations. `place` is the postal address. */
  help: { phones: string[]; mail: string; place: string };
  /** The address of the app in an app store. */
  store: string;
  /** A mobile number with which everybody can try the app, and the one-time password that always works for it. */
  trial: { number: string; code: string } | null;
}
/** The id of the institute whose students see the worksheets and no other part of the app. */
export const worksheetsOnlyInstitute = 500;
/** The numbers with which the app is demonstrated start with the trial number's first six digits. */
export const canAlwaysOpenWorksheets = (trial: Deployment['trial'], number: string) =>
  !!trial && number.startsWith(trial.number.slice(0, 6));
