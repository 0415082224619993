/**
 * Tables of the device's database, which separately installed pages use too: the columns have those pages' names and
 * types, and ours for them stand beside.
 */
import { recordFromWire } from './replies.ts';

type Words<S extends string> = S extends `${infer W} ${infer Rest}` ? W | Words<Rest> : S;
type Own<W> = W extends `${infer N}=${string}` ? N : W extends `${infer N}:${string}` ? N : never;

export interface Table<C extends string = string> {
  readonly name: string;
  /** What each of our columns is called there. */
  readonly columns: Readonly<Record<C, string>>;
  /** All columns under our names, for a select. */
  readonly all: string;
  readonly create: string;
  /** Columns as they are created, by their names there: tables of earlier versions may lack some. */
  readonly made: Readonly<Record<string, string>>;
}
/**
 * A column is `ours=theirs:type`, or `name:type` where both are the same. `key`: the columns that name a row; otherwise it
 * has a number of its own.
 *
 * @__NO_SIDE_EFFECTS__ A module's scripts have only the tables that it uses.
 */
export function table<const S extends string>(
  name: string,
  text: S | readonly S[],
  key?: readonly NoInfer<Own<Words<S>>>[],
): Table<Own<Words<S>>> {
  const parts = [text]
    .flat()
    .join(' ')
    .split(' ')
    .map(word => {
      const [names = '', type = ''] = word.split(':');
      const [own = '', theirs = own] = names.split('=');
      // Some of them are words of SQL.
      return { own, theirs, column: `[${theirs}]`, type };
    });
  const columns = Object.fromEntries(parts.map(({ own, column }) => [own, column])) as Record<Own<Words<S>>, string>;
  const made = Object.fromEntries(parts.map(({ theirs, column, type }) => [theirs, `${column} ${type}`]));
  const number = key ? [] : ['id integer primary key autoincrement'];
  const names = key?.length ? [`primary key(${key.map(one => columns[one])})`] : [];
  return {
    name,
    columns,
    made,
    all: parts.map(({ own, column }) => `${column} AS "${own}"`).join(', '),
    create: `CREATE TABLE IF NOT EXISTS ${name}(${[...number, ...Object.values(made), ...names].join(', ')})`,
  };
}

const name = 'firstName=fname:char(50) lastName=lname:char(50)';
/** The shell's own. Nothing in the app reads them back. */
export const users = table('Users', ['id=userid:char(50) phone=phone1:char(50)', name, 'photo:char(50)']);
export const accounts = table('Accounts', [
  'phone=phone1:char(50) member=ovid:char(50)',
  name,
  'organisation=oid:char(50) type=otype:char(50) role:char(50)',
  'branch=bid:char(50) head=hbid:char(50) class=cid:char(50) section=sid:char(50)',
]);
export const active = table('Active', ['id=userid:char(50) phone=phone1:char(50)', name], []);

/** Which file of the server lies where on this device. */
export const copies = table('FileSchema', [
  'serverId=serverid:char(30) name=filename:char(50) size=filesize:char(15) path=fileurl:text resolution:char(10)',
  'duration:char(10) used=accessdate:char(50) level=temp:char(1)',
]);
/** Colourings that were not handed in, by homework and child. */
export const colourings = table('colordb', 'work=TID:char(50) picture=DTA:text', ['work']);

/* The Activity page. Rows belong to an account: `member`, `branch`, `section`, `role`. */

const member = 'member=ovid:char(30)';
const place = 'branch=bid:char(20) section=secid:char(20) role=urole:char(1)';
export const feedItems = table('notification', [
  member,
  'id=notid:integer time=dt:char(30) title:char(30) text=fmsg:char(30) files=fid:char(500)',
  'branch=bid:char(30) section=secid:char(30) role:char(1)',
]);
export const calendar = table('Calendar', [
  'id=holid:char(30)',
  member,
  'name:char(60) starts=sdt:char(50) ends=edt:char(50) type:char(1)',
  place,
]);
/** `files`: how many a folder holds; "-1" marks a file. */
export const driveEntries = table('Drive', [
  'id=drvid:char(30) key=edrvid:char(30)',
  member,
  'parent=parntid:char(30) name:char(60)',
  place,
  'files=fcnt:char(10) level=lvl:char(1)',
]);
/** `payment` online: "A" active, "I" not activated. `sum`: the form in which a payment names what is `owed`. */
export const attendance = table('Attendance', [
  member,
  'days=att:char(366) starts=sdt:char(20) ends=edt:char(20) payment=astat:char(20) owed=bal:char(10) sum=xbal:char(50)',
  place,
]);
export const fees = table('Unbilled', [
  member,
  'name:char(100) day=dt:char(20) amount=amt:char(20) type=ttype:char(20)',
  place,
  'owed=bal:char(10)',
]);

/* The learning page. */

/** Lists of all kinds; `names` has the parts of a row, `about` its classes and authors. */
export const lessons = table('Elearn', [
  'parent=pid:char(30) id=cid:char(30) key=cdid:char(30) names=name:char(800) type:char(4)',
  member,
  place,
  'mapid:char(20) mapdid:char(20) sid:char(20) sdid:char(20) about=clasAthr:text',
]);
export const visits = table('ElearnRecent', [
  'id=tid:char(30) key=tdid:char(30) name:char(100)',
  member,
  place,
  'subject=sub:char(50)',
]);
/** Answers of exams and tests on their way, and what was read and answered, by its name. */
export const answers = table(
  'Exm_Out',
  'account=accountid:char(30) question:char(30) sheet:text answer:text files:text review:char(1) given:integer',
  ['account', 'question'],
);
export const keptReplies = table('Exm_Kept', 'account=accountid:char(30) name:text value:text', ['account', 'name']);

/* The community, for each `account`. */

export const pages = table('Groups', [
  'account=uid:char(30) id=gid:char(30) key=gdid:char(30) name=gname:char(100) authorId=byid:char(30)',
  'author=byname:char(100) text=desc:char(500) time=dt:char(50) kind=app:char(1) audience=appid:char(30)',
  'active=act:char(1) owner=oid:char(30) ownerType=otype:char(1)',
]);
export const posts = table('Post', [
  'account=uid:char(30) id=pid:char(30) key=pdid:char(30) authorId=byid:char(30) authorKey=bydid:char(30)',
  'author=byname:char(100) page=gname:char(100) pageId=gid:char(30) pageKey=gdid:char(30) text=desc:char(1000)',
  'time=dt:char(50) files=att:char(1000) shared=shrflg:char(1)',
]);
export const loves = table('liked_post', 'post=pid:char(30) account=uid:char(30)');
/** When the notifications were opened last. */
export const seenNews = table(
  'NotDate',
  'time=dt:char(30) first=minid:char(30) last=maxid:char(30) account=uid:char(30)',
);

/* The chat, for each `account`. */

export const chatGroups = table('Cht_Grp', [
  'name=gname:char(30) id=gid:char(30) account=uid:char(30) key=gdid:char(50) branch=oid:char(30) type=otype:char(5)',
  'kind=apptype:char(5)',
]);
export const messages = table('Cht_Msg', [
  'id=msgid:integer(30) senderId=byid:char(30) sender=by:char(50) text=msg:char(500) group=gid:char(30)',
  'groupKey=gdid:char(30) time=mdt:char(30) role:char(1) files=attch:char(1100) state=sync:char(1)',
  'deviceId=deviceid:char(50) toId=toid:char(50) toName=toname:char(50) account=ovid:char(30)',
]);
/** `done`: "Y" once the device has had the whole thread. */
export const threads = table('Cht_Sync', 'group=gid:char(30) done=syncFlg:char(1) account=ovid:char(30)');
/** The thread on view, and until when that holds; when each was open last. */
export const openThread = table('Cht_Act_Grp', 'group=gid:char(30) time=tme:char(30)');
export const openedThreads = table('Cht_Grp_Tme', 'group=gid:char(30) time=tme:char(30)');
/** A message that the server does not have yet. */
export interface Outgoing {
  localId: string;
  group: number;
  groupName: string;
  text: string;
  files: string;
  toId: string | null;
  toName: string | null;
  /** By the device's clock. */
  time: number;
  /** The server said no: the person decides whether it goes again. */
  refused: boolean;
}
/** `state`: "R" refused. */
export const outgoing = table(
  'Cht_Out',
  [
    'localId=localid:char(50) account=accountid:char(30) group=gid:integer groupName=gname:char(50) text=msg:text',
    'files=attch:text toId=toid:char(30) toName=toname:char(50) time=tme:integer state:char(1)',
  ],
  ['localId'],
);

/** As an earlier version of the app left them beside the table, or as this one does. */
export const outgoingFromBefore = (entry: object) =>
  recordFromWire<Outgoing>(entry, { group: 'gid', groupName: 'gname', text: 'msg', files: 'attch' });

/** What "Clean Up" removes: the modules' tables. The shell's own, copies and what is on its way stay. */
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
