/** One subject: its chapters, and whatever else hangs on a subject. */
import { html } from 'lit-html';
import type { Chapter } from '../../../../contract/services/courses.ts';
import { isStudent } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { keepLists, readLists } from '../cache.ts';
import { colourOf, countsOf } from '../colours.ts';
import { createReading } from '../reading.ts';
import { server } from '../server.ts';
import { createTabs } from '../tabs.ts';
import { openLesson } from './lesson.ts';
import type { Subject } from './subjects.ts';

/** What the tabs of a subject get. */
export interface OpenSubject {
  subject: Subject;
  /** Older tests of its chapters, as the server sends them. */
  tests: readonly object[];
}
interface Content {
  chapters: readonly Chapter[];
  tests: readonly object[];
}

export const state = store({ subject: undefined as Subject | undefined, search: '' });
export const content = createReading<Content>('chapters');

async function kept(subject: Subject): Promise<Content | undefined> {
  const found = await readLists(subject.id, ['CHAP']);
  return (
    found?.CHAP && {
      chapters: found.CHAP.map(({ id, key, parts: [name = '', pub = 'Y', ncnt, vcnt] }) => ({
        chapId: Number(id),
        xc: key,
        name,
        pub,
        ncnt: Number(ncnt),
        vcnt: Number(vcnt),
      })),
      tests: [],
    }
  );
}
const tabs = createTabs('subject');

const chapters: Screen = {
  title: () => (isStudent ? state.subject!.name : 'Chapter'),
  look: 'chapters',
  full: !isStudent,
  view: () =>
    html`<div class="coloured" style=${colourOf(state.subject!.colour)}>${tabs.view({
      subject: state.subject!,
      tests: content.value?.tests ?? [],
    })}</div>`,
  left: () => isStudent && tell('switchCover', 'ova'),
};
export async function openSubject(subject: Subject) {
  Object.assign(state, { subject, search: '' });
  void content.open({
    async fetch() {
      const args = { subject: subject.key };
      const reply = await (isStudent ? server.getChapS({ ...args, section: '', class: '' }) : server.getChap(args));
      return { chapters: reply.chapList, tests: reply.asgnList };
    },
    keep: ({ chapters: list }) =>
      keepLists(subject.id, {
        CHAP: list.map(({ chapId, xc, name, pub, ncnt, vcnt }) => ({
          id: String(chapId),
          key: xc,
          parts: [name, pub, ncnt, vcnt],
        })),
      }),
    kept: () => kept(subject),
  });
  await tabs.start();
  go(chapters);
  // The status bar takes the subject's colour.
  if (isStudent) tell('switchCover', subject.colour);
}

const row = (chapter: Chapter, at: number) => {
  const { name, ncnt: File, vcnt: Video, pub } = chapter;
  return html`<li class="option-row"><button class="row" @click=${() => openLesson(chapter, state.subject!)}>
    <span class="number tone">${at + 1}</span>
    <span class="text"><b>${name}</b><small>${countsOf({ File, Video }).join(' · ')}</small></span>
    ${pub === 'N' ? html`<span class="tag warn">Not published</span>` : ''}</button></li>`;
};
export const chaptersView = () =>
  content.view(({ chapters: list }) =>
    list.length
      ? html`<ul class="list" aria-label="Chapters">${list.map(row)}</ul>`
      : html`<div class="nothing">${icon('book')}<b>No chapters yet</b></div>`,
  );
