/**
 * The database on a PostgreSQL server, which several processes and machines can share. A call waits for its answer as one
 * to a file does, so whoever uses the store need not know which one it is.
 */
import { createRequire } from 'node:module';
import { today } from '../domain/clock.ts';
import type { Database, Reference, Value, Values } from './database.ts';
import { stepToPostgres, toPostgres } from './dialect.ts';

/** What we use of the library "libpq". A connection keeps the result of its last command. */
interface Connection {
  connectSync(address: string): void;
  connect(address: string, done: (error?: Error) => void): void;
  exec(sql: string): void;
  prepare(name: string, sql: string, count: number): void;
  describePrepared(name: string): void;
  execPrepared(name: string, values: (string | null)[]): void;
  resultErrorMessage(): string;
  resultErrorFields(): { sqlState?: string } | null;
  transactionStatus(): number;
  nparams(): number;
  paramtype(index: number): number;
  nfields(): number;
  fname(column: number): string;
  ftype(column: number): number;
  ntuples(): number;
  getvalue(row: number, column: number): string;
  getisnull(row: number, column: number): boolean;
  cmdTuples(): string;
  startReader(): void;
  consumeInput(): boolean;
  notifies(): { extra: string } | undefined;
  on(event: 'readable', listener: () => void): void;
  finish(): void;
}
interface Statement {
  name: string;
  places: string[];
  /** The types of the statement's values. */
  valueTypes: number[];
  columns: { name: string; read: (text: string) => unknown }[];
}

/** Types, by the numbers that PostgreSQL gives them. */
const bigint = 20;
const numbers = [bigint, 21, 23, 700, 701, 1700];
const boolean = 16;
/** Makes a value of the text that the library gives for a column of this type. */
function readerOf(type: number) {
  if (numbers.includes(type)) return Number;
  return type === boolean ? (text: string) => Number(text === 't') : String;
}

/** Errors by which a transaction has met another one, or what that has just saved or deleted: the next try finds it. */
const conflicts = ['40001', '40P01', '23505', '23503'];
const mostTries = 20;
/** How libpq says that a transaction has failed, and that the connection is lost. */
const failed = 3;
const lost = 4;
const channel = 'orvellium';
/** Until a lost connection for news is made anew. */
const reconnectPause = 1000;

export class PostgresDatabase implements Database {
  readonly #address: string;
  readonly #isTemporary: boolean;
  #connection!: Connection;
  #prepared = new Map<string, Statement>();
  #inTransaction = false;
  /** The day that the connection was told, for `today()` in statements. */
  #day = '';
  /** The connection that hears the news of other servers. */
  #ear: Connection | undefined;
  #listener = (_: string) => {};
  #missed = () => {};

  /** A temporary database is this process's own, and gone when the connection ends. */
  constructor(address: string, isTemporary = false) {
    this.#address = address;
    this.#isTemporary = isTemporary;
    this.#connect();
  }
  #connect() {
    if (this.#connection) end(this.#connection);
    this.#connection = newConnection();
    this.#connection.connectSync(this.#address);
    this.#prepared.clear();
    this.#day = '';
    // Planning takes longer than most statements: it is done once for each.
    this.#command('set client_min_messages = warning; set plan_cache_mode = force_generic_plan; set jit = off');
    if (this.#isTemporary) this.#command('set search_path = pg_temp');
  }
  /** To be called before a statement or transaction begins. */
  #makeReady() {
    if (this.#inTransaction) return;
    // When the server has ended the connection meanwhile, the first reading finds its reason, and only the second one fails.
    const stands = this.#connection.consumeInput() && this.#connection.consumeInput();
    if (!stands && !this.#isTemporary) this.#connect();
    if (this.#day === today()) return;
    this.#day = today();
    this.#command(`set orvellium.today = '${this.#day}'`);
  }
  #check() {
    const isLost = this.#connection.transactionStatus() === lost;
    const message = this.#connection.resultErrorMessage() || (isLost && 'The connection to the database is lost.');
    if (message) throw Object.assign(new Error(message), { code: this.#connection.resultErrorFields()?.sqlState });
  }
  #command(sql: string) {
    this.#connection.exec(sql);
    this.#check();
  }
  #statement(sql: string) {
    const found = this.#prepared.get(sql);
    if (found) return found;
    const connection = this.#connection;
    const name = `s${this.#prepared.size}`;
    const { text, places } = toPostgres(sql);
    connection.prepare(name, text, 0);
    this.#check();
    connection.describePrepared(name);
    this.#check();
    const list = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index));
    const statement: Statement = {
      name,
      places,
      valueTypes: list(connection.nparams(), index => connection.paramtype(index)),
      columns: list(connection.nfields(), column => ({
        name: connection.fname(column),
        read: readerOf(connection.ftype(column)),
      })),
    };
    this.#prepared.set(sql, statement);
    return statement;
  }
  #execute(sql: string, values: Values) {
    this.#makeReady();
    const { name, places, valueTypes: takes, columns } = this.#statement(sql);
    const [first] = values;
    const all =
      typeof first === 'object' && first ? places.map(place => (first as Record<string, Value>)[place]) : values;
    this.#connection.execPrepared(
      name,
      (all as Value[]).map((value, index) => toText(value, takes[index]!)),
    );
    this.#check();
    return columns;
  }
  all(sql: string, values: Values) {
    const columns = this.#execute(sql, values);
    const connection = this.#connection;
    const rows: Record<string, unknown>[] = [];
    for (let row = 0; row < connection.ntuples(); row++) {
      const record: Record<string, unknown> = {};
      for (const [column, { name, read }] of columns.entries()) {
        const text = connection.getvalue(row, column);
        record[name] = text === '' && connection.getisnull(row, column) ? null : read(text);
      }
      rows.push(record);
    }
    return rows;
  }
  one(sql: string, values: Values) {
    return this.all(sql, values)[0];
  }
  insert(sql: string, values: Values) {
    return (this.one(`${sql} returning id`, values) as { id: number }).id;
  }
  run(sql: string, values: Values) {
    this.#execute(sql, values);
    return Number(this.#connection.cmdTuples());
  }
  runSchemaStep(step: string) {
    this.#makeReady();
    this.#command(stepToPostgres(step, this.#isTemporary ? 'pg_temp.' : ''));
  }
  transaction(work: () => void, turn?: number) {
    if (this.#inTransaction) return work();
    const hasTurn = turn !== undefined && !this.#isTemporary;
    // The turn is taken before the transaction, which sees only what was saved when it began. One command does both: a second
    // way to the server would take as long again.
    const take = hasTurn ? `begin; select pg_advisory_lock(${turn}); commit; ` : '';
    const release = hasTurn ? `; select pg_advisory_unlock(${turn})` : '';
    // In the turn of an institute nobody else changes its records, so less has to be checked. What institutes share is held by
    // whoever changes it.
    const level = hasTurn && turn > 0 ? 'repeatable read' : 'serializable';
    for (let tries = 1; ; tries++) {
      this.#makeReady();
      this.#command(`${take}begin isolation level ${level}`);
      this.#inTransaction = true;
      try {
        work();
        if (this.#connection.transactionStatus() === failed) throw new Error('The error of a statement was ignored.');
        this.#command(`commit${release}`);
        return;
      } catch (error) {
        this.#connection.exec(`rollback${release}`);
        if (tries === mostTries || !conflicts.includes((error as { code?: string }).code ?? '')) throw error;
      } finally {
        this.#inTransaction = false;
      }
    }
  }
  referencesTo(table: string) {
    return this.all(
      `select t.relname name, f.attname "column" from pg_constraint c join pg_class t on t.oid = c.conrelid
         join pg_attribute f on f.attrelid = t.oid and f.attnum = c.conkey[1]
       where c.contype = 'f' and c.confrelid = to_regclass(?)`,
      [table],
    ) as unknown as Reference[];
  }
  broadcast(news: string) {
    if (this.#isTemporary) this.#listener(news);
    else this.run(`select pg_notify('${channel}', ?)`, [news]);
  }
  listen(listener: (news: string) => void, missed: () => void) {
    this.#listener = listener;
    this.#missed = missed;
    if (!this.#isTemporary && !this.#ear) this.#listen();
  }
  /** Hears news by a connection of its own. When that is lost, or can't be made, it is tried again and again. */
  #listen() {
    const ear = newConnection();
    this.#ear = ear;
    const again = () => {
      if (this.#ear !== ear) return;
      end(ear);
      setTimeout(() => this.#ear === ear && this.#listen(), reconnectPause);
    };
    ear.connect(this.#address, error => {
      if (this.#ear !== ear) return end(ear);
      if (error) return again();
      ear.exec(`listen ${channel}`);
      ear.on('readable', () => {
        if (!ear.consumeInput()) return again();
        for (let news = ear.notifies(); news; news = ear.notifies()) this.#listener(news.extra);
      });
      ear.startReader();
      this.#missed();
    });
  }
  close() {
    end(this.#connection);
    const ear = this.#ear;
    this.#ear = undefined;
    if (ear) end(ear);
  }
}

/** The library is loaded here, because only a deployment with PostgreSQL has it. */
function newConnection() {
  const Connection = createRequire(import.meta.url)('libpq') as new () => Connection;
  return new Connection();
}

function end(connection: Connection) {
  connection.finish();
  // The library closes the socket a little later, and must not lose the connection before that.
  setTimeout(() => connection, 1000).unref();
}

/** A value as the library takes it. Where the statement wants a number, a text that is none is null, and so equals nothing. */
function toText(value: Value, type: number) {
  if (value === null || value === undefined) return null;
  const text = String(value);
  return type === bigint && !/^-?\d{1,18}$/.test(text) ? null : text;
}
