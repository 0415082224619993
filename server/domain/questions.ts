/** Who sees and manages which questions, which answer is the accepted one, and who hears of it. */
import {
  type AnswerRow,
  acceptedText,
  type CommentRow,
  firstComments,
  type QuestionRow,
} from '../../contract/services/questions.ts';
import { toTags } from '../../contract/tags.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { attendedSql, chapterOf, type Lesson, maySeeChapterSql, sqlValues } from './courses.ts';
import { addFeedItem } from './feed.ts';
import { nameOf } from './names.ts';
import { rulesOf } from './rules.ts';
import { opaque, reveal } from './secrets.ts';

export interface Question {
  id: number;
  chapter: number;
  author: number;
  text: string;
  files: string;
  closed: number | null;
  duplicate_of: number | null;
}
interface StoredQuestion extends Question {
  topic: number | null;
  topic_name: string | null;
  subject: string;
  author_name: string;
  place: string;
  created: number;
  closed_by: string | null;
  views: number;
  primary_id: number | null;
  primary_text: string | null;
  answer: string | null;
  answered_by: string | null;
  answered: number | null;
  answers: number;
  comments: number;
  likes: number;
  liked: number;
}
const likesSql = (kind: string, row: string) => `
  (select count(*) from ${kind}_like l where l.${kind} = ${row}.id) likes,
  exists (select 1 from ${kind}_like l where l.${kind} = ${row}.id and l.account = :account) liked`;

/** What a question repeats is told to those alone who may read it: it can stand in a draft or in another class. */
const questionsSql = (caller: Caller) => `
  select q.*, d.id primary_id, t.name topic_name, s.name subject, ${nameOf('p')} author_name, d.text primary_text,
    r.text answer, r.created answered, ${nameOf('rp')} answered_by,
    (select count(*) from answer where question = q.id) answers,
    (select count(*) from question_comment where question = q.id) comments, ${likesSql('question', 'q')}
  from question q join chapter c on c.id = q.chapter join learning_subject s on s.id = c.learning_subject
    join account a on a.id = q.author join person p on p.id = a.person
    left join topic t on t.id = q.topic and t.removed = 0 left join question d on d.id = q.duplicate_of and exists (
      select 1 from chapter c join learning_subject s on s.id = c.learning_subject
      where c.id = d.chapter and ${maySeeChapterSql(caller)})
    left join answer r on r.id = (select id from answer where question = q.id order by staff desc, id limit 1)
    left join account ra on ra.id = r.author left join person rp on rp.id = ra.person`;

const text = (value: number | null) => (value === null ? null : String(value));
const questionRow = (row: StoredQuestion): QuestionRow => ({
  text: row.text,
  id: String(row.id),
  key: opaque('question', row.id),
  answer: row.answer,
  closed: !!row.closed,
  closedBy: row.closed_by,
  closedAt: row.closed ? wireTime(row.closed) : null,
  primaryId: text(row.primary_id) ?? '0',
  primaryKey: row.primary_id ? opaque('question', row.primary_id) : null,
  primary: row.primary_text,
  authorId: String(row.author),
  authorKey: opaque('member', row.author),
  author: row.author_name,
  place: row.place,
  time: wireTime(row.created),
  topics: row.topic_name && toTags([{ id: String(row.topic), name: row.topic_name }]),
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

const rowsWhere = (caller: Caller, condition: string, more = {}, order = 'q.id') =>
  store
    .all<StoredQuestion>(`${questionsSql(caller)} where ${condition} order by ${order}`, {
      ...sqlValues(caller),
      ...more,
    })
    .map(questionRow);

/** The questions of a chapter, or those of one of its topics. A new one comes last, above the box that it is asked in. */
export const questionsIn = (caller: Caller, { chapter, topic }: Lesson) =>
  rowsWhere(caller, 'q.chapter = :chapter and (q.topic = :topic or :topic is null)', { chapter, topic });
export const rowOf = (caller: Caller, { id }: Question) => rowsWhere(caller, 'q.id = :id', { id });

/**
 * What waits on the chapters of the caller, newest first: teachers look after the subjects that they write. Where very many
 * wait, older ones follow as those are closed.
 */
export const openQuestions = (caller: Caller) =>
  rowsWhere(caller, `q.closed is null and ${maySeeChapterSql(caller)}`, {}, 'q.id desc limit 200');

/** How many are open, and how many of them nobody has answered yet. */
export const countQuestions = (caller: Caller) =>
  store.one<{ open: number; pending: number }>(
    `select count(*) open,
       count(*) filter (where q.duplicate_of is null and not exists (select 1 from answer where question = q.id)) pending
     from question q join chapter c on c.id = q.chapter join learning_subject s on s.id = c.learning_subject
     where q.closed is null and ${maySeeChapterSql(caller)}`,
    sqlValues(caller),
  )!;

/** A question on a chapter that the caller may read. */
export function questionByKey(caller: Caller, key: string) {
  const question = store.one<Question>('select * from question where id = ?', reveal('question', key));
  return question && chapterOf(caller, opaque('chapter', question.chapter)) ? question : undefined;
}

/** What can be liked. */
const likedTables = { question: 'question', answer: 'answer', 'question comment': 'question_comment' } as const;
export interface Contribution {
  kind: (typeof likedTables)[keyof typeof likedTables];
  id: number;
  question: Question;
}
export function contributionByKey(caller: Caller, key: string): Contribution | undefined {
  for (const [name, kind] of Object.entries(likedTables)) {
    const id = Number(reveal(name, key));
    if (!id) continue;
    const of =
      kind === 'question'
        ? { question: id }
        : store.one<{ question: number }>(`select question from ${kind} where id = ?`, id);
    const question = of && questionByKey(caller, opaque('question', of.question));
    return question && { kind, id, question };
  }
  return undefined;
}
/** One like of each person, however often it is sent. */
export const like = ({ account }: Caller, { kind, id }: Contribution) =>
  store.run(`insert into ${kind}_like(${kind}, account) values (?, ?) on conflict do nothing`, id, account);

/** A student's class beside the name, "7-B", or of several batches the one that takes the chapter; nothing for staff. */
const placeNameFor = ({ account }: Caller, chapter: number) =>
  store.one<{ name: string }>(
    `select k.name || coalesce('-' || s.name, '') name
     from ${attendedSql} e join class k on k.id = e.class left join section s on s.id = e.section
     order by exists (select 1 from batch_chapter b where b.chapter = :chapter and b.section = e.section) desc limit 1`,
    { account, chapter },
  )?.name ?? '';

interface StoredAnswer {
  id: number;
  question: number;
  author: number;
  author_name: string;
  staff: number;
  text: string;
  files: string;
  created: number;
  likes: number;
  liked: number;
}
/** The accepted answer comes first: the first of the staff, or the first at all. */
export const answersTo = (caller: Caller, { id }: Question) =>
  store
    .all<StoredAnswer>(
      `select r.*, ${nameOf('p')} author_name, ${likesSql('answer', 'r')}
       from answer r join account a on a.id = r.author join person p on p.id = a.person
       where r.question = :id order by r.staff desc, r.id`,
      { id, account: caller.account },
    )
    .map(
      (row, at): AnswerRow => ({
        id: String(row.id),
        text: row.text,
        authorId: String(row.author),
        author: row.author_name,
        files: row.files,
        verified: !at && !!row.staff,
        time: wireTime(row.created),
        likes: row.likes,
        liked: !!row.liked,
        key: opaque('answer', row.id),
      }),
    );
/** An answer of the caller's own. */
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
  place: string;
  text: string;
  created: number;
  likes: number;
  liked: number;
}
/** More than anybody reads. */
const mostComments = 1000;
/** In their order: the first ones, or those after a known one. */
export const commentsOn = (caller: Caller, { id }: Question, after?: string) =>
  store
    .all<StoredComment>(
      `select c.*, ${nameOf('p')} author_name, ${likesSql('question_comment', 'c')}
       from question_comment c join account a on a.id = c.author join person p on p.id = a.person
       where c.question = :id and c.id > :after order by c.id limit :most`,
      {
        id,
        account: caller.account,
        after: after === undefined ? 0 : Number(reveal('question comment', after) ?? 0),
        most: after === undefined ? firstComments : mostComments,
      },
    )
    .map(
      (row): CommentRow => ({
        text: row.text,
        author: row.author_name + (row.place && ` (${row.place})`),
        time: wireTime(row.created),
        likes: row.likes,
        id: String(row.id),
        key: opaque('question comment', row.id),
        liked: !!row.liked,
        authorId: String(row.author),
      }),
    );

/** Whether a question leads back to another one by the way of duplicates. */
export function leadsTo(from: Question, to: Question): boolean {
  return !!store.one(
    `with recursive way(id) as (
       select cast(? as integer) union select q.duplicate_of from question q join way w on w.id = q.id where q.duplicate_of is not null)
     select 1 from way where id = ?`,
    from.id,
    to.id,
  );
}

/** The one who asked hears that somebody else has answered. */
export function tellAsker({ account, type, name }: Caller, question: Question) {
  if (question.author === account) return;
  const asked = question.text.length > 80 ? `${question.text.slice(0, 80).trim()}...` : question.text;
  addFeedItem({
    type,
    kind: 'Question',
    text: `${name} answered your question: ${asked}`,
    audience: [{ account: question.author }],
  });
}

/* What is written */

/** The institute may want none from its students. */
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
    reveal('question comment', key),
    account,
  );
export const removeComment = ({ id }: { id: number }) => store.run('delete from question_comment where id = ?', id);
export const addAnswer = ({ account, student }: Caller, { id }: Question, text: string, files: string) =>
  store.add('answer', { question: id, author: account, staff: Number(!student), text, files, created: now() });
export const changeAnswer = ({ id }: { id: number }, text: string, files: string) =>
  store.run('update answer set text = ?, files = ? where id = ?', text, files, id);
export const countView = ({ id }: Question) => store.run('update question set views = views + 1 where id = ?', id);
/** Without anybody it is opened again. */
export const closeQuestion = ({ id }: Question, by: Caller | undefined) =>
  store.run('update question set closed = ?, closed_by = ? where id = ?', by ? now() : null, by?.name ?? null, id);
export const markDuplicate = ({ id }: Question, primary: Question | null) =>
  store.run('update question set duplicate_of = ? where id = ?', primary?.id, id);
export const removeQuestion = ({ id }: Question) => store.run('delete from question where id = ?', id);
