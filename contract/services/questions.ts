/** Questions that students and staff ask on a chapter, with their answers, comments and likes. */
import { adds, as, type Row, reads, service, sets, takesBack, valued } from '../service.ts';

/**
 * What a question, answer or comment may hold. Above `longText` letters people are asked to be brief while they write;
 * above `maxText` nothing is taken, so that lists stay light.
 */
export const limits = {
  files: 5,
  longText: 1000,
  maxText: 5000,
  comment: { least: 10, most: 200 },
  quick: { least: 10, most: 500 },
} as const;
/** How many comments come with a question; the rest is asked for. */
export const firstComments = 5;

/** In the place of an answer that is not written yet. */
export const newAnswer = '-1';
/** In the place of the first question, where a question repeats none. */
export const noQuestion = '0';

/**
 * `primary` is the first question of which this one is a duplicate. `accepted` is read by `readAccepted`. `place` is the
 * class of a student, nothing for staff.
 */
export const questionRows =
  'text=ques id=quesId key=xq answer=answer? closed:yes=flg closedBy=clby? closedAt=cldt? primaryId=dupId primaryKey=xd? primary=dupQues? authorId=byId authorKey=xb author=by place=cls? time=cdt? topics=topicName? subject=subName likes#=likes liked:1/0=dlk answers#=ansCnt views#=views accepted=fans? comments#=ccnt files=attch?';
/** `verified`: the accepted answer of a member of staff. */
const answers = 'id text authorId author files? verified:yes time likes# liked:1/0 key=xd';
const comments = 'text=cmnt author=byName time=dt likes#=likes id=cmntId key=xc liked:1/0=dlk authorId=byOvId';

export type QuestionRow = Row<typeof questionRows>;
export type AnswerRow = Row<typeof answers>;
export type CommentRow = Row<typeof comments>;
/** Devices keep rows column by column. */
export const columns = { question: questionRows, answer: answers, comment: comments } as const;

export const isDuplicate = ({ primaryId }: Pick<QuestionRow, 'primaryId'>) => primaryId !== noQuestion;

/** The answer that stands below a question in lists. */
export interface Accepted {
  text: string;
  author: string;
  time: string;
}
const joiner = '@@';
export const acceptedText = ({ text, author, time }: Accepted) => [text, author, time].join(joiner);
/** An answer may hold the joiner itself: author and time are the last two parts. */
export function readAccepted(joined: string | null): Accepted | undefined {
  if (!joined) return undefined;
  const parts = joined.split(joiner);
  const [author = '', time = ''] = parts.splice(-2);
  return { text: parts.join(joiner), author, time };
}

const made = { id: as<string>('lastInsertId'), key: as<string>('xl') };

export const questionService = service('dwrElearningService', {
  /** What waits for an answer of the caller. `manages`: the caller manages the questions of the whole branch. */
  openQuestions: reads('getOpenDoubts', 'staff', '$oid $otype $eovid $bid $role $hbid', {
    questions: `quesList: ${questionRows}`,
    manages: valued('1/0', 'access'),
    session: as<string | null>('sesDt'),
  }),
  ask: adds(
    'addQues',
    'anyone',
    'lesson:lesson text $oid $otype subject? $eovid $oid $otype $role $bid $name $class files topics:topic[]',
    made,
  ),
  /** `from`: where the question was opened, in a list or in one of its duplicates. `accepted` holds one answer at most. */
  question: reads('getCmnt', 'anyone', 'question:question from:list-1|duplicate-2 $eovid', {
    questions: `ques: ${questionRows}`,
    accepted: `fans: ${answers}`,
    answers: `ans: ${answers}`,
    comments: `cmntList: ${comments}`,
  }),
  /** The comments after the `last` one on view. */
  moreComments: reads('loadCmnt', 'anyone', 'question:question $eovid last', { comments: `cmntList: ${comments}` }),
  comment: adds('addCmnt', 'anyone', 'question:question text $eovid $name asker? $otype $oid', made),
  /** For who has written it. */
  deleteComment: takesBack('deleteCmnt', 'anyone', 'comment:ownComment'),
  /** `answer`: the one that is changed, or `newAnswer`. */
  saveAnswer: sets('addAns', 'anyone', 'text $eovid $name files $role question:question $otype answer'),
  /** What is liked is a question, an answer or a comment. */
  like: sets('addLikeDta', 'anyone', 'contribution:contribution $eovid kind? $name'),
  closeQuestion: sets('updateQuesFlg', 'staff', 'closed:yes question:question asker? $name'),
  /** `primary`: the first question, or `noQuestion` when this one is no duplicate after all. */
  markDuplicate: sets('addDupQues', 'staff', 'primary text question:question $name'),
  deleteQuestion: takesBack('deleteQues', 'staff', 'question:question'),
});
