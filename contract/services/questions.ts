/** Questions that students and staff ask on a chapter, with their answers, comments and likes. */
import { adds, as, type Row, reads, service, sets, takesBack, valued } from '../service.ts';

/**
 * What a question, answer or comment may hold. `text` is only said while one writes: longer ones are taken too, as long as
 * lists of them stay light.
 */
export const limits = {
  files: 5,
  text: 1000,
  longest: 5000,
  comment: { least: 10, most: 200 },
  quick: { least: 10, most: 500 },
} as const;
/** How many comments come with a question; the rest is asked for. */
export const firstComments = 5;

/**
 * `primary` is the question that this one duplicates, id "0" when it duplicates none; `accepted`
 * is a text of three parts, `readAccepted` takes it apart. `place` is the class of a student, nothing for staff.
 */
export const questionRows =
  'text=ques id=quesId key=xq answer=answer? closed:yes=flg closedBy=clby? closedAt=cldt? primaryId=dupId primaryKey=xd? primary=dupQues? authorId=byId authorKey=xb author=by place=cls? time=cdt? topics=topicName? subject=subName likes#=likes liked:1/0=dlk answers#=ansCnt views#=views accepted=fans? comments#=ccnt files=attch?';
/** `verified`: the accepted answer of a member of staff. */
const answers = 'id text authorId author files? verified:yes time likes# liked:1/0 key=xd';
const comments = 'text=cmnt author=byName time=dt likes#=likes id=cmntId key=xc liked:1/0=dlk authorId=byOvId';

export type QuestionRow = Row<typeof questionRows>;
export type AnswerRow = Row<typeof answers>;
export type CommentRow = Row<typeof comments>;
/** What each of them consists of, for those who keep them. */
export const columns = { question: questionRows, answer: answers, comment: comments } as const;

export interface Accepted {
  text: string;
  author: string;
  time: string;
}
const joiner = '@@';
export const acceptedText = ({ text, author, time }: Accepted) => [text, author, time].join(joiner);
/** Read from its end: an answer may hold the joiner itself. */
export function readAccepted(packed: string | null): Accepted | undefined {
  const parts = (packed ?? '').split(joiner);
  const [author = '', time = ''] = parts.splice(-2);
  return packed ? { text: parts.join(joiner), author, time } : undefined;
}

const made = { id: as<string>('lastInsertId'), key: as<string>('xl') };

export const questionService = service('dwrElearningService', {
  /** What is open for the caller. `manages`: may manage the questions of the whole branch. */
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
  /** `mode`: "1" opened from a list, "2" by the way from its duplicate. `accepted` holds one answer at most. */
  question: reads('getCmnt', 'anyone', 'question:question mode $eovid', {
    questions: `ques: ${questionRows}`,
    accepted: `fans: ${answers}`,
    answers: `ans: ${answers}`,
    comments: `cmntList: ${comments}`,
  }),
  /** The comments after the last one that is shown. */
  moreComments: reads('loadCmnt', 'anyone', 'question:question $eovid last', { comments: `cmntList: ${comments}` }),
  comment: adds('addCmnt', 'anyone', 'question:question text $eovid $name asker? $otype $oid', made),
  /** By who wrote it. */
  deleteComment: takesBack('deleteCmnt', 'anyone', 'comment:ownComment'),
  /** `answer`: the one that is changed, "-1" for a new one. */
  saveAnswer: sets('addAns', 'anyone', 'text $eovid $name files $role question:question $otype answer'),
  /** `item` is a question, an answer or a comment. */
  like: sets('addLikeDta', 'anyone', 'item:contribution $eovid kind? $name'),
  closeQuestion: sets('updateQuesFlg', 'staff', 'closed:yes question:question asker? $name'),
  /** `primary`: "0" when the question is no duplicate after all. */
  markDuplicate: sets('addDupQues', 'staff', 'primary text question:question $name'),
  deleteQuestion: takesBack('deleteQues', 'staff', 'question:question'),
});
