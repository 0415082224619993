/**
 * A list of names that people keep themselves: one line to add, and renaming, switches and deleting in each row.
 *
 *   const branches = createNames<Branch>({ what: 'Branch', rule: text(1, 100), add, rename, switches });
 *   if (await branches.load(read)) go({ title: 'Branch', full: true, view: branches.view });
 */
import './names.css';
import { html, nothing } from 'lit-html';
import type { Rule } from '../../contract/rules.ts';
import type { Written } from '../remote/client.ts';
import { createAddLine, nameRule } from './add-line.ts';
import { drawn, store } from './draw.ts';
import type { Field } from './form.ts';
import { icon } from './icons.ts';
import type { EmptyNote } from './no-rows.ts';
import { createRecords } from './records.ts';
import { checkRule } from './rules.ts';
import { askSure } from './screens.ts';
import { toggle } from './tabs.ts';
import { typed } from './typed.ts';

interface Named {
  id: string | number;
  name: string;
}
/** Calls answer nothing when they were refused. */
interface Options<Row extends Named> {
  /** "Branch" gives "Add Branch". */
  what: string;
  /** Whose they are, where each has its own: the id of a class. */
  owner?: string;
  rule?: Rule;
  /** Asked for with a new name: the class that it stands for, say. */
  extra?: readonly Field[];
  /** Answers the new row. */
  add?(name: string, writtenIn: Written, extra: Record<string, string>): Promise<Row | undefined>;
  rename?(row: Row, name: string): Promise<unknown>;
  remove?(row: Row): Promise<unknown>;
  switches?: readonly {
    label: string | ((row: Row) => string);
    on(row: Row): boolean;
    /** The row's new values, once the server has them. */
    flip(row: Row): Promise<Partial<Row> | undefined>;
  }[];
  /** A tap on the name. */
  open?(row: Row): unknown;
  /** Before the name: a picture. */
  start?(row: Row): unknown;
  /** Over the list, where something else stands below it. */
  heading?: string;
  /** Under the list: what else could be in it. */
  below?(rows: readonly Row[]): unknown;
  none?: EmptyNote;
}

export function createNames<Row extends Named>(options: Options<Row>) {
  const {
    what,
    owner = '',
    rule = nameRule,
    extra = [],
    add,
    rename,
    remove,
    switches = [],
    open,
    start,
    heading,
    below,
    none,
  } = options;
  const records = createRecords<Row>();
  /** New names while they are typed, by the id of their row, and what is wrong with them. */
  const renamed = store({} as Record<string, string | undefined>);
  const problems = store({} as Record<string, string | undefined>);
  const inputOf = ({ id }: Named) => `name-${id}`;
  const line =
    add &&
    createAddLine({
      what,
      rule,
      extra,
      async add(name, writtenIn, extra) {
        const row = await add(name, writtenIn, extra);
        if (row) records.add(row);
        return row;
      },
    });
  line?.begin(owner);
  async function edit(row: Row) {
    renamed[row.id] = row.name;
    problems[row.id] = undefined;
    await drawn();
    document.getElementById(inputOf(row))?.focus();
  }
  async function saveName(row: Row) {
    const name = renamed[row.id]!.trim();
    problems[row.id] = checkRule(name, rule);
    if (problems[row.id]) return;
    if (name !== row.name) {
      if (!(await rename?.(row, name))) return;
      records.change(row, { name } as Partial<Row>);
    }
    renamed[row.id] = undefined;
  }
  async function deleteRow(row: Row) {
    if ((await askSure(`Delete: ${row.name}`, true)) && (await remove?.(row))) records.remove(row);
  }

  function nameOf(row: Row) {
    if (renamed[row.id] !== undefined) {
      return html`<form class="row" @submit=${(event: Event) => {
        event.preventDefault();
        void saveName(row);
      }}><span class="field"><input class="input" id=${inputOf(row)} aria-label="${what} Name" placeholder="${what} Name" .value=${renamed[row.id]!}
        aria-invalid=${!!problems[row.id]} @input=${(event: Event) => {
          renamed[row.id] = typed(event);
          if (problems[row.id]) problems[row.id] = checkRule(typed(event).trim(), rule);
        }}>${problems[row.id] ? html`<p class="problem" role="alert">${problems[row.id]}</p>` : ''}</span>
        <button class="tool" aria-label="Save">${icon('check')}</button></form>`;
    }
    const text = html`${start?.(row)}<span class="text"><b>${row.name}</b></span>`;
    const choose = () => {
      records.markOpened(row);
      open?.(row);
    };
    return html`${open ? html`<button class="row" @click=${choose}>${text}${icon('next')}</button>` : html`<div class="row">${text}</div>`}
      ${rename ? html`<button class="tool" aria-label="Rename ${row.name}" @click=${() => edit(row)}>${icon('edit')}</button>` : ''}`;
  }
  const switchesOf = (row: Row) =>
    switches.map(({ label, on, flip }) =>
      toggle(
        typeof label === 'string' ? label : label(row),
        on(row),
        async () => {
          const values = await flip(row);
          if (values) records.change(row, values);
        },
        row.name,
      ),
    );
  const bin = (row: Row) =>
    remove
      ? html`<button class="tool" aria-label="Delete ${row.name}" @click=${() => deleteRow(row)}>${icon('bin')}</button>`
      : '';
  // Several switches have a line of their own.
  const rowOf = (row: Row) =>
    switches.length > 1
      ? html`<li><div class="record">${nameOf(row)}${bin(row)}</div><div class="filters">${switchesOf(row)}</div></li>`
      : html`<li class="record" aria-current=${records.isOpenedLast(row) ? 'true' : nothing}>
          ${nameOf(row)}${switchesOf(row)}${bin(row)}</li>`;

  return {
    /** A renaming that was left unfinished is over. */
    load(read: () => Promise<readonly Row[] | undefined>) {
      for (const id of Object.keys(renamed)) renamed[id] = undefined;
      return records.load(read);
    },
    refresh: records.refresh,
    view: () => html`<div class="scroll names">${
      heading && records.rows.length ? html`<h2 class="section">${heading}</h2>` : ''
    }${records.view(rowOf, {
      label: what,
      none: { text: 'Nothing here yet', hint: add && `Write the first name below.`, ...none },
    })}${below?.(records.rows)}</div>
      ${line?.view() ?? ''}`,
  };
}
