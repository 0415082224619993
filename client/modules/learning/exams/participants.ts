/** Who sits an exam: classes, each in a subject, and of each class the students chosen by hand, section or formula. */
import { html } from 'lit-html';
import { readName } from '../../../../contract/attachments.ts';
import { connection } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure, go, leaveUnsaved, type Screen } from '../../../kit/screens.ts';
import { type Option, optionsOf, select } from '../../../kit/select.ts';
import { ticked } from '../../../kit/typed.ts';
import { formulas, isInSet, namesIn } from './reckoning.ts';
import { exams } from './staff.ts';

type Reply = Awaited<ReturnType<typeof exams.classes>>;
type Pair = Reply['parts'][number];
type Student = Awaited<ReturnType<typeof exams.students>>['students'][number];

const state = store({
  exam: '',
  classes: [] as Reply['classes'],
  pairs: [] as Reply['parts'],
  subjects: [] as readonly Option[] | undefined,
});
let changed: () => unknown = () => {};

const form = createForm([
  {
    name: 'class',
    label: 'Class',
    kind: 'select',
    options: () => optionsOf(state.classes, 'key'),
    changed: findSubjects,
    check: of => (of ? undefined : 'Please Select Class'),
  },
  {
    name: 'subject',
    label: 'Subject',
    kind: 'select',
    options: () => state.subjects,
    check: subject => (subject ? undefined : 'Please Select Subject'),
  },
]);
async function findSubjects(key: string) {
  form.fill({ subject: '' });
  state.subjects = key ? undefined : [];
  const reply = key ? await ask(exams.subjects({ class: key })) : undefined;
  if (form.values.class === key) state.subjects = optionsOf(reply?.subjects ?? [], 'key');
}

async function load(exam: string) {
  const reply = await ask(exams.classes({ exam }), { cover: true });
  if (!reply) return false;
  Object.assign(state, { exam, classes: reply.classes, pairs: reply.parts, subjects: [] });
  form.reset();
  return true;
}
export async function openParticipants(exam: string, done: () => unknown) {
  changed = done;
  if (await load(exam)) go(screen);
}

async function add() {
  if (!form.isValid()) return;
  const { class: of, subject } = form.values;
  const { exam } = state;
  const call = exams.addPart({ exam, class: of, subject }, form);
  // Also when it was refused: only the first reply may have been lost.
  if ((await ask(call)) || connection.online) await load(exam);
}
const nameOf = ({ className, subjectName }: Pair) => `${className}, ${subjectName}`;
async function remove(pair: Pair) {
  if (!(await askSure(`Delete: ${nameOf(pair)}`, true))) return;
  const { class: of, subject } = pair;
  const { exam } = state;
  const call = exams.deletePart({ exam, subject, class: of });
  if (await ask(call, { done: texts.updated })) await load(exam);
}
const pairRow = (pair: Pair) => {
  const { className, places } = pair;
  const name = nameOf(pair);
  return html`<li class="record"><div class="row"><span class="text">
      <b>${className} ${places ? `(${namesIn(places).join()})` : ''}</b><small>${pair.subjectName}</small>
      <small>${pair.students} Students</small></span></div>
    <button class="chip" aria-label="Advance, ${name}" @click=${() => advance(pair)}>Advance</button>
    <button class="tool" aria-label="Delete ${name}" @click=${() => remove(pair)}>${icon('bin')}</button></li>`;
};
const screen: Screen = {
  title: 'Add/Edit Participant',
  full: true,
  view: () => html`
    ${
      state.pairs.length
        ? html`<ul class="list" aria-label="Participants">${state.pairs.map(pairRow)}</ul>`
        : noRows('people', true, {
            text: 'Nobody sits this exam yet',
            hint: state.classes.length
              ? 'Add a class and its subject.'
              : 'No class studies your subjects yet: a subject says which classes study it.',
          })
    }
    <div class="form">${form.fields()}<button class="main soft" @click=${add}>Add</button></div>`,
  left: () => void changed(),
};

const none = 'N';
const chosen = store({
  pair: {} as Pair,
  sections: [] as readonly { id: string; name: string }[],
  students: [] as readonly Student[],
  /** Ids of sections and of students. */
  picked: new Set<string>(),
  ticked: new Set<string>(),
  /** Those who sit the exam as it is saved. */
  saved: new Set<string>(),
  formula: none,
});
const isChanged = () =>
  chosen.ticked.size !== chosen.saved.size || [...chosen.ticked].some(key => !chosen.saved.has(key));
const studentsIn = (section: string) => chosen.students.filter(student => student.section === section);

/** Of its class; where the caller may not add that class any more, those that sit the exam. */
function sectionsOf({ class: of, sections, places }: Pair) {
  const known = state.classes.find(({ id }) => id === of)?.sections.split(',');
  const names = places.split(',');
  const entries = known?.map(entry => entry.split('@@')) ?? sections.split(',').map((id, at) => [id, names[at]]);
  return entries.flatMap(([id, name = '']) => (id ? [{ id, name: readName(name) }] : []));
}
async function advance(pair: Pair) {
  const sections = sectionsOf(pair);
  const { subject, class: of, key: exam } = pair;
  const call = exams.students({ exam, sections: sections.map(({ id }) => id).join(), subject, class: of });
  const students = (await ask(call, { cover: true }))?.students;
  if (!students) return;
  const saved = new Set(students.filter(one => one.chosen === 'Y').map(({ key }) => key));
  const picked = new Set(pair.sections.split(','));
  Object.assign(chosen, { pair, sections, students, formula: none, picked, saved, ticked: saved });
  go(applicable);
}
/** The ticks that follow from the sections and the formula; those made by hand go. */
function tickAll() {
  const { picked, formula } = chosen;
  const found = chosen.sections
    .filter(({ id }) => picked.has(id))
    .flatMap(({ id }) => studentsIn(id).filter((_, place) => formula === none || isInSet(formula, place)));
  chosen.ticked = new Set(found.map(({ key }) => key));
}
const flipped = (all: ReadonlySet<string>, key: string) =>
  new Set(all.has(key) ? [...all].filter(one => one !== key) : [...all, key]);
function flipSection(id: string) {
  chosen.picked = flipped(chosen.picked, id);
  tickAll();
}
function tickSection(section: string, on: boolean) {
  const keys = studentsIn(section).map(({ key }) => key);
  chosen.ticked = new Set([...[...chosen.ticked].filter(key => !keys.includes(key)), ...(on ? keys : [])]);
}

async function save() {
  const { pair, ticked, sections } = chosen;
  const students = sections.flatMap(({ id }) => studentsIn(id).filter(({ key }) => ticked.has(key)));
  if (!students.length) return say(texts.chooseOne);
  if (!(await askSure(`Save: ${students.length} students`))) return;
  const { subject, class: of, key: exam } = pair;
  const call = exams.changePart({
    ...{ exam, subject, class: of },
    sections: [...new Set(students.map(({ section }) => section))],
    students: students.map(({ key }) => key),
  });
  if (!(await ask(call, { done: texts.updated }))) return;
  chosen.saved = ticked;
  await load(exam);
}

const box = (label: string, on: boolean, change: (on: boolean) => unknown) =>
  html`<input type="checkbox" aria-label=${label} .checked=${on}
    @change=${(event: Event) => change(ticked(event))}>`;
const studentRow = ({ key, name, admission }: Student, at: number) => html`<li><label class="row">
  <span class="count">${at + 1}</span><span class="text"><b>${name}</b>${admission ? html`<small>${admission}</small>` : ''}</span>
  ${box(name, chosen.ticked.has(key), () => (chosen.ticked = flipped(chosen.ticked, key)))}</label></li>`;
const sectionList = ({ id, name }: { id: string; name: string }) => {
  const students = studentsIn(id);
  if (!students.length) return '';
  const all = students.every(({ key }) => chosen.ticked.has(key));
  return html`<label class="section">Section ${name}${box(`All of section ${name}`, all, on => tickSection(id, on))}</label>
    <ul class="list" aria-label="Section ${name}">${students.map(studentRow)}</ul>`;
};
const applicable: Screen = {
  title: 'Applicable for',
  look: 'applicable',
  full: true,
  actions: () => [{ label: 'Save', run: save }],
  leave: () => leaveUnsaved(isChanged),
  view: () => html`
    <div class="form">
      <div class="field"><span class="label">Applicable Class Section</span><div class="choices">${chosen.sections.map(
        ({ id, name }) => html`<button class="chip" aria-pressed=${chosen.picked.has(id)}
          @click=${() => flipSection(id)}>${name}</button>`,
      )}</div></div>
      <label class="field"><span class="label">Select by formula</span>${select({
        options: [{ value: none, label: 'No' }, ...formulas.map(value => ({ value, label: `Set ${value}` }))],
        chosen: chosen.formula,
        choose(formula) {
          chosen.formula = formula;
          tickAll();
        },
      })}</label>
      <b role="status">Applicable Students (${chosen.ticked.size} Students)</b></div>
    ${chosen.sections.map(sectionList)}`,
};
