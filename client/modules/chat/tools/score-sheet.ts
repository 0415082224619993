/**
 * A sheet on which the students of a class get their scores, one subject at a time: marks of an exam, or ratings for a
 * meeting with the parents. A save sends only the changed rows, so that several colleagues can fill the same sheet.
 */
import { html } from 'lit-html';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { say } from '../../../kit/messages.ts';
import { noRows, notLoaded } from '../../../kit/no-rows.ts';
import { room, type SideColumn } from '../../../kit/room.ts';
import type { Pad } from '../../../kit/scores.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import type { Call } from '../../../remote/client.ts';
import { mayLeaveSheet, noStudentsYet } from './sheets.ts';
import { type ChangedRow, createTypedScores, type SavedRow } from './typed-scores.ts';

export interface Subject {
  id: string;
  name: string;
}
interface Sheet<S extends Subject> {
  /** The name under which unsaved scores are kept as a draft. */
  draftName: string;
  title: string;
  /** Names the scores when the person leaves without saving them: "Marks of 7 B". */
  unsavedName: string;
  /** The line that explains the sheet: "7 B, out of 50". */
  subtitle(subject: S | undefined): string;
  subjects: readonly S[];
  students: readonly { id: string; name: string }[];
  /** The headings of the columns for scores: one for marks, and one for each area of ratings. */
  columns: readonly string[];
  /** Loads the saved scores. Undefined when the call has failed. */
  load(subject: S, options?: { inBackground: boolean }): Promise<readonly SavedRow[] | undefined>;
  /** The keys with which the scores of a subject are typed. */
  pad(subject: S | undefined): Pad;
  save(subject: S, rows: readonly ChangedRow[]): Call<unknown>;
  /** The message after a save. */
  successText: string;
}

/**
 * The marks in other subjects, which a wide window shows in columns of their own beside the open subject. Sheets with
 * several scores for each student, such as ratings, don't have these columns.
 */
function createOtherSubjects<S extends Subject>({ subjects, load }: Sheet<S>) {
  const state = store({
    /** The texts of all marks, by the subject's id and then by the student's. */
    texts: {} as Record<string, ReadonlyMap<string, string>>,
  });
  const isLoaded = ({ id }: S) => id in state.texts;
  function fill({ id: subjectId }: S, rows: readonly SavedRow[]) {
    const textsByStudent = new Map(rows.map(({ id, cells, absent }) => [id, absent ? 'Abs' : cells[0]!]));
    state.texts = { ...state.texts, [subjectId]: textsByStudent };
  }
  return {
    isLoaded,
    fill,
    /** Loads the subjects that were not loaded yet, as long as the sheet is on view. */
    async loadAll(isOnView: () => boolean) {
      for (const subject of subjects) {
        if (isLoaded(subject)) continue;
        const rows = await load(subject, { inBackground: true });
        if (!rows || !isOnView()) return;
        fill(subject, rows);
      }
    },
    /** A click on the heading of a column calls `open`. */
    columns: (subjectOnView: S | undefined, open: (subject: S) => unknown): SideColumn[] =>
      subjects
        .filter(subject => subject.id !== subjectOnView?.id && isLoaded(subject))
        .map(subject => ({
          name: subject.name,
          cell: studentId => state.texts[subject.id]?.get(studentId) ?? '',
          open: () => open(subject),
        })),
  };
}

export function openScoreSheet<S extends Subject>(sheet: Sheet<S>) {
  const { title, subjects, students, columns } = sheet;
  if (!students.length) return go({ title, hidesMenu: true, view: () => noRows('people', noStudentsYet) });
  const state = store({
    /** The subject whose scores are on view. */
    subject: undefined as S | undefined,
    hasLoadFailed: false,
  });
  const scores = createTypedScores(students, columns, () => `scores ${sheet.draftName} ${state.subject?.id}`);
  const { grid } = scores;
  const otherSubjects = createOtherSubjects(sheet);
  const mayLeave = mayLeaveSheet({
    isChanged: () => scores.changedRows().length > 0,
    dropChanges: scores.removeDraft,
  });

  const choice = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: subjects.map(({ id, name }) => ({ value: id, label: name })),
      onChange: () => {
        void changeSubject();
      },
    },
  ]);
  const chosenSubject = () => subjects.find(({ id }) => id === choice.values.subject);
  /** Shows the chosen subject, or returns to the previous one if the person wants to keep its unsaved scores. */
  async function changeSubject() {
    grid.close();
    if (await mayLeave()) await load();
    else choice.fill({ subject: state.subject?.id ?? '' });
  }
  function openOther(subject: S) {
    choice.fill({ subject: subject.id });
    return changeSubject();
  }

  async function load() {
    const subject = chosenSubject();
    // The previous subject's scores are removed at once, even if the call fails.
    scores.showSaved([]);
    Object.assign(state, { subject: undefined, hasLoadFailed: false });
    if (!subject) return;
    const saved = await sheet.load(subject);
    // If the person has chosen another subject meanwhile, these scores are not shown.
    if (subject !== chosenSubject()) return;
    if (!saved) {
      state.hasLoadFailed = true;
      return;
    }
    scores.showSaved(saved);
    state.subject = subject;
    scores.restoreDraft();
    grid.startTyping(sheet.pad(subject));
    if (WEB && room.isWide && columns.length === 1) {
      otherSubjects.fill(subject, saved);
      void otherSubjects.loadAll(() => isOnTop(screen));
    }
  }

  async function save() {
    const { subject } = state;
    const rows = scores.changedRows();
    if (!subject || !rows.length) {
      // At a computer, Enter in the last row has saved the scores already. Who then clicks "Save" too must not think that
      // this has failed.
      const isSaved = scores.savedRows().some(({ record }) => record);
      return say(isSaved ? sheet.successText : 'Nothing to save');
    }
    const newest = await sheet.load(subject);
    if (!newest) return;
    // The person decides whether a second tap on "Save" replaces what colleagues have entered.
    if (scores.warnOfColleagues(rows, newest)) return;
    scores.markSent(rows);
    if (!(await ask(sheet.save(subject, rows), { coversPage: true, successText: sheet.successText }))) return;
    scores.markSaved(rows, newest);
    // Scores that were stored for the first time have a record now, which the next save needs.
    if (rows.some(({ record }) => !record)) return load();
    if (otherSubjects.isLoaded(subject)) otherSubjects.fill(subject, scores.savedRows());
  }

  const gridView = () =>
    grid.view(columns, sheet.pad(state.subject), WEB ? otherSubjects.columns(state.subject, openOther) : []);
  // Until a subject is chosen, the sheet lists the students without scores.
  scores.showSaved([]);
  const screen: Screen = {
    title,
    unsavedName: sheet.unsavedName,
    subtitle: () => sheet.subtitle(state.subject),
    hidesMenu: true,
    needsWholeWidth: true,
    // The open keypad covers the bottom of the screen, so "Save" stands in the heading.
    actions: () => [{ label: 'Save', run: save, staysInHeading: grid.state.isPadOpen }],
    mayLeave,
    view: () => html`<div class="form">${choice.fields()}</div>
      ${state.hasLoadFailed ? notLoaded(load) : gridView()}`,
  };
  go(screen);
}
