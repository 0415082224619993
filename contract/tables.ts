/**
 * The tables of the device's database. Pages that are installed separately read and write them too, so the names and
 * types of tables and columns can't change. Our code has clearer names for the columns.
 */
import { recordFromWire } from './replies.ts';

/** The words of a text: 'id name' -> 'id' | 'name'. */
type Words<S extends string> = S extends `${infer Word} ${infer Rest}` ? Word | Words<Rest> : S;
/** Our name for a column: 'phone=phone1:char(50)' -> 'phone'. */
type OurName<Word> = Word extends `${infer Name}=${string}`
  ? Name
  : Word extends `${infer Name}:${string}`
    ? Name
    : never;

export interface Table<C extends string = string> {
  readonly name: string;
  /** The column's name in the database for each of our names, in brackets: `{ phone: '[phone1]' }`. */
  readonly columns: Readonly<Record<C, string>>;
  /** All columns under our names, to be put between SELECT and FROM. */
  readonly selectList: string;
  readonly create: string;
  /** How each column is defined, by its name in the database: `{ phone1: '[phone1] char(50)' }`. */
  readonly definitions: Readonly<Record<string, string>>;
}
/**
 * Describes a table. `text` has its columns: each is written `ours=theirs:type`, or `name:type` when our name is also
 * the one in the database. `key` names the columns of the primary key; `[]` makes a table without one. When `key` is
 * left out, a column `id` numbers the rows.
 *
 * @__NO_SIDE_EFFECTS__ Tables that a module doesn't use are left out of its scripts.
 */
export function table<const S extends string>(
  name: string,
  text: S | readonly S[],
  key?: readonly NoInfer<OurName<Words<S>>>[],
): Table<OurName<Words<S>>> {
  const parts = [text]
    .flat()
    .join(' ')
    .split(' ')
    .map(word => {
      const [names = '', type = ''] = word.split(':');
      const [ours = '', theirs = ours] = names.split('=');
      // The brackets are needed for names that are words of SQL, such as "by" and "desc".
      return { ours, theirs, quoted: `[${theirs}]`, type };
    });
  const columns = Object.fromEntries(parts.map(({ ours, quoted }) => [ours, quoted])) as Record<
    OurName<Words<S>>,
    string
  >;
  const definitions = Object.fromEntries(parts.map(({ theirs, quoted, type }) => [theirs, `${quoted} ${type}`]));
  const idDefinition = key ? [] : ['id integer primary key autoincrement'];
  const keyDefinition = key?.length ? [`primary key(${key.map(name => columns[name]).join()})`] : [];
  return {
    name,
    columns,
    definitions,
    selectList: parts.map(({ ours, quoted }) => `${quoted} AS "${ours}"`).join(', '),
    create: `CREATE TABLE IF NOT EXISTS ${name}(${[...idDefinition, ...Object.values(definitions), ...keyDefinition].join(', ')})`,
  };
}

const personNames = 'firstName=fname:char(50) lastName=lname:char(50)';
/*
 * The shell writes the next three tables for the separately installed pages. The app itself never reads them. Here and
 * in other tables, `member` is the account's id in the calls of the modules, like the field `member` of an `Account`.
 */
export const shellUsers = table('Users', ['id=userid:char(50) phone=phone1:char(50)', personNames, 'photo:char(50)']);
export const accounts = table('Accounts', [
  'phone=phone1:char(50) member=ovid:char(50)',
  personNames,
  'organisation=oid:char(50) type=otype:char(50) role:char(50)',
  'branch=bid:char(50) head=hbid:char(50) class=cid:char(50) section=sid:char(50)',
]);
export const activeUser = table('Active', ['id=userid:char(50) phone=phone1:char(50)', personNames], []);

/**
 * Where on this device the copies of the server's files lie. `used` is when a copy was last opened. The app itself
 * doesn't use `resolution` and `level`.
 */
export const fileCopies = table('FileSchema', [
  'serverId=serverid:char(30) name=filename:char(50) size=filesize:char(15) path=fileurl:text resolution:char(10)',
  'duration:char(10) used=accessdate:char(50) level=temp:char(1)',
]);
/** Coloured worksheets that were not handed in yet. `work` names the homework and the child. */
export const colourings = table('colordb', 'work=TID:char(50) picture=DTA:text', ['work']);

/* The Activity page. `member`, `branch`, `section` and `role` together name the account to which a row belongs. */

const member = 'member=ovid:char(30)';
const placeAndRole = 'branch=bid:char(20) section=secid:char(20) role=urole:char(1)';
export const feedItems = table('notification', [
  member,
  'id=notid:integer time=dt:char(30) title:char(30) text=fmsg:char(30) files=fid:char(500)',
  'branch=bid:char(30) section=secid:char(30) role:char(1)',
]);
/** The holidays and events of the branch. `services/feed.ts` has the letters of `type`, such as "H" for a holiday. */
export const calendar = table('Calendar', [
  'id=holid:char(30)',
  member,
  'name:char(60) starts=sdt:char(50) ends=edt:char(50) type:char(1)',
  placeAndRole,
]);
/**
 * Folders and files. `fileCount` is the number of files in a folder, and "-1" for a file. `level` is 1 for the folders
 * on the top level, 2 for what is in them, and so on.
 */
export const driveEntries = table('Drive', [
  'id=drvid:char(30) key=edrvid:char(30)',
  member,
  'parent=parntid:char(30) name:char(60)',
  placeAndRole,
  'fileCount=fcnt:char(10) level=lvl:char(1)',
]);
/**
 * Each account's attendance, as a text for `days.ts`, and its unpaid fees. `payment` tells whether fees can be paid
 * online: "A" for active, "I" for not activated. `owed` is the amount that people read, and `owedKey` the encoded id
 * with which its payment is started.
 */
export const attendance = table('Attendance', [
  member,
  'attendance=att:char(366) starts=sdt:char(20) ends=edt:char(20) payment=astat:char(20)',
  'owed=bal:char(10) owedKey=xbal:char(50)',
  placeAndRole,
]);
/**
 * The fees that are on no receipt yet. `type` is "D" for a charge and "C" for a credit. `owed` is the same in all rows:
 * what the account owes altogether.
 */
export const fees = table('Unbilled', [
  member,
  'name:char(100) day=dt:char(20) amount=amt:char(20) type=ttype:char(20)',
  placeAndRole,
  'owed=bal:char(10)',
]);

/* The learning page. */

/**
 * The rows of all lists: subjects, chapters, files and so on. `type` says from which list a row is, and `parent` is the
 * record to which that list belongs, such as the subject of a chapter. `joinedParts` has the texts of a row with "@@"
 * between them. `about` has a subject's classes and authors. The app itself doesn't use the columns from `mapid` to
 * `sdid`.
 */
export const learningRows = table('Elearn', [
  'parent=pid:char(30) id=cid:char(30) key=cdid:char(30) joinedParts=name:char(800) type:char(4)',
  member,
  placeAndRole,
  'mapid:char(20) mapdid:char(20) sid:char(20) sdid:char(20) about=clasAthr:text',
]);
/** The topics that were last opened from the search page. */
export const openedTopics = table('ElearnRecent', [
  'id=tid:char(30) key=tdid:char(30) name:char(100)',
  member,
  placeAndRole,
  'subject=sub:char(50)',
]);
/**
 * Answers in exams and tests that the server doesn't have yet. `account` is the `id` of the account, and `sheet` the key
 * of the student's sheet. `review` is "Y" when the student wants to look at the question again. `given` is the time of
 * the answer in milliseconds.
 */
export const answers = table(
  'Exm_Out',
  'account=accountid:char(30) question:char(30) sheet:text answer:text files:text review:char(1) given:integer',
  ['account', 'question'],
);
/**
 * Papers and other replies that are needed without a connection, each under a name. `account` is the `id` of the account.
 */
export const keptReplies = table('Exm_Kept', 'account=accountid:char(30) name:text value:text', ['account', 'name']);

/* The community. `account` is the `member` of the account that has loaded the row. */

/** The pages of the community. `services/community.ts` explains `kind`, `audience`, `owner` and `ownerType`. */
export const pages = table('Groups', [
  'account=uid:char(30) id=gid:char(30) key=gdid:char(30) name=gname:char(100) authorId=byid:char(30)',
  'author=byname:char(100) text=desc:char(500) time=dt:char(50) kind=app:char(1) audience=appid:char(30)',
  'active=act:char(1) owner=oid:char(30) ownerType=otype:char(1)',
]);
/** The app itself doesn't use `shared`. */
export const posts = table('Post', [
  'account=uid:char(30) id=pid:char(30) key=pdid:char(30) authorId=byid:char(30) authorKey=bydid:char(30)',
  'author=byname:char(100) page=gname:char(100) pageId=gid:char(30) pageKey=gdid:char(30) text=desc:char(1000)',
  'time=dt:char(50) files=att:char(1000) shared=shrflg:char(1)',
]);
/** The posts that the person loves. */
export const loves = table('liked_post', 'post=pid:char(30) account=uid:char(30)');
/** When the person last opened the notifications. The app itself doesn't use `first` and `last`. */
export const seenNews = table(
  'NotDate',
  'time=dt:char(30) first=minid:char(30) last=maxid:char(30) account=uid:char(30)',
);

/* The chat. `account` is the `member` of the account that has loaded the row. */

/**
 * `type` is the type of the institute, and `kind` says whether the group is for a class or for the staff. The column
 * `oid` has the branch here, not the institute.
 */
export const chatGroups = table('Cht_Grp', [
  'name=gname:char(30) id=gid:char(30) account=uid:char(30) key=gdid:char(50) branch=oid:char(30) type=otype:char(5)',
  'kind=apptype:char(5)',
]);
/**
 * The messages that the server has: their `state` is "D". `role` is the role of the sender. `toId` is the addressee, or
 * null for the whole group.
 */
export const messages = table('Cht_Msg', [
  'id=msgid:integer(30) senderId=byid:char(30) sender=by:char(50) text=msg:char(500) group=gid:char(30)',
  'groupKey=gdid:char(30) time=mdt:char(30) role:char(1) files=attch:char(1100) state=sync:char(1)',
  'deviceId=deviceid:char(50) toId=toid:char(50) toName=toname:char(50) account=ovid:char(30)',
]);
/** Which threads are stored completely: `done` is then "Y". */
export const threads = table('Cht_Sync', 'group=gid:char(30) done=syncFlg:char(1) account=ovid:char(30)');
/** Tells other programs on the device which thread is on the screen. After `time` the thread counts as closed. */
export const threadOnView = table('Cht_Act_Grp', 'group=gid:char(30) time=tme:char(30)');
/** When each thread was last on the screen. */
export const openedThreads = table('Cht_Grp_Tme', 'group=gid:char(30) time=tme:char(30)');
/** A chat message that the server doesn't have yet. */
export interface OutgoingMessage {
  localId: string;
  group: number;
  groupName: string;
  text: string;
  files: string;
  toId: string | null;
  toName: string | null;
  /** When the person sent it, in milliseconds. */
  time: number;
  /** The server has refused the message. The person decides whether to send it again. */
  refused: boolean;
}
/** Here `account` is the `id` of the account. `state` is "R" for a message that the server has refused. */
export const outgoingMessages = table(
  'Cht_Out',
  [
    'localId=localid:char(50) account=accountid:char(30) group=gid:integer groupName=gname:char(50) text=msg:text',
    'files=attch:text toId=toid:char(30) toName=toname:char(50) time=tme:integer state:char(1)',
  ],
  ['localId'],
);

/** Reads a message from `localStorage`. Earlier versions of the app stored it there under the wire's names. */
export const readOutgoing = (entry: object) =>
  recordFromWire<OutgoingMessage>(entry, { group: 'gid', groupName: 'gname', text: 'msg', files: 'attch' });

/**
 * The tables that "Clean Up" removes. It leaves the shell's tables, the copies of files, and answers and messages that
 * the server doesn't have yet. Colourings that were not handed in are removed too. The app itself has no table
 * "Friends". Only the names are listed, so that the page with "Clean Up" needs none of the descriptions above.
 */
export const moduleTables = [
  'Attendance',
  'Calendar',
  'Cht_Act_Grp',
  'Cht_Grp',
  'Cht_Grp_Tme',
  'Cht_Msg',
  'Cht_Sync',
  'colordb',
  'Drive',
  'Elearn',
  'ElearnRecent',
  'Friends',
  'Groups',
  'liked_post',
  'NotDate',
  'notification',
  'Post',
  'Unbilled',
];
