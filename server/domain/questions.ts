/**
 * The rules of questions about chapters: who sees a question, which answer is accepted, and who is told of an answer.
 */
import { beginningOf } from '../../contract/beginning.ts';
import {
  type AnswerRow,
  acceptedText,
  type CommentRow,
  firstCommentCount,
  mostOpenQuestions,
  noQuestion,
  type QuestionRow,
} from '../../contract/services/questions.ts';
import { joinTopics } from '../../contract/tags.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { attendedSql, chapterById, type Lesson, maySeeChapterSql, sqlValues } from './courses.ts';
import { addFeedItem } from './feed.ts';
import { fullNameSql, fullNameSqlOf } from './names.ts';
import { rulesOf } from './rules.ts';
import { idOfKey, signedKey } from './secrets.ts';

export interface Question {
  id: number;
  chapter: number;
  author: number;
  text: string;
  files: string;
  /** When the question was closed; null while it is open. */
  closed: number | null;
  /** The id of the question that this one repeats. */
  duplicate_of: number | null;
}
interface StoredQuestion extends Question {
  topic: number | null;
  topic_name: string | null;
  subject: string;
  author_name: string;
  /** The author's class, "7-B". Empty for staff. */
  place: string;
  created: number;
  /** The name of the person who closed the question. */
  closed_by: string | null;
  views: number;
  /** Like `duplicate_of`, but null if the caller may not read that question. */
  original_id: number | null;
  original_text: string | null;
  /** The text of the accepted answer. */
  answer: string | null;
  answered_by: string | null;
  /** When the accepted answer was written. */
  answered: number | null;
  /** How many answers the question has. */
  answers: number;
  comments: number;
  likes: number;
  /** 1 if the caller likes the question. */
  liked: number;
}
/** Two columns: how many people like a row, and whether the caller does. */
const likesSql = (table: LikedTable, tableAlias: string) => `
  (select count(*) from ${table}_like l where l.${table} = ${tableAlias}.id) likes,
  exists (select 1 from ${table}_like l where l.${table} = ${tableAlias}.id and l.account = :account) liked`;
/** Sorts answers so that the accepted one is first: the oldest by a member of staff, or else the oldest of all. */
const acceptedFirstSql = 'answer.staff desc, answer.id';

/** Whether the caller may read the chapter of the question "original". */
const mayReadOriginalSql = (caller: Caller) => `exists (
  select 1 from chapter c join learning_subject s on s.id = c.learning_subject
  where c.id = original.chapter and ${maySeeChapterSql(caller)})`;
/**
 * Selects questions "q", each with its accepted answer. A duplicate also comes with the `original`, the question that
 * was asked first, unless the caller may not read the chapter of the original.
 */
const questionsSql = (caller: Caller) => `
  select q.*, original.id original_id, t.name topic_name, s.name subject, ${fullNameSql} author_name,
    original.text original_text, accepted.text answer, accepted.created answered,
    ${fullNameSqlOf('helper')} answered_by, (select count(*) from answer where question = q.id) answers,
    (select count(*) from question_comment where question = q.id) comments, ${likesSql('question', 'q')}
  from question q join chapter c on c.id = q.chapter join learning_subject s on s.id = c.learning_subject
    join account a on a.id = q.author join person p on p.id = a.person
    left join topic t on t.id = q.topic and t.removed = 0
    left join question original on original.id = q.duplicate_of and ${mayReadOriginalSql(caller)}
    left join answer accepted on accepted.id = (
      select id from answer where question = q.id order by ${acceptedFirstSql} limit 1)
    left join account helper_account on helper_account.id = accepted.author
    left join person helper on helper.id = helper_account.person`;

const questionRow = (row: StoredQuestion): QuestionRow => ({
  text: row.text,
  id: String(row.id),
  key: signedKey('question', row.id),
  answer: row.answer,
  closed: !!row.closed,
  closedBy: row.closed_by,
  closedAt: row.closed ? wireTime(row.closed) : null,
  originalId: row.original_id === null ? noQuestion : String(row.original_id),
  originalKey: row.original_id ? signedKey('question', row.original_id) : null,
  originalText: row.original_text,
  authorId: String(row.author),
  authorKey: signedKey('member', row.author),
  author: row.author_name,
  place: row.place,
  time: wireTime(row.created),
  topics: row.topic_name && joinTopics([{ id: String(row.topic), name: row.topic_name }]),
  subject: row.subject,
  likes: row.likes,
  liked: !!row.liked,
  answers: row.answers,
  views: row.views,
  accepted: row.answered
    ? acceptedText({ text: row.answer!, author: row.answered_by!, time: wireTime(row.answered) })
    : null,
  comments: row.comments,
  files: row.files,
});

/**
 * The questions that match a condition in SQL. `conditionValues` are the values for the condition's placeholders.
 * `orderSql` can end with a limit.
 */
function questionsWhere(caller: Caller, conditionSql: string, conditionValues = {}, orderSql = 'q.id') {
  const statement = `${questionsSql(caller)} where ${conditionSql} order by ${orderSql}`;
  return store.all<StoredQuestion>(statement, { ...sqlValues(caller), ...conditionValues }).map(questionRow);
}

/** The questions of a chapter or of one topic, the newest last: the form for a new question stands below the list. */
export const questionsIn = (caller: Caller, { chapter, topic }: Lesson) =>
  questionsWhere(caller, 'q.chapter = :chapter and (q.topic = :topic or :topic is null)', { chapter, topic });
/** The question as a list of one. */
export const questionList = (caller: Caller, { id }: Question) => questionsWhere(caller, 'q.id = :id', { id });

/**
 * The newest open questions of the subjects of which the caller is an author, or of all subjects if the caller
 * manages the courses. Older questions appear as newer ones are closed.
 */
export const openQuestions = (caller: Caller) =>
  questionsWhere(
    caller,
    `q.closed is null and ${maySeeChapterSql(caller)}`,
    {},
    `q.id desc limit ${mostOpenQuestions}`,
  );

/**
 * Counts all open questions of the subjects that `openQuestions` covers. `pending` counts those that have no answer yet
 * and are no duplicates of other questions.
 */
export const countQuestions = (caller: Caller) =>
  store.one<{ open: number; pending: number }>(
    `select count(*) open, count(*) filter (
       where q.duplicate_of is null and not exists (select 1 from answer where question = q.id)) pending
     from question q join chapter c on c.id = q.chapter join learning_subject s on s.id = c.learning_subject
     where q.closed is null and ${maySeeChapterSql(caller)}`,
    sqlValues(caller),
  )!;

/** Finds a question, if the caller may read its chapter. */
function questionById(caller: Caller, id: string | number | undefined) {
  const question = store.one<Question>('select * from question where id = ?', id);
  const chapter = question && chapterById(caller, question.chapter);
  return chapter ? question : undefined;
}
export const questionByKey = (caller: Caller, key: string) => questionById(caller, idOfKey('question', key));

/** The tables whose rows can be liked, by the kind that their keys were made with (`signedKey`). */
const likedTables = { question: 'question', answer: 'answer', 'question comment': 'question_comment' } as const;
type LikedTable = (typeof likedTables)[keyof typeof likedTables];
/** A question, an answer or a comment. */
export interface Contribution {
  table: LikedTable;
  id: number;
}
export function contributionByKey(caller: Caller, key: string): Contribution | undefined {
  for (const [kind, table] of Object.entries(likedTables)) {
    const id = Number(idOfKey(kind, key));
    // The key belongs to another kind of contribution.
    if (!id) continue;
    const questionId = table === 'question' ? id : questionIdOf(table, id);
    return questionById(caller, questionId) ? { table, id } : undefined;
  }
  return undefined;
}
const questionIdOf = (table: LikedTable, id: number) =>
  store.one<{ question: number }>(`select question from ${table} where id = ?`, id)?.question;
/** A person's second like of the same thing changes nothing. */
export const like = ({ account }: Caller, { table, id }: Contribution) =>
  store.run(`insert into ${table}_like(${table}, account) values (?, ?) on conflict do nothing`, id, account);

/**
 * The class beside a student's name, "7-B". For a student of several batches it is the one that studies the chapter.
 * Empty for staff.
 */
const placeNameFor = ({ account }: Caller, chapter: number) =>
  store.one<{ name: string }>(
    `select c.name || coalesce('-' || s.name, '') name
     from ${attendedSql} e join class c on c.id = e.class left join section s on s.id = e.section
     order by exists (select 1 from batch_chapter b where b.chapter = :chapter and b.section = e.section) desc limit 1`,
    { account, chapter },
  )?.name ?? '';

interface StoredAnswer {
  id: number;
  question: number;
  author: number;
  author_name: string;
  /** 1 if the author is a member of staff. */
  staff: number;
  text: string;
  files: string;
  created: number;
  likes: number;
  liked: number;
}
/** The answers to a question, the accepted one first. */
export const answersTo = (caller: Caller, { id }: Question) =>
  store
    .all<StoredAnswer>(
      `select answer.*, ${fullNameSql} author_name, ${likesSql('answer', 'answer')}
       from answer join account a on a.id = answer.author join person p on p.id = a.person
       where answer.question = :id order by ${acceptedFirstSql}`,
      { id, account: caller.account },
    )
    .map(
      (row, index): AnswerRow => ({
        id: String(row.id),
        text: row.text,
        authorId: String(row.author),
        author: row.author_name,
        files: row.files,
        // The first answer is the accepted one. Only this one can be marked as verified.
        verified: index === 0 && row.staff === 1,
        time: wireTime(row.created),
        likes: row.likes,
        liked: !!row.liked,
        key: signedKey('answer', row.id),
      }),
    );
/** The caller's answer to a question, which can be changed. */
export const ownAnswer = ({ account }: Caller, { id }: Question) =>
  store.one<{ id: number; files: string }>(
    'select id, files from answer where question = ? and author = ?',
    id,
    account,
  );

interface StoredComment {
  id: number;
  author: number;
  author_name: string;
  /** The author's class, "7-B". Empty for staff. */
  place: string;
  text: string;
  created: number;
  likes: number;
  liked: number;
}
/** The longest list of comments in one reply. */
const mostComments = 1000;
/** The first comments on a question, or with `after` all comments that follow the one with this key. */
export const commentsOn = (caller: Caller, { id }: Question, after?: string) =>
  store
    .all<StoredComment>(
      `select c.*, ${fullNameSql} author_name, ${likesSql('question_comment', 'c')}
       from question_comment c join account a on a.id = c.author join person p on p.id = a.person
       where c.question = :id and c.id > :after order by c.id limit :most`,
      {
        id,
        account: caller.account,
        after: after === undefined ? 0 : Number(idOfKey('question comment', after) ?? 0),
        most: after === undefined ? firstCommentCount : mostComments,
      },
    )
    .map(
      (row): CommentRow => ({
        text: row.text,
        author: row.author_name + (row.place && ` (${row.place})`),
        time: wireTime(row.created),
        likes: row.likes,
        id: String(row.id),
        key: signedKey('question comment', row.id),
        liked: !!row.liked,
        authorId: String(row.author),
      }),
    );

/** Whether `from` is `to` itself or repeats it, directly or through other duplicates. */
export function leadsTo(from: Question, to: Question): boolean {
  return !!store.one(
    `with recursive way(id) as (
       select cast(? as integer)
       union select q.duplicate_of from question q join way w on w.id = q.id where q.duplicate_of is not null)
     select 1 from way where id = ?`,
    from.id,
    to.id,
  );
}

export function tellAsker({ account, type, name }: Caller, question: Question) {
  if (question.author === account) return;
  const asked = question.text.length > 80 ? `${beginningOf(question.text, 80).trim()}...` : question.text;
  addFeedItem({
    type,
    kind: 'Question',
    text: `${name} answered your question: ${asked}`,
    audience: [{ account: question.author }],
  });
}

/* Changes */

/** An institute can switch off questions from students. */
export const mayAsk = ({ student, organisation }: Caller) =>
  !student || rulesOf(organisation)['students ask questions'];
export const addQuestion = (caller: Caller, { chapter, topic }: Lesson, text: string, files: string) =>
  store.add('question', {
    chapter,
    topic,
    author: caller.account,
    place: placeNameFor(caller, chapter),
    text,
    files,
    created: now(),
  });
export const addComment = (caller: Caller, { id, chapter }: Question, text: string) =>
  store.add('question_comment', {
    question: id,
    author: caller.account,
    place: placeNameFor(caller, chapter),
    text,
    created: now(),
  });
export const ownCommentByKey = ({ account }: Caller, key: string) =>
  store.one<{ id: number }>(
    'select id from question_comment where id = ? and author = ?',
    idOfKey('question comment', key),
    account,
  );
export const removeComment = ({ id }: { id: number }) => store.run('delete from question_comment where id = ?', id);
export const addAnswer = ({ account, student }: Caller, { id }: Question, text: string, files: string) =>
  store.add('answer', { question: id, author: account, staff: Number(!student), text, files, created: now() });
export const changeAnswer = ({ id }: { id: number }, text: string, files: string) =>
  store.change('answer', id, { text, files });
export const countView = ({ id }: Question) => store.run('update question set views = views + 1 where id = ?', id);
export const closeQuestion = ({ name }: Caller, { id }: Question) =>
  store.change('question', id, { closed: now(), closed_by: name });
export const reopenQuestion = ({ id }: Question) => store.change('question', id, { closed: null, closed_by: null });
/** Marks a question as a repetition of the `original`. Null takes the mark back. */
export const markDuplicate = ({ id }: Question, original: Question | null) =>
  store.change('question', id, { duplicate_of: original?.id ?? null });
export const removeQuestion = ({ id }: Question) => store.run('delete from question where id = ?', id);
