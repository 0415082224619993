/** One question with its answers and comments: the same screen for staff and students. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readList } from '../../../../contract/attachments.ts';
import { commonCodes } from '../../../../contract/codes.ts';
import { text } from '../../../../contract/rules.ts';
import {
  type AnswerRow,
  type CommentRow,
  firstComments,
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

const empty = {
  /** The first of them is the accepted one. */
  answers: [] as AnswerRow[],
  comments: [] as CommentRow[],
  /** Comments that were written since: the server's own rows take their place when the rest is loaded. */
  added: [] as CommentRow[],
  rest: 0,
  at: 'loading' as 'loading' | 'here' | 'failed',
};
/** The question on view, which can lead on to the one that it repeats. */
type Open = typeof empty & {
  question: QuestionRow;
  /** It is gone. */
  removed(question: QuestionRow): unknown;
};

async function fetchThread(open: Open, mode: '1' | '2'): Promise<Thread | undefined> {
  const { question, removed } = open;
  const gone = ({ reason }: Record<string, unknown>) => {
    say(String(reason ?? message(commonCodes.notAllowed)));
    if (open.question === question) removed(question);
  };
  const reply = await ask(service.question({ question: question.key, mode }), {
    codes: { [commonCodes.notAllowed]: gone },
  });
  const [found] = reply?.questions ?? [];
  if (!reply || !found) return undefined;
  const thread = { question: found, answers: reply.answers, comments: reply.comments };
  void keepThread(thread);
  return thread;
}
/** The list's own row is brought up to date, so that the list shows what happened here. */
async function load(open: Open, mode: '1' | '2' = '1') {
  const { question } = open;
  // What is on view stays there when the server can't be had.
  const told = await fetchThread(open, mode);
  const thread = told ?? (open.at === 'here' ? undefined : await keptThread(question));
  if (open.question !== question) return;
  if (!thread) {
    if (open.at === 'loading') open.at = 'failed';
    return;
  }
  // The list may have been read after what the device keeps: each reading of a question counts as a view.
  if (told || !(question.views >= thread.question.views)) Object.assign(question, thread.question);
  const { answers, comments } = thread;
  Object.assign(open, { answers, comments, added: [], rest: question.comments - firstComments, at: 'here' });
}
/** Back still leads to the list. */
function openPrimary(open: Open) {
  const { primaryId: id, primaryKey: key, primary: text } = open.question;
  const question = { id, key, text: text ?? '', primaryId: '0', closed: false } as QuestionRow;
  Object.assign(open, empty, { question });
  return load(open, '2');
}

interface Liked {
  key: string;
  likes: number;
  liked: boolean;
}
async function like(item: Liked) {
  if (item.liked || !(await ask(service.like({ item: item.key })))) return;
  Object.assign(item, { liked: true, likes: item.likes + 1 });
  redraw();
}
const likeButton = (item: Liked, what: string, word = '') =>
  html`<button class="like" aria-label="Like ${what}, ${item.likes}${word}" aria-pressed=${item.liked} @click=${() => like(item)}>
    ${icon('like')}<span>${item.likes}${word}</span></button>`;

/** Answers whether it was sent. */
async function addComment(open: Open, text: string, line: Written) {
  const { question } = open;
  const reply = await ask(service.comment({ question: question.key, text, asker: question.authorId }, line));
  // It may have been closed, or found to be a duplicate.
  if (!reply && connection.online) void load(open);
  if (!reply || open.question !== question) return !!reply;
  // Sent once more after a lost reply: it was read with the others.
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
  // Only the reply may have been lost.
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

const files = (list: string | null) => {
  const found = readList(list);
  return found.length ? showAttachments(found, { auto: true }) : '';
};

const questionView = (question: QuestionRow, openPrimary: () => unknown) => html`
  <article class="card asked">
    <header><p>${askedLine(question)}</p></header>
    <h2>${richText(question.text)}</h2>
    ${files(question.files)}
    <footer>${tagsOf(question)}</footer>
    ${
      question.closed && question.closedAt
        ? html`<p class="ended">${icon('lock')}Closed ${todayOrAgo(question.closedAt)} by ${question.closedBy}</p>`
        : ''
    }
    <div class="foot">${likeButton(question, 'question', ' votes')}<p class="counts">${counted(question)}</p></div>
    ${
      question.primaryId === '0'
        ? ''
        : html`<button class="primary" @click=${openPrimary}>
            <span><small>Marked as Duplicate of</small><b>${question.primary}</b></span>${icon('next')}</button>`
    }
  </article>`;

const isOwn = ({ authorId }: { authorId: string }) => authorId === account.member;
const write = (open: Open) =>
  writeAnswer(
    open.question,
    () => load(open),
    () => open.answers.find(isOwn),
  );
const answerView = (open: Open, answer: AnswerRow, accepted: boolean) => html`
  <li class="card ${accepted ? 'accepted' : ''}">
    ${answer.verified ? html`<p class="tag good">${icon('check')}Verified</p>` : ''}
    <p class="words"><b>Answer - </b>${richText(answer.text)}</p>
    ${files(answer.files)}
    <div class="foot">${likeButton(answer, `answer of ${answer.author}`)}
      <p class="by"> - ${answer.author} <time>${todayOrAgo(answer.time)}</time></p>
      ${
        accepted && isOwn(answer) && !isStudent && open.question.primaryId === '0'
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
    rule: text(10, 200),
    send: (text, line) => addComment(open, text, line),
  });

function threadView(open: Open) {
  const { question, answers, comments, added, rest } = open;
  const isOpen = !question.closed && question.primaryId === '0';
  return html`
    ${
      answers.length
        ? html`<ul class="replies" aria-label="Answers">${repeat(
            answers,
            answer => answer.id,
            (answer, at) => answerView(open, answer, !at),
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

export function openQuestion(question: QuestionRow, gone: (question: QuestionRow) => unknown) {
  const open = store<Open>({
    ...empty,
    question,
    removed(question) {
      gone(question);
      void closeScreen(screen);
    },
  });
  const parts = {
    loading: () => blankRows('Loading answers', 2),
    here: () => threadView(open),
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
      ${parts[open.at]()}`,
  };
  go(screen);
  return load(open);
}
