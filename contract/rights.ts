/**
 * Who may do what. Each right of a staff member has a token, such as "mnMnu_2" for seeing the students. The tokens are
 * stored in one text, "mnMnu_2,mnMnu_4@mnMnu_10@mnMnu_21@mChat,mERP". Its four groups are what the home page counts,
 * what can be added there, what stands under "More", and the modules. Administrators hold every token except the
 * `personalTokens`.
 */
import { type OrgType, roles } from './records.ts';

export interface AccessButton {
  label: string;
  tokens: readonly string[];
  /**
   * The kind of institute that has this button, "S" for schools or "C" for coaching. Without it, both kinds have it.
   */
  only?: OrgType;
}

/** The buttons with which an administrator edits a colleague's rights. One button can give several tokens. */
export const accessGroups = [
  {
    title: 'Statistics | Edit',
    buttons: [
      { label: 'Batch', tokens: ['mnMnu_1'], only: 'C' },
      { label: 'Student', tokens: ['mnMnu_2'] },
      { label: 'Staff', tokens: ['mnMnu_3'] },
      { label: 'Enquiry', tokens: ['mnMnu_5'] },
      { label: 'Dues', tokens: ['mnMnu_4'] },
      { label: 'Finance', tokens: ['mnMnu_6', 'mnMnu_7'] },
      { label: 'SMS', tokens: ['mnMnu_8'] },
    ],
  },
  {
    title: 'Add',
    buttons: [
      { label: 'Student', tokens: ['mnMnu_10'] },
      { label: 'Fee', tokens: ['mnMnu_16'] },
      { label: 'Finance', tokens: ['mnMnu_18'] },
      { label: 'Enquiry', tokens: ['mnMnu_9'] },
      { label: 'Notice', tokens: ['mnMnu_17'] },
      { label: 'SMS', tokens: ['mnMnu_15'] },
      { label: 'Batch', tokens: ['mnMnu_12'], only: 'C' },
    ],
  },
  {
    title: 'More',
    buttons: [
      { label: 'Worksheet', tokens: ['wrkshtAdm'], only: 'S' },
      { label: 'Branch', tokens: ['mnMnu_19'] },
      { label: 'Course', tokens: ['mnMnu_20'], only: 'C' },
      { label: 'Session', tokens: ['mnMnu_29'], only: 'S' },
      { label: 'Set Up', tokens: ['mnMnu_20_1'], only: 'S' },
      { label: 'PTM', tokens: ['mnMnu_33_1'], only: 'S' },
      { label: 'Promote Students', tokens: ['mnMnu_34'], only: 'S' },
      { label: 'Calendar', tokens: ['mnMnu_35'], only: 'S' },
      { label: 'Drive', tokens: ['mnMnu_32'], only: 'S' },
      { label: 'Notice', tokens: ['mnMnu_21'] },
      { label: 'Finance', tokens: ['mnMnu_23'] },
      { label: 'Suggestion', tokens: ['mnMnu_24'] },
      { label: 'Search', tokens: ['mnMnu_36'], only: 'S' },
    ],
  },
  {
    title: '',
    buttons: [
      { label: 'Share', tokens: ['mShare'] },
      { label: 'Chat', tokens: ['mChat'] },
      { label: 'LMS', tokens: ['mLMS'] },
      { label: 'ERP', tokens: ['mERP'] },
    ],
  },
] as const satisfies readonly { title: string; buttons: readonly AccessButton[] }[];

/** Tokens that the institute's file gives to single colleagues. The editor of rights has no button for them. */
const personalTokens = ['chlTrkBtn', 'websiteBtn', 'exmGrpBtn'] as const;
export const isPersonal = (token: string) => (personalTokens as readonly string[]).includes(token);

type Token = (typeof accessGroups)[number]['buttons'][number]['tokens'][number] | (typeof personalTokens)[number];
/** The name of each right in the code, with the token that stands for it in the stored text. */
const rights = {
  batches: 'mnMnu_1',
  students: 'mnMnu_2',
  colleagues: 'mnMnu_3',
  dues: 'mnMnu_4',
  enquiries: 'mnMnu_5',
  earnings: 'mnMnu_6',
  expenses: 'mnMnu_7',
  sentSms: 'mnMnu_8',
  addEnquiry: 'mnMnu_9',
  addStudent: 'mnMnu_10',
  addBatch: 'mnMnu_12',
  addSms: 'mnMnu_15',
  addFee: 'mnMnu_16',
  addNotice: 'mnMnu_17',
  addBooking: 'mnMnu_18',
  branches: 'mnMnu_19',
  courses: 'mnMnu_20',
  setUp: 'mnMnu_20_1',
  notices: 'mnMnu_21',
  finance: 'mnMnu_23',
  suggestions: 'mnMnu_24',
  sessions: 'mnMnu_29',
  drive: 'mnMnu_32',
  meetings: 'mnMnu_33_1',
  promotion: 'mnMnu_34',
  calendar: 'mnMnu_35',
  search: 'mnMnu_36',
  worksheets: 'wrkshtAdm',
  share: 'mShare',
  chat: 'mChat',
  learn: 'mLMS',
  erp: 'mERP',
  buses: 'chlTrkBtn',
  website: 'websiteBtn',
  publishExams: 'exmGrpBtn',
} as const satisfies Record<string, Token>;
export type OfficeRight = keyof typeof rights;
export const tokenOf = (right: OfficeRight) => rights[right];
/**
 * Who may do something. "public" means everybody, and "anyone" all people with an open account. "student", "staff" and
 * "admin" mean the people in that role, and any other right the people who hold its token.
 */
export type Right = 'public' | 'anyone' | 'student' | 'staff' | 'admin' | OfficeRight;

export const websiteEditors = ['admin', 'website'] as const;

interface Holder {
  role: string;
  /** The text of the rights. "NA", an empty text and null mean that there are none. */
  access: string | null;
}
/** Whether a text has the form of a staff member's rights. */
export const isAccess = (text: string) => {
  if (text === 'NA') return true;
  const groups = text.split('@');
  if (groups.length !== accessGroups.length) return false;
  return accessGroups.every(({ buttons }, index) => {
    const tokensOfGroup = buttons.flatMap(({ tokens }): readonly string[] => tokens);
    return groups[index]!.split(',').every(token => !token || tokensOfGroup.includes(token) || isPersonal(token));
  });
};
export const tokensOf = (access: string | null) =>
  (access ?? '').split(/[@,]/).filter(token => token && token !== 'NA');

/** Writes tokens as the stored text, each group in the order of its buttons. Personal tokens stand under "More". */
export const accessText = (tokens: readonly string[]) =>
  accessGroups
    .map(({ title, buttons }) =>
      [
        ...buttons.flatMap(button => button.tokens.filter(token => tokens.includes(token))),
        ...(title === 'More' ? tokens.filter(isPersonal) : []),
      ].join(','),
    )
    .join('@');

/** Whether somebody has a right, or one of several. */
export function holds({ role, access }: Holder, right: Right | readonly Right[]): boolean {
  if (typeof right !== 'string') return right.some(one => holds({ role, access }, one));
  if (right === 'public' || right === 'anyone') return true;
  if (right === 'student') return role === roles.student;
  if (right === 'staff') return role !== roles.student;
  if (right === 'admin') return role === roles.administrator;
  return holdsToken({ role, access }, tokenOf(right));
}
export function holdsToken({ role, access }: Holder, token: string) {
  if (role === roles.student) return false;
  // Administrators hold every token but the personal ones, which their own text has to name.
  if (role === roles.administrator && !isPersonal(token)) return true;
  return tokensOf(access).includes(token);
}
