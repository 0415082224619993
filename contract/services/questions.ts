/** Questions that students and staff ask about a chapter, with their answers, comments and likes. */
import { adds, as, columnList, type Row, reads, service, sets, takesBack, valued } from '../service.ts';

/**
 * How many files and letters questions, answers and comments can have. Above `warningLength` letters people are asked
 * to be brief while they write. Above `maxText` the server refuses the text, so that lists load fast. `quickQuestion` is
 * for the one-line form that teachers have below a lesson's questions.
 */
export const limits = {
  files: 5,
  warningLength: 1000,
  maxText: 5000,
  comment: { minLength: 10, maxLength: 200 },
  quickQuestion: { minLength: 10, maxLength: 500 },
} as const;
/** The name under which the server stores the files of questions and answers. */
export const filesModule = 'LMSQA';
/** The list of open questions has this many at most, the newest ones. */
export const mostOpenQuestions = 200;
/** How many comments come with a question. `moreComments` loads the rest. */
export const firstCommentCount = 5;

/** Sent in place of an answer's key when the person has not answered the question before. */
export const newAnswer = '-1';
/** The `originalId` of a question that is not a duplicate of an earlier one. */
export const noQuestion = '0';

/** `text=ques` is called `text` in our code, and travels as `ques`. */
export const questionColumns = columnList(
  'text=ques',
  'id=quesId',
  'key=xq',
  /** The text of the accepted answer alone. This app reads `accepted` below, which has its author and time too. */
  'answer=answer?',
  'closed:yes=flg',
  'closedBy=clby?',
  'closedAt=cldt?',
  /** The question that was asked first, if this one is its duplicate. Otherwise `noQuestion`. */
  'originalId=dupId',
  'originalKey=xd?',
  /** The text of that first question. */
  'originalText=dupQues?',
  'authorId=byId',
  'authorKey=xb',
  'author=by',
  /** The author's class, "7-B". Empty for staff. */
  'place=cls?',
  'time=cdt?',
  /** The names of the topics that the question is about. */
  'topics=topicName?',
  'subject=subName',
  'likes#=likes',
  /** Whether the caller likes the question. */
  'liked:1/0=dlk',
  'answers#=ansCnt',
  'views#=views',
  /** The accepted answer, which `readAccepted` reads. */
  'accepted=fans?',
  'comments#=ccnt',
  'files=attch?',
);
/** `verified` marks the accepted answer when a member of staff wrote it. */
const answerColumns = 'id text authorId author files? verified:yes time likes# liked:1/0 key=xd';
const commentColumns = 'text=cmnt author=byName time=dt likes#=likes id=cmntId key=xc liked:1/0=dlk authorId=byOvId';

export type QuestionRow = Row<typeof questionColumns>;
export type AnswerRow = Row<typeof answerColumns>;
export type CommentRow = Row<typeof commentColumns>;
/** The columns by which phones keep questions, answers and comments for reading without a connection. */
export const columns = { question: questionColumns, answer: answerColumns, comment: commentColumns } as const;

export const isDuplicate = ({ originalId }: Pick<QuestionRow, 'originalId'>) => originalId !== noQuestion;

/** The accepted answer, which lists show below the question. */
export interface Accepted {
  text: string;
  author: string;
  time: string;
}
const joiner = '@@';
export const acceptedText = ({ text, author, time }: Accepted) => [text, author, time].join(joiner);
/** Reads "text@@author@@time". The text can contain "@@" itself, so author and time are taken from the end. */
export function readAccepted(joined: string | null): Accepted | undefined {
  if (!joined) return undefined;
  const parts = joined.split(joiner);
  const [author = '', time = ''] = parts.splice(-2);
  return { text: parts.join(joiner), author, time };
}

const idAndKey = { id: as<string>('lastInsertId'), key: as<string>('xl') };

export const questionService = service('dwrElearningService', {
  /**
   * The open questions that the caller looks after. `manages` says whether these are the questions of the whole branch.
   * `session` is the id of the running academic session.
   */
  openQuestions: reads('getOpenDoubts', 'staff', '$oid $otype $eovid $bid $role $hbid', {
    questions: `quesList: ${questionColumns}`,
    manages: valued('1/0', 'access'),
    session: as<string | null>('sesDt'),
  }),
  ask: adds(
    'addQues',
    'anyone',
    'lesson:lesson text $oid $otype subject? $eovid $oid $otype $role $bid $name $class files topics:topic[]',
    idAndKey,
  ),
  /**
   * Loads a question. `openedFrom` says where it was opened: in a list, or on the screen of one of its duplicates.
   * `accepted` has the accepted answer, or is empty.
   */
  question: reads('getCmnt', 'anyone', 'question:question openedFrom:list-1|duplicate-2 $eovid', {
    questions: `ques: ${questionColumns}`,
    accepted: `fans: ${answerColumns}`,
    answers: `ans: ${answerColumns}`,
    comments: `cmntList: ${commentColumns}`,
  }),
  /** The comments that follow the `last` one on the screen. */
  moreComments: reads('loadCmnt', 'anyone', 'question:question $eovid last', {
    comments: `cmntList: ${commentColumns}`,
  }),
  /** `authorId`: the id of the account that asked the question. */
  comment: adds('addCmnt', 'anyone', 'question:question text $eovid $name authorId? $otype $oid', idAndKey),
  /** People can delete only their own comments. */
  deleteComment: takesBack('deleteCmnt', 'anyone', 'comment:ownQuestionComment'),
  /** `answer`: the key of the answer that is changed, or `newAnswer`. */
  saveAnswer: sets('addAns', 'anyone', 'text $eovid $name files $role question:question $otype answer'),
  /** `contribution`: a question, an answer or a comment. The server ignores `kind`. */
  like: sets('addLikeDta', 'anyone', 'contribution:contribution $eovid kind? $name'),
  closeQuestion: sets('updateQuesFlg', 'staff', 'closed:yes question:question authorId? $name'),
  /**
   * `original`: the question that was asked first, or `noQuestion` to take the mark back. `text` is the text of that
   * question, which the server ignores.
   */
  markDuplicate: sets('addDupQues', 'staff', 'original text question:question $name'),
  deleteQuestion: takesBack('deleteQues', 'staff', 'question:question'),
});
