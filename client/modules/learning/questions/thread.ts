/** One question with its answers and comments: the same screen for staff and students. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readList } from '../../../../contract/attachments.ts';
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
import { writeAnswer } from './answer.ts';
import { keep, kept, type Thread } from './kept.ts';
import { lineToSend } from './line.ts';
import { askedLine, counted, service, tagsOf } from './rows.ts';
import { age } from './words.ts';

const empty = {
  /** The first of them is the accepted one. */
  answers: [] as AnswerRow[],
  comments: [] as CommentRow[],
  /** Comments that were written since: the server's own rows take their place when the rest is loaded. */
  added: [] as CommentRow[],
  rest: 0,
  at: 'loading' as 'loading' | 'here' | 'failed',
};
const state = store({ ...empty, question: {} as QuestionRow });
/** The list hears that the question is gone. */
let removed = (_question: QuestionRow) => {};

async function fetchThread(question: QuestionRow, mode: '1' | '2'): Promise<Thread | undefined> {
  const gone = ({ reason }: Record<string, unknown>) => {
    say(String(reason ?? message(1001)));
    if (state.question !== question) return;
    removed(question);
    void closeScreen(screen);
  };
  const reply = await ask(service.question({ question: question.key, mode }), { codes: { 1001: gone } });
  const [found] = reply?.questions ?? [];
  if (!reply || !found) return undefined;
  const thread = { question: found, answers: reply.answers, comments: reply.comments };
  void keep(thread);
  return thread;
}
/** The list's own row is brought up to date, so that the list shows what happened here. */
export async function loadThread(mode: '1' | '2' = '1') {
  const { question } = state;
  // What is on view stays there when the server can't be had.
  const told = await fetchThread(question, mode);
  const thread = told ?? (state.at === 'here' ? undefined : await kept(question));
  if (state.question !== question) return;
  if (!thread) {
    if (state.at === 'loading') state.at = 'failed';
    return;
  }
  // The list may have been read after what the device keeps: each reading of a question counts as a view.
  if (told || !(question.views >= thread.question.views)) Object.assign(question, thread.question);
  const { answers, comments } = thread;
  Object.assign(state, { answers, comments, added: [], rest: question.comments - firstComments, at: 'here' });
}
export function openQuestion(question: QuestionRow, gone: typeof removed) {
  removed = gone;
  Object.assign(state, empty, { question });
  go(screen);
  return loadThread();
}
/** Back still leads to the list. */
function openPrimary({ primaryId: id, primaryKey: key, primary: text }: QuestionRow) {
  const question = { id, key, text: text ?? '', primaryId: '0', closed: false } as QuestionRow;
  Object.assign(state, empty, { question });
  return loadThread('2');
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
async function addComment(text: string, line: Written) {
  const { question } = state;
  const reply = await ask(service.comment({ question: question.key, text, asker: question.authorId }, line));
  // It may have been closed, or found to be a duplicate.
  if (!reply && connection.online) void loadThread();
  if (!reply || state.question !== question) return !!reply;
  const author = isStudent ? `${name} (${[account.className, account.sectionName].filter(Boolean).join('-')})` : name;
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
  state.added = [...state.added, own];
  return true;
}
async function removeComment({ key, text }: CommentRow) {
  if (!(await askSure(`Delete: ${text}`, true))) return;
  if (await ask(service.deleteComment({ comment: key }), { done: texts.deleted })) await loadThread();
}
async function loadRest() {
  const { question, comments } = state;
  const reply = await ask(service.moreComments({ question: question.key, last: comments.at(-1)?.key }), {
    cover: true,
  });
  if (!reply || state.question !== question) return;
  Object.assign(state, { comments: [...comments, ...reply.comments], added: [], rest: 0 });
}

const files = (list: string | null) => {
  const found = readList(list);
  return found.length ? showAttachments(found, { auto: true }) : '';
};

const questionView = (question: QuestionRow) => html`
  <article class="card asked">
    <header><p>${askedLine(question)}</p></header>
    <h2>${richText(question.text)}</h2>
    ${files(question.files)}
    <footer>${tagsOf(question)}</footer>
    ${
      question.closed && question.closedAt
        ? html`<p class="ended">${icon('lock')}Closed ${age(question.closedAt)} by ${question.closedBy}</p>`
        : ''
    }
    <div class="foot">${likeButton(question, 'question', ' votes')}<p class="counts">${counted(question)}</p></div>
    ${
      question.primaryId === '0'
        ? ''
        : html`<button class="primary" @click=${() => openPrimary(question)}>
            <span><small>Marked as Duplicate of</small><b>${question.primary}</b></span>${icon('next')}</button>`
    }
  </article>`;

const isOwn = ({ authorId }: { authorId: string }) => authorId === account.member;
const answerView = (answer: AnswerRow, accepted: boolean) => html`
  <li class="card ${accepted ? 'accepted' : ''}">
    ${answer.verified ? html`<p class="tag good">${icon('check')}Verified</p>` : ''}
    <p class="words"><b>Answer - </b>${richText(answer.text)}</p>
    ${files(answer.files)}
    <div class="foot">${likeButton(answer, `answer of ${answer.author}`)}
      <p class="by"> - ${answer.author} <time>${age(answer.time)}</time></p>
      ${
        accepted && isOwn(answer) && !isStudent && state.question.primaryId === '0'
          ? html`<button class="quiet" @click=${() => writeAnswer(state.question, loadThread, answer)}>Edit</button>`
          : ''
      }</div>
  </li>`;

const commentView = (comment: CommentRow) => html`
  <li><p>${richText(comment.text)}<small> - ${comment.author} <time>${comment.time ? age(comment.time) : 'now'}</time></small></p>
    ${
      isOwn(comment)
        ? html`<button class="tool" aria-label="Delete comment: ${comment.text}" @click=${() => removeComment(comment)}>${icon('bin')}</button>`
        : ''
    }${likeButton(comment, `comment of ${comment.author}`)}</li>`;
const commentForm = ({ id }: QuestionRow) =>
  lineToSend({
    draft: `comment ${id}`,
    label: isStudent ? 'Add Comment' : 'Add comment',
    button: 'Send comment',
    rule: text(10, 200),
    send: addComment,
  });

function threadView() {
  const { question, answers, comments, added, rest } = state;
  const isOpen = !question.closed && question.primaryId === '0';
  return html`
    ${
      answers.length
        ? html`<ul class="replies" aria-label="Answers">${repeat(
            answers,
            answer => answer.id,
            (answer, at) => answerView(answer, !at),
          )}</ul>`
        : html`<p class="nobody">No answer yet</p>`
    }
    ${
      isOpen && !answers.some(isOwn)
        ? html`<button class="main soft" @click=${() => writeAnswer(question, loadThread)}>Post Answer</button>`
        : ''
    }
    ${
      comments.length + added.length || isOpen
        ? html`<section class="card comments"><h2>Comments</h2>
            <ul>${repeat([...comments, ...added], comment => comment.id, commentView)}</ul>
            ${rest > 0 ? html`<button class="quiet" @click=${loadRest}>Show <b>${rest}</b> more comment(s)</button>` : ''}
            ${isOpen ? commentForm(question) : ''}</section>`
        : ''
    }`;
}

const screen: Screen = {
  title: 'Question',
  look: 'thread-of',
  full: true,
  view: () => html`
    ${state.question.time ? questionView(state.question) : html`<article class="card asked"><h2>${state.question.text}</h2></article>`}
    ${
      state.at === 'loading'
        ? blankRows('Loading answers', 2)
        : state.at === 'here'
          ? threadView()
          : html`<p class="nobody">The answers could not be loaded.</p>
              <button class="main soft" @click=${() => loadThread()}>Try again</button>`
    }`,
};
