/** The screen of one question with its answers and comments, for staff and students. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readStoredList } from '../../../../contract/attachments.ts';
import { commonCodes } from '../../../../contract/codes.ts';
import { text } from '../../../../contract/rules.ts';
import {
  type AnswerRow,
  type CommentRow,
  firstComments,
  isDuplicate,
  limits,
  noQuestion,
  type QuestionRow,
} from '../../../../contract/services/questions.ts';
import { connection } from '../../../frame/server.ts';
import { account, isStudent, name } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { blankRows } from '../../../kit/blank.ts';
import { redraw, store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { message, say, texts } from '../../../kit/messages.ts';
import { richText } from '../../../kit/richtext.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import type { Written } from '../../../remote/client.ts';
import { classIn } from '../courses/subjects.ts';
import { writeAnswer } from './answer.ts';
import { cacheThread, readCachedThread, type Thread } from './cache.ts';
import { oneLineForm } from './line.ts';
import { answersAndViews, askedLine, service, topicTags } from './rows.ts';
import { todayOrAgo } from './words.ts';

const notLoaded = {
  /** The accepted answer comes first. */
  answers: [] as AnswerRow[],
  comments: [] as CommentRow[],
  /** Comments that this person has written since the thread was loaded. The next load returns them in `comments`. */
  added: [] as CommentRow[],
  /** How many more comments the server has. */
  moreComments: 0,
  progress: 'loading' as 'loading' | 'loaded' | 'failed',
};
/** The state of the screen. */
type Open = typeof notLoaded & {
  /** A tap on "Marked as Duplicate of" puts the earlier question in its place. */
  question: QuestionRow;
  /** Called when the question was deleted, or when this person may no longer read it. */
  afterRemoval(question: QuestionRow): unknown;
};
/** Whether a question was opened in a list or from its duplicate. The server's method asks for that. */
type From = 'list' | 'duplicate';

async function fetchThread(open: Open, from: From): Promise<Thread | undefined> {
  const { question, afterRemoval } = open;
  const sayRemoved = ({ reason }: Record<string, unknown>) => {
    say(String(reason ?? message(commonCodes.notAllowed)));
    if (open.question === question) afterRemoval(question);
  };
  const reply = await ask(service.question({ question: question.key, from }), {
    codes: { [commonCodes.notAllowed]: sayRemoved },
  });
  const [found] = reply?.questions ?? [];
  if (!reply || !found) return undefined;
  const thread = { question: found, answers: reply.answers, comments: reply.comments };
  void cacheThread(thread);
  return thread;
}
/**
 * Loads the thread. `open.question` is the list's own row and is updated in place, so the list shows the change too.
 */
async function load(open: Open, from: From = 'list') {
  const { question } = open;
  const fetched = await fetchThread(open, from);
  // When the server can't be reached, a loaded thread stays on the screen; otherwise the cached one is shown.
  const thread = fetched ?? (open.progress === 'loaded' ? undefined : await readCachedThread(question));
  if (open.question !== question) return;
  if (!thread) {
    if (open.progress === 'loading') open.progress = 'failed';
    return;
  }
  // The number of views only grows, so the list's row is newer than the cached question when it has as many or more.
  const isListNewer = !fetched && question.views >= thread.question.views;
  if (!isListNewer) Object.assign(question, thread.question);
  const { answers, comments } = thread;
  const moreComments = question.comments - firstComments;
  Object.assign(open, { answers, comments, added: [], moreComments, progress: 'loaded' });
}
/** Shows the earlier question on the same screen, in place of its duplicate, so that "Back" leads to the list. */
function openPrimary(open: Open) {
  const { primaryId: id, primaryKey: key, primary: text } = open.question;
  const question = { id, key, text: text ?? '', primaryId: noQuestion, closed: false } as QuestionRow;
  Object.assign(open, notLoaded, { question });
  return load(open, 'duplicate');
}

/** A question, an answer or a comment. */
interface Likeable {
  key: string;
  likes: number;
  liked: boolean;
}
async function like(item: Likeable) {
  if (item.liked || !(await ask(service.like({ contribution: item.key })))) return;
  Object.assign(item, { liked: true, likes: item.likes + 1 });
  redraw();
}
const likeButton = (item: Likeable, what: string, unit = '') =>
  html`<button class="like" aria-label="Like ${what}, ${item.likes}${unit}" aria-pressed=${item.liked} @click=${() => like(item)}>
    ${icon('like')}<span>${item.likes}${unit}</span></button>`;

/** Saves a comment and returns whether that worked. */
async function addComment(open: Open, text: string, writtenIn: Written) {
  const { question } = open;
  const reply = await ask(service.comment({ question: question.key, text, asker: question.authorId }, writtenIn));
  // The server refuses comments on a question that was closed or marked as a duplicate meanwhile: the screen shows
  // that.
  if (!reply && connection.online) void load(open);
  if (!reply || open.question !== question) return !!reply;
  // A comment that is sent again after a lost reply may have been loaded with the others already.
  if (open.comments.some(({ id }) => id === reply.id)) return true;
  const author = isStudent ? `${name} (${classIn(question.subject)})` : name;
  const comment = {
    id: reply.id,
    key: reply.key,
    text,
    author,
    authorId: account.member,
    time: '',
    likes: 0,
    liked: false,
  };
  open.added = [...open.added, comment];
  return true;
}
async function removeComment(open: Open, { key, text }: CommentRow) {
  if (!(await askSure(`Delete: ${text}`, { danger: true }))) return;
  const isDeleted = await ask(service.deleteComment({ comment: key }), { done: texts.deleted });
  // When only the reply was lost, the comment is deleted all the same, so the thread is loaded in that case too.
  if (isDeleted || connection.online) await load(open);
}
async function loadMoreComments(open: Open) {
  const { question, comments } = open;
  const reply = await ask(service.moreComments({ question: question.key, last: comments.at(-1)?.key }), {
    cover: true,
  });
  if (!reply || open.question !== question) return;
  Object.assign(open, { comments: [...comments, ...reply.comments], added: [], moreComments: 0 });
}

const filesView = (list: string | null) => {
  const files = readStoredList(list);
  return files.length ? showAttachments(files, { inPlace: true }) : '';
};

const questionView = (question: QuestionRow, openPrimary: () => unknown) => html`
  <article class="card asked">
    <header><p>${askedLine(question)}</p></header>
    <h2>${richText(question.text)}</h2>
    ${filesView(question.files)}
    <footer>${topicTags(question)}</footer>
    ${
      question.closed && question.closedAt
        ? html`<p class="ended">${icon('lock')}Closed ${todayOrAgo(question.closedAt)} by ${question.closedBy}</p>`
        : ''
    }
    <div class="foot">${likeButton(question, 'question', ' votes')}<p class="counts">${answersAndViews(question)}</p></div>
    ${
      isDuplicate(question)
        ? html`<button class="primary" @click=${openPrimary}>
            <span><small>Marked as Duplicate of</small><b>${question.primary}</b></span>${icon('next')}</button>`
        : ''
    }
  </article>`;

const isOwn = ({ authorId }: { authorId: string }) => authorId === account.member;
const openAnswerForm = (open: Open) =>
  writeAnswer(
    open.question,
    () => load(open),
    () => open.answers.find(isOwn),
  );
const answerView = (open: Open, answer: AnswerRow, isAccepted: boolean) => html`
  <li class="card ${isAccepted ? 'accepted' : ''}">
    ${answer.verified ? html`<p class="tag good">${icon('check')}Verified</p>` : ''}
    <p class="words"><b>Answer - </b>${richText(answer.text)}</p>
    ${filesView(answer.files)}
    <div class="foot">${likeButton(answer, `answer of ${answer.author}`)}
      <p class="by"> - ${answer.author} <time>${todayOrAgo(answer.time)}</time></p>
      ${
        isAccepted && isOwn(answer) && !isStudent && !isDuplicate(open.question)
          ? html`<button class="quiet" @click=${() => openAnswerForm(open)}>Edit</button>`
          : ''
      }</div>
  </li>`;

const commentView = (open: Open, comment: CommentRow) => html`
  <li><p>${richText(comment.text)}<small> - ${comment.author} <time>${comment.time ? todayOrAgo(comment.time) : 'now'}</time></small></p>
    ${
      isOwn(comment)
        ? html`<button class="tool" aria-label="Delete comment: ${comment.text}" @click=${() => removeComment(open, comment)}>${icon('bin')}</button>`
        : ''
    }${likeButton(comment, `comment of ${comment.author}`)}</li>`;
const commentForm = (open: Open) =>
  oneLineForm({
    draft: `comment ${open.question.id}`,
    label: isStudent ? 'Add Comment' : 'Add comment',
    button: 'Send comment',
    rule: text(limits.comment.least, limits.comment.most),
    send: (text, writtenIn) => addComment(open, text, writtenIn),
  });

function threadView(open: Open) {
  const { question, answers, comments, added, moreComments } = open;
  const isOpen = !question.closed && !isDuplicate(question);
  return html`
    ${
      answers.length
        ? html`<ul class="replies" aria-label="Answers">${repeat(
            answers,
            answer => answer.id,
            (answer, index) => answerView(open, answer, index === 0),
          )}</ul>`
        : html`<p class="nobody">No answer yet</p>`
    }
    ${
      isOpen && !answers.some(isOwn)
        ? html`<button class="main soft" @click=${() => openAnswerForm(open)}>Post Answer</button>`
        : ''
    }
    ${
      comments.length + added.length || isOpen
        ? html`<section class="card comments"><h2>Comments</h2>
            <ul>${repeat(
              [...comments, ...added],
              comment => comment.id,
              comment => commentView(open, comment),
            )}</ul>
            ${moreComments > 0 ? html`<button class="quiet" @click=${() => loadMoreComments(open)}>Show <b>${moreComments}</b> more comment(s)</button>` : ''}
            ${isOpen ? commentForm(open) : ''}</section>`
        : ''
    }`;
}

export function openQuestion(question: QuestionRow, afterRemoval: (question: QuestionRow) => unknown) {
  const open = store<Open>({
    ...notLoaded,
    question,
    afterRemoval(question) {
      afterRemoval(question);
      void closeScreen(screen);
    },
  });
  const views = {
    loading: () => blankRows('Loading answers', 2),
    loaded: () => threadView(open),
    failed: () => html`<p class="nobody">The answers could not be loaded.</p>
      <button class="main soft" @click=${() => load(open)}>Try again</button>`,
  };
  const screen: Screen = {
    title: 'Question',
    look: 'thread-of',
    full: true,
    view: () => html`
      ${
        open.question.time
          ? questionView(open.question, () => openPrimary(open))
          : html`<article class="card asked"><h2>${open.question.text}</h2></article>`
      }
      ${views[open.progress]()}`,
  };
  go(screen);
  return load(open);
}
