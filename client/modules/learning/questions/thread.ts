/** One question with its answers and comments: the same screen for staff and students. */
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
import { keepThread, keptThread, type Thread } from './cache.ts';
import { lineToSend } from './line.ts';
import { askedLine, counted, service, tagsOf } from './rows.ts';
import { todayOrAgo } from './words.ts';

const notLoaded = {
  /** The accepted answer comes first. */
  answers: [] as AnswerRow[],
  comments: [] as CommentRow[],
  /** Comments that this person has written since: with the next reading they come from the server. */
  added: [] as CommentRow[],
  /** How many comments are still to be asked for. */
  rest: 0,
  progress: 'loading' as 'loading' | 'loaded' | 'failed',
};
/** The question on view, which can lead on to the one that it repeats. */
type Open = typeof notLoaded & {
  question: QuestionRow;
  /** Called when the question was deleted, or is not for this person any more. */
  afterRemoval(question: QuestionRow): unknown;
};
/** Where a question was opened: the server is told. */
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
  void keepThread(thread);
  return thread;
}
/** Brings the list's own row up to date as well, so that the list shows what happened here. */
async function load(open: Open, from: From = 'list') {
  const { question } = open;
  const fetched = await fetchThread(open, from);
  // Where the server can't be had, what is on view stays there.
  const thread = fetched ?? (open.progress === 'loaded' ? undefined : await keptThread(question));
  if (open.question !== question) return;
  if (!thread) {
    if (open.progress === 'loading') open.progress = 'failed';
    return;
  }
  // Each reading of a question counts as a view: with more of them, the list's row is newer than what the device keeps.
  const isListNewer = !fetched && question.views >= thread.question.views;
  if (!isListNewer) Object.assign(question, thread.question);
  const { answers, comments } = thread;
  const rest = question.comments - firstComments;
  Object.assign(open, { answers, comments, added: [], rest, progress: 'loaded' });
}
/** The first question takes the place of its duplicate, so that "Back" leads to the list. */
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

/** Answers whether it was sent. */
async function addComment(open: Open, text: string, writtenIn: Written) {
  const { question } = open;
  const reply = await ask(service.comment({ question: question.key, text, asker: question.authorId }, writtenIn));
  // The question may have been closed, or found to be a duplicate.
  if (!reply && connection.online) void load(open);
  if (!reply || open.question !== question) return !!reply;
  // A comment whose first reply was lost has been read with the others by now.
  if (open.comments.some(({ id }) => id === reply.id)) return true;
  const author = isStudent ? `${name} (${classIn(question.subject)})` : name;
  const own = {
    id: reply.id,
    key: reply.key,
    text,
    author,
    authorId: account.member,
    time: '',
    likes: 0,
    liked: false,
  };
  open.added = [...open.added, own];
  return true;
}
async function removeComment(open: Open, { key, text }: CommentRow) {
  if (!(await askSure(`Delete: ${text}`, true))) return;
  const isDeleted = await ask(service.deleteComment({ comment: key }), { done: texts.deleted });
  // Where only the reply was lost, the comment is gone all the same.
  if (isDeleted || connection.online) await load(open);
}
async function loadRest(open: Open) {
  const { question, comments } = open;
  const reply = await ask(service.moreComments({ question: question.key, last: comments.at(-1)?.key }), {
    cover: true,
  });
  if (!reply || open.question !== question) return;
  Object.assign(open, { comments: [...comments, ...reply.comments], added: [], rest: 0 });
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
    <footer>${tagsOf(question)}</footer>
    ${
      question.closed && question.closedAt
        ? html`<p class="ended">${icon('lock')}Closed ${todayOrAgo(question.closedAt)} by ${question.closedBy}</p>`
        : ''
    }
    <div class="foot">${likeButton(question, 'question', ' votes')}<p class="counts">${counted(question)}</p></div>
    ${
      isDuplicate(question)
        ? html`<button class="primary" @click=${openPrimary}>
            <span><small>Marked as Duplicate of</small><b>${question.primary}</b></span>${icon('next')}</button>`
        : ''
    }
  </article>`;

const isOwn = ({ authorId }: { authorId: string }) => authorId === account.member;
const write = (open: Open) =>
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
          ? html`<button class="quiet" @click=${() => write(open)}>Edit</button>`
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
  lineToSend({
    draft: `comment ${open.question.id}`,
    label: isStudent ? 'Add Comment' : 'Add comment',
    button: 'Send comment',
    rule: text(limits.comment.least, limits.comment.most),
    send: (text, writtenIn) => addComment(open, text, writtenIn),
  });

function threadView(open: Open) {
  const { question, answers, comments, added, rest } = open;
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
        ? html`<button class="main soft" @click=${() => write(open)}>Post Answer</button>`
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
            ${rest > 0 ? html`<button class="quiet" @click=${() => loadRest(open)}>Show <b>${rest}</b> more comment(s)</button>` : ''}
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
