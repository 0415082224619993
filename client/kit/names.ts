/**
 * A list of names that the office keeps, such as its branches. Each row can be renamed, switched on and off, and
 * deleted; a line below the list adds a name.
 *
 *   const branches = createNames<Branch>({ rowKind: 'Branch', rule: text(1, 100), add, rename, switches });
 *   if (await branches.load(read)) go({ title: 'Branch', hidesMenu: true, view: branches.view });
 */
import './names.css';
import { html, nothing } from 'lit-html';
import type { Rule } from '../../contract/rules.ts';
import type { Written } from '../remote/client.ts';
import { createAddLine, nameRule } from './add-line.ts';
import type { Field } from './form.ts';
import { icon } from './icons.ts';
import type { EmptyNote } from './no-rows.ts';
import { sureFor } from './reach.ts';
import { createRecords } from './records.ts';
import { createRenaming, type Named } from './renaming.ts';
import { showConfirm } from './screens.ts';
import { labelledSwitch } from './tabs.ts';

/** `add`, `rename`, `remove` and `flip` resolve to undefined when the server has refused the call. */
interface Options<Row extends Named> {
  /** What the list is made of, in the singular: "Branch" gives "Add Branch". */
  rowKind: string;
  /** The id of the record that the names belong to, such as a class whose sections are listed. */
  ownerId?: string;
  rule?: Rule;
  /** Further fields of the line that adds a name, such as the level of a class. */
  extraFields?: readonly Field[];
  /** Saves a new name and resolves to its row. */
  add?(name: string, writtenIn: Written, extraValues: Record<string, string>): Promise<Row | undefined>;
  rename?(row: Row, name: string): Promise<unknown>;
  remove?(row: Row): Promise<unknown>;
  /** Whether other branches have the same names. People read this before they delete one. */
  isForAllBranches?: boolean;
  switches?: readonly {
    label: string | ((row: Row) => string);
    isOn(row: Row): boolean;
    /** Saves the other position, and resolves to the values of the row that have changed. */
    flip(row: Row): Promise<Partial<Row> | undefined>;
  }[];
  /** Called when the name is tapped. */
  open?(row: Row): unknown;
  /** A picture that stands before the name. */
  pictureOf?(row: Row): unknown;
  /** A title above the list, for a screen that shows something else below the list. */
  heading?: string;
  /** Drawn below the list, such as suggestions for further names. */
  viewBelow?(rows: readonly Row[]): unknown;
  whenEmpty?: EmptyNote;
}

export function createNames<Row extends Named>(options: Options<Row>) {
  const {
    rowKind,
    ownerId = '',
    rule = nameRule,
    extraFields = [],
    add,
    rename,
    remove,
    isForAllBranches,
    switches = [],
    open,
    pictureOf,
    heading,
    viewBelow,
    whenEmpty,
  } = options;
  const records = createRecords<Row>();
  const renaming = createRenaming<Row>({
    rowKind,
    rule,
    async save(row, name) {
      const isSaved = !!(await rename?.(row, name));
      if (isSaved) records.change(row, { name } as Partial<Row>);
      return isSaved;
    },
  });
  const addLine =
    add &&
    createAddLine({
      rowKind,
      rule,
      extraFields,
      async add(name, writtenIn, extraValues) {
        const row = await add(name, writtenIn, extraValues);
        if (row) records.add(row);
        return row;
      },
    });
  addLine?.openDraft(ownerId);

  function nameView(row: Row) {
    const text = html`${pictureOf?.(row)}<span class="text"><b>${row.name}</b></span>`;
    const choose = () => {
      records.markOpened(row);
      open?.(row);
    };
    return open
      ? html`<button class="row" @click=${choose}>${text}${icon('next')}</button>`
      : html`<div class="row">${text}</div>`;
  }
  const renameButton = (row: Row) =>
    rename
      ? html`<button class="tool" aria-label="Rename ${row.name}" @click=${() => renaming.start(row)}>${icon('edit')}</button>`
      : '';
  const switchesView = (row: Row) =>
    switches.map(({ label, isOn, flip }) =>
      labelledSwitch(
        typeof label === 'string' ? label : label(row),
        isOn(row),
        async () => {
          const values = await flip(row);
          if (values) records.change(row, values);
        },
        row.name,
      ),
    );
  async function deleteRow(row: Row) {
    const question = sureFor(isForAllBranches ? 'institute' : 'branch');
    const isSure = await showConfirm(question, { about: `Delete: ${row.name}`, danger: true });
    if (isSure && (await remove?.(row))) records.remove(row);
  }
  const deleteButton = (row: Row) =>
    remove
      ? html`<button class="tool" aria-label="Delete ${row.name}" @click=${() => deleteRow(row)}>${icon('bin')}</button>`
      : '';
  function rowView(row: Row) {
    const name = renaming.isOpen(row) ? renaming.view(row) : html`${nameView(row)}${renameButton(row)}`;
    // Two or more switches don't fit beside the name, so they get a line of their own.
    if (switches.length > 1) {
      return html`<li>
        <div class="record">${name}${deleteButton(row)}</div>
        <div class="filters">${switchesView(row)}</div></li>`;
    }
    return html`<li class="record" aria-current=${records.isOpenedLast(row) ? 'true' : nothing}>
      ${name}${switchesView(row)}${deleteButton(row)}</li>`;
  }

  return {
    /** Loads the names. A new name that was typed into a row but never saved is dropped. */
    load(read: () => Promise<readonly Row[] | undefined>) {
      renaming.cancelAll();
      return records.load(read);
    },
    refresh: records.refresh,
    view: () => html`<div class="scroll names">${
      heading && records.rows.length ? html`<h2 class="section">${heading}</h2>` : ''
    }${records.view(rowView, {
      label: rowKind,
      whenEmpty: { text: 'Nothing here yet', hint: add && `Write the first name below.`, ...whenEmpty },
    })}${viewBelow?.(records.rows)}</div>
      ${addLine?.view() ?? ''}`,
  };
}
