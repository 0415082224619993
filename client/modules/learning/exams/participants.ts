/** The screen on which the author adds the classes that sit an exam, each in a subject. */
import { html } from 'lit-html';
import { connection } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { type Option, optionsOf } from '../../../kit/select.ts';
import { chooseStudents } from './applicable.ts';
import { namesIn } from './reckoning.ts';
import { exams } from './staff.ts';

type Reply = Awaited<ReturnType<typeof exams.classes>>;
/** A class that sits the exam, and the subject in which it does. */
export type Part = Reply['parts'][number];
export type Class = Reply['classes'][number];

interface Participants {
  classes: readonly Class[];
  parts: readonly Part[];
  /** The subjects of the chosen class; undefined until they have loaded. */
  subjects: readonly Option[] | undefined;
}

function createPartForm(state: Participants) {
  const form = createForm([
    {
      name: 'class',
      label: 'Class',
      kind: 'select',
      options: () => optionsOf(state.classes, 'key'),
      onChange: loadSubjects,
      check: schoolClass => (schoolClass ? undefined : 'Please Select Class'),
    },
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: () => state.subjects,
      check: subject => (subject ? undefined : 'Please Select Subject'),
    },
  ]);
  async function loadSubjects(classKey: string) {
    form.fill({ subject: '' });
    state.subjects = classKey ? undefined : [];
    if (!classKey) return;
    const reply = await ask(exams.subjects({ schoolClass: classKey }));
    // The author may have chosen another class in the meantime.
    if (form.values.class === classKey) state.subjects = optionsOf(reply?.subjects ?? [], 'key');
  }
  return form;
}
const nameOf = ({ className, subjectName }: Part) => `${className}, ${subjectName}`;

/**
 * `exam` is the exam's key. `writesQuestions` is true if the author left the screen with the button "Questions", to
 * write them next.
 */
export async function openParticipants(exam: string, afterLeaving: (writesQuestions: boolean) => unknown) {
  const state = store<Participants>({ classes: [], parts: [], subjects: [] });
  const form = createPartForm(state);
  async function load() {
    const reply = await ask(exams.classes({ exam }), { coversPage: true });
    if (reply) Object.assign(state, { classes: reply.classes, parts: reply.parts });
    return !!reply;
  }
  async function add() {
    if (!form.isValid()) return;
    const call = exams.addPart({ exam, schoolClass: form.values.class, subject: form.values.subject }, form);
    const isAdded = await ask(call);
    // Without a connection the form stays filled. After a refusal it is emptied, because the class may have been added
    // already by an earlier call whose reply was lost.
    if (!isAdded && !connection.online) return;
    state.subjects = [];
    form.reset();
  }
  async function remove(part: Part) {
    if (!(await askSure(`Delete: ${nameOf(part)}`, { danger: true }))) return;
    await ask(exams.deletePart({ exam, subject: part.subject, schoolClass: part.class }), {
      successText: texts.updated,
    });
  }
  const openStudents = (part: Part) => {
    const schoolClass = state.classes.find(({ id }) => id === part.class);
    return chooseStudents(part, schoolClass);
  };
  const partRow = (part: Part) => {
    const name = nameOf(part);
    const sections = namesIn(part.sectionNames).filter(Boolean).join();
    return html`<li class="record"><div class="row"><span class="text">
        <b>${part.className} ${sections && `(${sections})`}</b><small>${part.subjectName}</small>
        <small>${part.students} Students</small></span></div>
      <button class="chip" aria-label="Advance, ${name}" @click=${() => openStudents(part)}>Advance</button>
      <button class="tool" aria-label="Delete ${name}" @click=${() => remove(part)}>${icon('bin')}</button></li>`;
  };
  const list = () =>
    state.parts.length
      ? html`<ul class="list" aria-label="Participants">${state.parts.map(partRow)}</ul>`
      : noRows('people', {
          text: 'Nobody sits this exam yet',
          hint: state.classes.length
            ? 'Add a class and its subject.'
            : 'No class studies your subjects yet: a subject says which classes study it.',
        });
  if (!(await load())) return;
  let writesQuestions = false;
  const screen: Screen = {
    title: 'Add/Edit Participant',
    hidesMenu: true,
    actions: () => (state.parts.length ? [{ label: 'Questions', run: goToQuestions }] : []),
    refresh: load,
    view: () => html`${list()}
      <div class="form">${form.fields()}<button class="main soft" @click=${add}>Add</button></div>`,
    afterLeaving: () => {
      void afterLeaving(writesQuestions);
    },
  };
  function goToQuestions() {
    writesQuestions = true;
    return closeScreen(screen);
  }
  go(screen);
}
