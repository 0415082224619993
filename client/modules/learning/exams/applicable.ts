/** Which students of a class sit an exam: chosen by hand, by section or by formula. */
import { html } from 'lit-html';
import { readName } from '../../../../contract/attachments.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { askSure, go, leaveUnsaved } from '../../../kit/screens.ts';
import { select } from '../../../kit/select.ts';
import { ticked } from '../../../kit/typed.ts';
import type { Class, Pair } from './participants.ts';
import { formulas, isInSet } from './reckoning.ts';
import { exams } from './staff.ts';

type Student = Awaited<ReturnType<typeof exams.students>>['students'][number];
interface Section {
  id: string;
  name: string;
}
interface Choice {
  sections: readonly Section[];
  students: readonly Student[];
  /** Ids of sections, and keys of students. */
  picked: ReadonlySet<string>;
  ticked: ReadonlySet<string>;
  /** Those who sit the exam as it is saved. */
  saved: ReadonlySet<string>;
  formula: string;
}
const none = 'N';

/** Of its class; where the caller may not add that class any more, those that sit the exam. */
function sectionsOf({ sections, places, className }: Pair, known: Class | undefined): Section[] {
  const names = places.split(',');
  const entries = known
    ? known.sections.split(',').map(entry => entry.split('@@'))
    : sections.split(',').map((id, at) => [id, names[at]]);
  return entries.flatMap(([id, name = '']) => (id ? [{ id, name: readName(name) || className }] : []));
}
const isChanged = ({ ticked, saved }: Choice) => ticked.size !== saved.size || [...ticked].some(key => !saved.has(key));
const studentsIn = ({ students }: Choice, { id }: Section) => students.filter(({ section }) => section === id);

/** The ticks that follow from the sections and the formula; those made by hand go. */
function tickAll(choice: Choice) {
  const { picked, formula, sections } = choice;
  const isMeant = (_: Student, place: number) => formula === none || isInSet(formula, place);
  const found = sections.filter(({ id }) => picked.has(id)).flatMap(one => studentsIn(choice, one).filter(isMeant));
  choice.ticked = new Set(found.map(({ key }) => key));
}
const flipped = (all: ReadonlySet<string>, key: string) =>
  new Set(all.has(key) ? [...all].filter(one => one !== key) : [...all, key]);
function tickSection(choice: Choice, students: readonly Student[], on: boolean) {
  const keys = students.map(({ key }) => key);
  choice.ticked = new Set([...[...choice.ticked].filter(key => !keys.includes(key)), ...(on ? keys : [])]);
}

const box = (label: string, on: boolean, change: (on: boolean) => unknown) =>
  html`<input type="checkbox" aria-label=${label} .checked=${on}
    @change=${(event: Event) => change(ticked(event))}>`;
function sectionList(choice: Choice, section: Section) {
  const students = studentsIn(choice, section);
  if (!students.length) return '';
  const { name } = section;
  const all = students.every(({ key }) => choice.ticked.has(key));
  const row = ({ key, name, admission }: Student, at: number) => html`<li><label class="row">
    <span class="count">${at + 1}</span><span class="text"><b>${name}</b>${admission ? html`<small>${admission}</small>` : ''}</span>
    ${box(name, choice.ticked.has(key), () => {
      choice.ticked = flipped(choice.ticked, key);
    })}</label></li>`;
  return html`<label class="section">Section ${name}${box(`All of section ${name}`, all, on => tickSection(choice, students, on))}</label>
    <ul class="list" aria-label="Section ${name}">${students.map(row)}</ul>`;
}
function choiceView(choice: Choice) {
  const { sections, picked, formula, ticked } = choice;
  const flip = (id: string) => {
    choice.picked = flipped(picked, id);
    tickAll(choice);
  };
  return html`
    <div class="form">
      <div class="field"><span class="label">Applicable Class Section</span><div class="choices">${sections.map(
        ({ id, name }) =>
          html`<button class="chip" aria-pressed=${picked.has(id)} @click=${() => flip(id)}>${name}</button>`,
      )}</div></div>
      <label class="field"><span class="label">Select by formula</span>${select({
        options: [{ value: none, label: 'No' }, ...formulas.map(value => ({ value, label: `Set ${value}` }))],
        chosen: formula,
        choose(formula) {
          choice.formula = formula;
          tickAll(choice);
        },
      })}</label>
      <b role="status">Applicable Students (${ticked.size} Students)</b></div>
    ${sections.map(section => sectionList(choice, section))}`;
}

/** `known`: the class, where the caller may add it. */
export async function chooseStudents(pair: Pair, known: Class | undefined) {
  const { subject, class: classId, key: exam } = pair;
  const part = { exam, subject, schoolClass: classId };
  const sections = sectionsOf(pair, known);
  async function read() {
    const call = exams.students({ ...part, sections: sections.map(({ id }) => id).join() });
    const students = (await ask(call, { cover: true }))?.students;
    return students && { students, saved: new Set(students.filter(one => one.chosen).map(({ key }) => key)) };
  }
  const found = await read();
  if (!found) return;
  const { students, saved } = found;
  const picked = new Set(pair.sections.split(','));
  const choice = store<Choice>({ sections, students, picked, saved, ticked: saved, formula: none });
  async function save() {
    const { ticked } = choice;
    const chosen = sections.flatMap(section => studentsIn(choice, section).filter(({ key }) => ticked.has(key)));
    if (!chosen.length) return say(texts.chooseOne);
    if (!(await askSure(`Save: ${chosen.length} students`))) return;
    const call = exams.changePart({
      ...part,
      sections: [...new Set(chosen.map(({ section }) => section))],
      students: chosen.map(({ key }) => key),
    });
    if (await ask(call, { done: texts.updated })) choice.saved = ticked;
  }
  go({
    title: 'Applicable for',
    look: 'applicable',
    full: true,
    actions: () => [{ label: 'Save', run: save }],
    mayLeave: () => leaveUnsaved(() => isChanged(choice)),
    // Whoever has taken a tick back after a lost reply has something to save again.
    refresh: async () => Object.assign(choice, await read()),
    view: () => choiceView(choice),
  });
}
