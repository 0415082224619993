/** The screen of one question with its answers and comments, for staff and students. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readStoredList } from '../../../../contract/attachments.ts';
import { commonCodes } from '../../../../contract/codes.ts';
import { text } from '../../../../contract/rules.ts';
import {
  type AnswerRow,
  type CommentRow,
  firstCommentCount,
  isDuplicate,
  limits,
  noQuestion,
  type QuestionRow,
} from '../../../../contract/services/questions.ts';
import { connection } from '../../../frame/server.ts';
import { account, isStudent, ownName } from '../../../frame/session.ts';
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
  /** The first one is the accepted answer: the oldest by a member of staff, or else the oldest of all. */
  answers: [] as AnswerRow[],
  comments: [] as CommentRow[],
  /** Comments that this person has written since the thread was loaded. The next load returns them in `comments`. */
  added: [] as CommentRow[],
  /** How many more comments the server has. */
  moreComments: 0,
  progress: 'loading' as 'loading' | 'loaded' | 'failed',
};
type ThreadState = typeof notLoaded & {
  /** The question on the screen. After a tap on "Marked as Duplicate of" this is the earlier question. */
  question: QuestionRow;
  /** Called when the question was deleted, or when this person may no longer read it. */
  afterRemoval(question: QuestionRow): unknown;
};
/** Where a question was opened: in a list, or on the screen of its duplicate. The call that loads it says which. */
type OpenedFrom = 'list' | 'duplicate';

async function fetchThread(state: ThreadState, openedFrom: OpenedFrom): Promise<Thread | undefined> {
  const { question, afterRemoval } = state;
  const sayRemoved = ({ reason }: Record<string, unknown>) => {
    say(String(reason ?? message(commonCodes.notAllowed)));
    if (state.question === question) afterRemoval(question);
  };
  const reply = await ask(service.question({ question: question.key, openedFrom }), {
    onErrorCode: { [commonCodes.notAllowed]: sayRemoved },
  });
  const [loadedQuestion] = reply?.questions ?? [];
  if (!reply || !loadedQuestion) return undefined;
  const thread = { question: loadedQuestion, answers: reply.answers, comments: reply.comments };
  void cacheThread(thread);
  return thread;
}
/**
 * Loads the thread. `state.question` is the list's own row and is updated in place, so the list shows the change too.
 */
async function load(state: ThreadState, openedFrom: OpenedFrom = 'list') {
  const { question } = state;
  const fetched = await fetchThread(state, openedFrom);
  let thread = fetched;
  // Without a reply, a loaded thread stays on the screen. If none has loaded yet, the cached thread is shown.
  if (!thread && state.progress !== 'loaded') thread = await readCachedThread(question);
  if (state.question !== question) return;
  if (!thread) {
    if (state.progress === 'loading') state.progress = 'failed';
    return;
  }
  // The number of views only grows, so the list's row is newer than the cached question when it has as many or more.
  const isListNewer = !fetched && question.views >= thread.question.views;
  if (!isListNewer) Object.assign(question, thread.question);
  const { answers, comments } = thread;
  // `question.comments` is the number of all comments. The thread comes with the first ones.
  const moreComments = question.comments - firstCommentCount;
  Object.assign(state, { answers, comments, added: [], moreComments, progress: 'loaded' });
}
/** Shows the earlier question on the same screen, in place of its duplicate, so that "Back" leads to the list. */
function openEarlierQuestion(state: ThreadState) {
  const { originalId: id, originalKey: key, originalText: text } = state.question;
  const question = { id, key, text: text ?? '', originalId: noQuestion, closed: false } as QuestionRow;
  Object.assign(state, notLoaded, { question });
  return load(state, 'duplicate');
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
async function addComment(state: ThreadState, text: string, writtenIn: Written) {
  const { question } = state;
  const reply = await ask(service.comment({ question: question.key, text, authorId: question.authorId }, writtenIn));
  if (!reply) {
    // The question may have been closed or marked as a duplicate meanwhile, so the thread is loaded again.
    if (connection.online) void load(state);
    return false;
  }
  // The person has gone on to another question, where this comment doesn't belong.
  if (state.question !== question) return true;
  // A comment that is sent again after a lost reply may have been loaded with the others already.
  if (state.comments.some(({ id }) => id === reply.id)) return true;
  const author = isStudent ? `${ownName} (${classIn(question.subject)})` : ownName;
  const comment = {
    id: reply.id,
    key: reply.key,
    text,
    author,
    authorId: account.member,
    // Until the thread is loaded again, the comment says "now".
    time: '',
    likes: 0,
    liked: false,
  };
  state.added = [...state.added, comment];
  return true;
}
async function removeComment(state: ThreadState, { key, text }: CommentRow) {
  if (!(await askSure(`Delete: ${text}`, { danger: true }))) return;
  const isDeleted = await ask(service.deleteComment({ comment: key }), { successText: texts.deleted });
  // When only the reply was lost, the comment is deleted all the same, so the thread is loaded after a failure too.
  if (isDeleted || connection.online) await load(state);
}
async function loadMoreComments(state: ThreadState) {
  const { question, comments } = state;
  const reply = await ask(service.moreComments({ question: question.key, last: comments.at(-1)?.key }), {
    coversPage: true,
  });
  if (!reply || state.question !== question) return;
  Object.assign(state, { comments: [...comments, ...reply.comments], added: [], moreComments: 0 });
}

const filesView = (list: string | null) => {
  const files = readStoredList(list);
  return files.length ? showAttachments(files, { inPlace: true }) : '';
};

const questionView = (question: QuestionRow, openEarlier: () => unknown) => html`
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
        ? html`<button class="primary" @click=${openEarlier}>
            <span><small>Marked as Duplicate of</small><b>${question.originalText}</b></span>${icon('next')}</button>`
        : ''
    }
  </article>`;

const isOwn = ({ authorId }: { authorId: string }) => authorId === account.member;
function openAnswerForm(state: ThreadState) {
  const reload = () => load(state);
  const findOwnAnswer = () => state.answers.find(isOwn);
  writeAnswer(state.question, reload, findOwnAnswer);
}
const answerView = (state: ThreadState, answer: AnswerRow, isAccepted: boolean) => {
  // Only staff have a button to edit their answer, and only while it is the accepted one.
  const canEdit = !isStudent && isOwn(answer) && isAccepted && !isDuplicate(state.question);
  return html`<li class="card ${isAccepted ? 'accepted' : ''}">
    ${answer.verified ? html`<p class="tag good">${icon('check')}Verified</p>` : ''}
    <p class="words"><b>Answer - </b>${richText(answer.text)}</p>
    ${filesView(answer.files)}
    <div class="foot">${likeButton(answer, `answer of ${answer.author}`)}
      <p class="by"> - ${answer.author} <time>${todayOrAgo(answer.time)}</time></p>
      ${canEdit ? html`<button class="quiet" @click=${() => openAnswerForm(state)}>Edit</button>` : ''}</div>
  </li>`;
};

const commentView = (state: ThreadState, comment: CommentRow) => {
  const time = comment.time ? todayOrAgo(comment.time) : 'now';
  return html`<li><p>${richText(comment.text)}<small> - ${comment.author} <time>${time}</time></small></p>
    ${
      isOwn(comment)
        ? html`<button class="tool" aria-label="Delete comment: ${comment.text}" @click=${() => removeComment(state, comment)}>${icon('bin')}</button>`
        : ''
    }${likeButton(comment, `comment of ${comment.author}`)}</li>`;
};
const commentForm = (state: ThreadState) =>
  oneLineForm({
    draft: `comment ${state.question.id}`,
    // The capital letter differs on purpose.
    label: isStudent ? 'Add Comment' : 'Add comment',
    button: 'Send comment',
    rule: text(limits.comment.minLength, limits.comment.maxLength),
    send: (text, writtenIn) => addComment(state, text, writtenIn),
  });

function threadView(state: ThreadState) {
  const { question, answers, comments, added, moreComments } = state;
  const [acceptedAnswer] = answers;
  const isOpen = !question.closed && !isDuplicate(question);
  const hasComments = comments.length + added.length > 0;
  return html`
    ${
      answers.length
        ? html`<ul class="replies" aria-label="Answers">${repeat(
            answers,
            answer => answer.id,
            answer => answerView(state, answer, answer === acceptedAnswer),
          )}</ul>`
        : html`<p class="nobody">No answer yet</p>`
    }
    ${
      isOpen && !answers.some(isOwn)
        ? html`<button class="main soft" @click=${() => openAnswerForm(state)}>Post Answer</button>`
        : ''
    }
    ${
      hasComments || isOpen
        ? html`<section class="card comments"><h2>Comments</h2>
            <ul aria-live="polite">${repeat(
              [...comments, ...added],
              comment => comment.id,
              comment => commentView(state, comment),
            )}</ul>
            ${moreComments > 0 ? html`<button class="quiet" @click=${() => loadMoreComments(state)}>Show <b>${moreComments}</b> more comment(s)</button>` : ''}
            ${isOpen ? commentForm(state) : ''}</section>`
        : ''
    }`;
}

export function openQuestion(question: QuestionRow, removeFromList: (question: QuestionRow) => unknown) {
  const state = store<ThreadState>({
    ...notLoaded,
    question,
    afterRemoval(question) {
      removeFromList(question);
      void closeScreen(screen);
    },
  });
  const drawReplies = {
    loading: () => blankRows('Loading answers', 2),
    loaded: () => threadView(state),
    failed: () => html`<p class="nobody">The answers could not be loaded.</p>
      <button class="main soft" @click=${() => load(state)}>Try again</button>`,
  };
  const screen: Screen = {
    title: 'Question',
    cssClass: 'thread-of',
    hidesMenu: true,
    // A duplicate has only the text of the earlier question, which is shown until the whole question has loaded.
    view: () => html`
      ${
        state.question.time
          ? questionView(state.question, () => openEarlierQuestion(state))
          : html`<article class="card asked"><h2>${state.question.text}</h2></article>`
      }
      ${drawReplies[state.progress]()}`,
  };
  go(screen);
  return load(state);
}
