/**
 * The keys under which the device stores texts and records between starts. Separately installed pages read most of
 * them, so the keys can't change. The constants are named after what is stored.
 */

/** The id of this device. */
export const device = 'device';
/** The push topics to which this device listens. After a Log Out only "ovall" is left, the topic for everybody. */
export const subscribedTopics = 'device.topics';
/** The version of the package that was installed from a store, for each of the two stores. */
export const androidPackage = 'android';
export const iosPackage = 'ios';

/** The phone number that is signed in on this device. Empty after a Log Out. */
export const signedInNumber = 'autouser';
/** The people and the accounts of all numbers that signed in here. */
export const people = 'user';
export const accounts = 'account';
/** Numbers that can sign in with their PIN. */
export const knownNumbers = 'plgdusr';

/** The account that is open, and its person's names in lower case. */
export const openAccount = 'aobj';
export const firstName = 'afname';
export const lastName = 'alname';
/**
 * The host names of the two servers of the open account: the file server has its files, and the "box server" answers
 * the calls of its modules.
 */
export const fileServer = 'fsid';
export const boxServer = 'bxid';
/** "N" while the student owes fees and may open only the Activity page, else "Y". Missing until the server replies. */
export const mayOpenModules = 'astu';
/** The ids of all accounts that were opened here since the last Log Out. */
export const openedAccounts = 'opened';

/** "Y" once somebody here was allowed to open the worksheets. */
export const hasWorksheets = 'iswrksht';
/** "1" once the worksheets' module is on the device. */
export const worksheetsAreInstalled = 'canrunwsheet';
/** The address of the worksheet that was opened last. */
export const worksheet = 'curwsheeturl';
/** The stars and rounds of worksheets that were not handed in. */
export const worksheetStars = 'wsHwDta';

/** The deployment's settings, as the server last sent them. */
export const deployment = 'deployment';
/** The address of the folder that has the modules' folders, and of the folder above it. */
export const appRoot = 'extroot';
export const root = 'root';
/** The version stamp of the installed app, and the table of its modules with their own stamps. */
export const installedStamp = 'timestamp';
export const moduleTable = 'setting';
/**
 * "1" once the app has deleted the files of an earlier installation from the media folder, or has tried to. Earlier
 * versions stored "0" when they had tried in vain.
 */
export const mediaIsCleared = 'exist';
/** How often the local database failed today. */
export const databaseFailures = 'errcnt';
/** The code of an edition that was made for a single institute, such as "mossbeck". Empty for the usual app. */
export const edition = 'appCode';
/** The push topics of the person's accounts. A Log Out deletes this list. */
export const accountTopics = 'ptopics';
/** Holds `signInMarkValue` (`client/shell/signin.ts`) once somebody has entered a right one-time password here. */
export const signInMark = 'logoutdt';
/**
 * "1" while somebody picks a file or takes a photo. It is still there at the next start if the browser has ended the page
 * meanwhile, as phones with little memory do while the camera is open.
 */
export const isPickingFiles = 'picking';
/** "1" while the server has still to hear of a Log Out. */
export const hasUnreportedLogOut = 'leaving';
/** "1" while a Log Out is still deleting people's data from this device. */
export const isForgetting = 'forgetting';
