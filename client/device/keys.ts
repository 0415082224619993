/**
 * The names under which the device's store keeps words and records between starts. Separately installed pages read most of
 * them, so they stay as they are: here they are called by what they hold.
 */

/** The device's own id. */
export const device = 'device';
/** In a browser: the push topics that the page listens to. */
export const heldTopics = 'device.topics';
/** Versions of the package that was installed from a store. */
export const androidPackage = 'android';
export const iosPackage = 'ios';

/** The number that is signed in on this device. */
export const signedInNumber = 'autouser';
/** The people and the accounts of all numbers that signed in here. */
export const people = 'user';
export const accounts = 'account';
/** Numbers that can sign in with their PIN. */
export const knownNumbers = 'plgdusr';

/** The account that is open, and its person's names in small letters. */
export const openAccount = 'aobj';
export const firstName = 'afname';
export const lastName = 'alname';
/** Host labels of the file server and the box server of the open account. */
export const fileServer = 'fsid';
export const boxServer = 'bxid';
/** "N" while the open account's student is held back for dues, else "Y"; missing until a login has said either. */
export const isLetIn = 'astu';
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

/** What the server says of itself. */
export const deployment = 'deployment';
/** Where the modules' folders lie, and the folder above them. */
export const appRoot = 'extroot';
export const root = 'root';
/** The stamp of the installed app, and the table of its modules with theirs. */
export const installedStamp = 'timestamp';
export const moduleTable = 'setting';
/** "1" once the media folder of an earlier installation was cleared. */
export const mediaIsCleared = 'exist';
/** How often the local database failed today. */
export const databaseFailures = 'errcnt';
/** The edition of the app, which gives it its look. */
export const edition = 'appCode';
/** The push topics of the person's accounts, which the app has asked the device to listen to. */
export const accountTopics = 'ptopics';
/** Holds `signedInMark` (`client/shell/signin.ts`) once somebody has entered a right one-time password here. */
export const signInMark = 'logoutdt';
/** "1" while the server has still to hear of a Log Out. */
export const isLeaving = 'leaving';
/** "1" while a Log Out still clears this device. */
export const isForgetting = 'forgetting';
