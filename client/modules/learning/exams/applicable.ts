/**
 * The screen on which a teacher chooses the students of a class who sit an exam: by hand, by section, or by a formula
 * such as "every third student".
 */
import { html } from 'lit-html';
import { readSections } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { studentCount } from '../../../kit/people.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { select } from '../../../kit/select.ts';
import { ticked } from '../../../kit/typed.ts';
import type { Class, Part } from './participants.ts';
import { formulas, isInSet, namesIn } from './reckoning.ts';
import { exams } from './staff.ts';

type Student = Awaited<ReturnType<typeof exams.students>>['students'][number];
type Section = ReturnType<typeof readSections>[number];
/** What the teacher chooses on the screen: which students of a class sit the exam. */
interface Choice {
  sections: readonly Section[];
  students: readonly Student[];
  /** The ids of the chosen sections. */
  chosenSectionIds: ReadonlySet<string>;
  /** The keys of the students whose boxes are ticked. */
  tickedKeys: ReadonlySet<string>;
  /** The keys of the students who sit the exam according to the server. */
  savedKeys: ReadonlySet<string>;
  /** One of the `formulas`, such as "3A" for every third student, or `noFormula`. */
  formula: string;
}
const noFormula = 'N';

/**
 * The sections of a class that sits the exam. `part` is this class with the subject in which it sits the exam. If the
 * account may not add the class to an exam, `schoolClass` is undefined, and the list has only the sections that sit the
 * exam already.
 */
function sectionsOf(part: Part, schoolClass: Class | undefined): Section[] {
  if (schoolClass) return readSections(schoolClass.sections);
  const names = namesIn(part.sectionNames);
  // A class without sections has one id here, but no name.
  const sections = part.sectionIds.split(',').map((id, index) => ({ id, name: names[index] || part.className }));
  // Without any section, `split` returns one empty id.
  return sections.filter(({ id }) => id);
}
const isChanged = ({ tickedKeys, savedKeys }: Choice) =>
  tickedKeys.size !== savedKeys.size || [...tickedKeys].some(key => !savedKeys.has(key));
const studentsIn = ({ students }: Choice, { id }: Section) => students.filter(({ section }) => section === id);

/** Ticks the students of the chosen sections who match the formula. Ticks that were made by hand are lost. */
function tickMatching(choice: Choice) {
  const { chosenSectionIds, formula, sections } = choice;
  const matchesFormula = (_: Student, index: number) => formula === noFormula || isInSet(formula, index);
  const chosenSections = sections.filter(({ id }) => chosenSectionIds.has(id));
  const students = chosenSections.flatMap(section => studentsIn(choice, section).filter(matchesFormula));
  choice.tickedKeys = new Set(students.map(({ key }) => key));
}
/** Removes a key from a set if it is there, and otherwise adds it. */
const toggled = (keys: ReadonlySet<string>, key: string) =>
  new Set(keys.has(key) ? [...keys].filter(one => one !== key) : [...keys, key]);
function tickAll(choice: Choice, students: readonly Student[], isTicked: boolean) {
  const tickedKeys = new Set(choice.tickedKeys);
  for (const { key } of students) {
    if (isTicked) tickedKeys.add(key);
    else tickedKeys.delete(key);
  }
  choice.tickedKeys = tickedKeys;
}

const checkbox = (label: string, isTicked: boolean, change: (isTicked: boolean) => unknown) =>
  html`<input type="checkbox" aria-label=${label} .checked=${isTicked}
    @change=${(event: Event) => change(ticked(event))}>`;
function studentRow(choice: Choice, { key, name, admission }: Student, index: number) {
  const box = checkbox(name, choice.tickedKeys.has(key), () => {
    choice.tickedKeys = toggled(choice.tickedKeys, key);
  });
  return html`<li><label class="row">
    <span class="count">${index + 1}</span><span class="text"><b>${name}</b>${admission ? html`<small>${admission}</small>` : ''}</span>
    ${box}</label></li>`;
}
function sectionList(choice: Choice, section: Section) {
  const students = studentsIn(choice, section);
  if (!students.length) return '';
  const { name } = section;
  const areAllTicked = students.every(({ key }) => choice.tickedKeys.has(key));
  const boxForAll = checkbox(`All of section ${name}`, areAllTicked, isTicked => tickAll(choice, students, isTicked));
  return html`<label class="section">Section ${name}${boxForAll}</label>
    <ul class="list" aria-label="Section ${name}">${students.map((student, index) => studentRow(choice, student, index))}</ul>`;
}
function choiceView(choice: Choice) {
  const { sections, chosenSectionIds, formula, tickedKeys } = choice;
  const toggleSection = (id: string) => {
    choice.chosenSectionIds = toggled(chosenSectionIds, id);
    tickMatching(choice);
  };
  return html`
    <div class="form">
      <div class="field"><span class="label">Applicable Class Section</span><div class="choices">${sections.map(
        ({ id, name }) =>
          html`<button class="chip" aria-pressed=${chosenSectionIds.has(id)} @click=${() => toggleSection(id)}>${name}</button>`,
      )}</div></div>
      <label class="field"><span class="label">Select by formula</span>${select({
        options: [{ value: noFormula, label: 'No' }, ...formulas.map(value => ({ value, label: `Set ${value}` }))],
        chosen: formula,
        choose(formula) {
          choice.formula = formula;
          tickMatching(choice);
        },
      })}</label>
      <b role="status">Applicable Students (${tickedKeys.size} Students)</b></div>
    ${sections.map(section => sectionList(choice, section))}`;
}

/** `schoolClass` is undefined if this account may not add the class to an exam. */
export async function chooseStudents(part: Part, schoolClass: Class | undefined) {
  const params = { exam: part.exam, subject: part.subject, schoolClass: part.class };
  const sections = sectionsOf(part, schoolClass);
  async function loadStudents() {
    const call = exams.students({ ...params, sections: sections.map(({ id }) => id).join() });
    const students = (await ask(call, { coversPage: true }))?.students;
    return students && { students, savedKeys: new Set(students.filter(one => one.chosen).map(({ key }) => key)) };
  }
  const loaded = await loadStudents();
  if (!loaded) return;
  const { students, savedKeys } = loaded;
  const chosenSectionIds = new Set(part.sectionIds.split(','));
  const choice = store<Choice>({
    sections,
    students,
    chosenSectionIds,
    savedKeys,
    tickedKeys: savedKeys,
    formula: noFormula,
  });
  async function save() {
    const { tickedKeys } = choice;
    const chosen = sections.flatMap(section => studentsIn(choice, section).filter(({ key }) => tickedKeys.has(key)));
    if (!chosen.length) return say(texts.chooseOne);
    // A student of two batches is listed in both.
    const chosenKeys = [...new Set(chosen.map(({ key }) => key))];
    if (!(await askSure(`Save: ${studentCount(chosenKeys.length)}`))) return;
    const call = exams.changePart({
      ...params,
      sections: [...new Set(chosen.map(({ section }) => section))],
      students: chosenKeys,
    });
    if (await ask(call, { successText: texts.updated })) choice.savedKeys = tickedKeys;
  }
  go({
    title: 'Applicable for',
    cssClass: 'applicable',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: save }],
    hasUnsaved: () => isChanged(choice),
    async refresh() {
      const hasUnsavedTicks = isChanged(choice);
      const newest = await loadStudents();
      if (!newest) return;
      // If the reply to a save was lost, the ticks are saved after all, and no longer count as unsaved.
      Object.assign(choice, newest);
      // A colleague may have chosen other students meanwhile.
      if (!hasUnsavedTicks) choice.tickedKeys = newest.savedKeys;
    },
    view: () => choiceView(choice),
  });
}
