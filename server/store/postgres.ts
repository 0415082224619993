/**
 * The database on a PostgreSQL server, which several processes and machines can share. Its methods block until the
 * server has answered, as those of SQLite do, so the store uses both in the same way.
 */
import { createRequire } from 'node:module';
import { today } from '../domain/clock.ts';
import type { Database, Reference, Value, Values } from './database.ts';
import { stepToPostgres, toPostgres } from './dialect.ts';

/**
 * The part of the library "libpq" that is used here. A connection keeps the result of its last command: `getvalue`
 * reads it, `ntuples` is the number of its rows, and `cmdTuples` how many rows the command has changed.
 */
interface Connection {
  connectSync(address: string): void;
  connect(address: string, done: (error?: Error) => void): void;
  exec(sql: string): void;
  prepare(name: string, sql: string, typeCount: number): void;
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
  putCopyData(data: Buffer): void;
  putCopyEnd(): void;
  getResult(): boolean;
  startReader(): void;
  consumeInput(): boolean;
  notifies(): { extra: string } | undefined;
  on(event: 'readable', listener: () => void): void;
  finish(): void;
}
/** A prepared statement. */
interface Statement {
  name: string;
  /** The name of each value: "branch" for ":branch" in the statement, and an empty text for "?". */
  valueNames: string[];
  valueTypes: number[];
  columns: { name: string; read: (text: string) => unknown }[];
}

/** PostgreSQL's numbers for the types of values. */
const bigint = 20;
const otherNumberTypes = { smallint: 21, integer: 23, real: 700, double: 701, numeric: 1700 };
const numberTypes = [bigint, ...Object.values(otherNumberTypes)];
const boolean = 16;
/** Returns the function that turns the texts of a column into its values: the library returns every value as a text. */
function readerOf(type: number) {
  if (numberTypes.includes(type)) return Number;
  // SQLite has no booleans, so the app's code expects 1 and 0.
  if (type === boolean) return (text: string) => Number(text === 't');
  return String;
}

/**
 * Error codes of a transaction that was disturbed by another one: both changed the same rows, or the other one has just
 * saved or deleted a row that this one needs. The next try works with the new rows.
 */
const conflicts = { sameRows: '40001', deadlock: '40P01', alreadyAdded: '23505', referenceDeleted: '23503' };
const conflictCodes: (string | undefined)[] = Object.values(conflicts);
const mostTries = 20;
/** The values of `transactionStatus()` for a failed transaction and for a lost connection. */
const failed = 3;
const lost = 4;
/** The channel on which the servers of a deployment send each other news. */
const channel = 'orvellium';
/** Milliseconds until a lost connection for news is opened again. */
const reconnectPause = 1000;

/** The lock of an institute is its number, from 1 on. Other locks are 0 or negative. */
const isInstituteLock = (lock: number) => lock > 0;
/** The commands that begin and end a transaction. `lock` is the lock that it holds, if any. */
function transactionCommands(lock: number | undefined) {
  if (lock === undefined)
    return { begin: 'begin isolation level serializable', commit: 'commit', rollback: 'rollback' };
  // Under the lock of an institute no other server changes its records, so the cheaper level is safe. Records that
  // institutes share are locked where they are changed, as in `keepPerson`.
  const level = isInstituteLock(lock) ? 'repeatable read' : 'serializable';
  const releaseLock = `select pg_advisory_unlock(${lock})`;
  // A transaction sees only what was saved when it began. So it has to begin after the lock was taken, and taking the
  // lock is a transaction of its own.
  const takeLock = `begin; select pg_advisory_lock(${lock}); commit`;
  return {
    // One command in place of two saves a trip over the network.
    begin: `${takeLock}; begin isolation level ${level}`,
    commit: `commit; ${releaseLock}`,
    rollback: `rollback; ${releaseLock}`,
  };
}

export class PostgresDatabase implements Database {
  readonly #address: string;
  readonly #isTemporary: boolean;
  #connection!: Connection;
  #prepared = new Map<string, Statement>();
  #inTransaction = false;
  /** The date that `today()` returns in statements of this connection, as it was last set there. */
  #day = '';
  /** A second connection, on which the news of all servers arrives. */
  #newsConnection: Connection | undefined;
  #onNews = (_: string) => {};
  #onMissedNews = () => {};

  /** Nobody but this process sees a temporary database, and it is deleted when the connection ends. */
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
    // Planning takes longer than running most statements, so each prepared statement is planned only once.
    this.#command('set client_min_messages = warning; set plan_cache_mode = force_generic_plan; set jit = off');
    if (this.#isTemporary) this.#command('set search_path = pg_temp');
  }
  #isConnected() {
    // After the server has ended the connection, the first read still succeeds: it returns the reason. The second one
    // fails.
    return this.#connection.consumeInput() && this.#connection.consumeInput();
  }
  /** Opens a lost connection again and sets the date. Has to be called before each statement or transaction. */
  #prepareConnection() {
    if (this.#inTransaction) return;
    // A temporary database was deleted when its connection ended, so a new connection would find no tables.
    if (!this.#isConnected() && !this.#isTemporary) this.#connect();
    if (this.#day === today()) return;
    this.#day = today();
    this.#command(`set orvellium.today = '${this.#day}'`);
  }
  /** Throws if the last command has failed. */
  #check() {
    const isLost = this.#connection.transactionStatus() === lost;
    const message = this.#connection.resultErrorMessage() || (isLost && 'The connection to the database is lost.');
    if (message) throw Object.assign(new Error(message), { code: this.#connection.resultErrorFields()?.sqlState });
  }
  #command(sql: string) {
    this.#connection.exec(sql);
    this.#check();
  }
  /** Prepares a statement on its first use. */
  #statement(sql: string) {
    const preparedBefore = this.#prepared.get(sql);
    if (preparedBefore) return preparedBefore;
    const connection = this.#connection;
    const name = `s${this.#prepared.size}`;
    const { text, valueNames } = toPostgres(sql);
    // With 0 types given, the server finds out the types of the values itself.
    connection.prepare(name, text, 0);
    this.#check();
    connection.describePrepared(name);
    this.#check();
    const makeList = <T>(length: number, make: (index: number) => T) =>
      Array.from({ length }, (_, index) => make(index));
    const statement: Statement = {
      name,
      valueNames,
      valueTypes: makeList(connection.nparams(), index => connection.paramtype(index)),
      columns: makeList(connection.nfields(), column => ({
        name: connection.fname(column),
        read: readerOf(connection.ftype(column)),
      })),
    };
    this.#prepared.set(sql, statement);
    return statement;
  }
  /** Runs a statement and returns the columns of its result. The connection has the rows. */
  #execute(sql: string, values: Values) {
    this.#prepareConnection();
    const { name, valueNames, valueTypes, columns } = this.#statement(sql);
    const [first] = values;
    // Statements with names such as ":branch" get a single record instead of a list of values.
    const isRecord = typeof first === 'object' && first !== null;
    const orderedValues = isRecord
      ? valueNames.map(valueName => (first as Record<string, Value>)[valueName])
      : (values as Value[]);
    const texts = orderedValues.map((value, index) => toText(value, valueTypes[index]!));
    this.#connection.execPrepared(name, texts);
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
        // The library returns an empty text for null too.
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
  /** Adds many rows, much faster than one by one. */
  copyRows(table: string, columns: string[], rows: Iterable<Value[]>) {
    this.#command(`copy ${table}(${columns.join()}) from stdin`);
    for (const row of rows) this.#connection.putCopyData(Buffer.from(`${row.map(toCopyText).join('\t')}\n`));
    this.#connection.putCopyEnd();
    this.#connection.getResult();
    this.#check();
  }
  runSchemaStep(step: string) {
    this.#prepareConnection();
    this.#command(stepToPostgres(step, this.#isTemporary ? 'pg_temp.' : ''));
  }
  transaction(work: () => void, lock?: number) {
    if (this.#inTransaction) return work();
    // Nobody else uses a temporary database, so it needs no lock.
    const { begin, commit, rollback } = transactionCommands(this.#isTemporary ? undefined : lock);
    for (let tries = 1; ; tries++) {
      this.#prepareConnection();
      this.#inTransaction = true;
      try {
        // This fails too, when the database has a limit for the time that a statement may wait for a lock.
        this.#command(begin);
        work();
        // If the work has caught the error of a statement, PostgreSQL would save nothing at "commit", and not report
        // it.
        if (this.#connection.transactionStatus() === failed) throw new Error('The error of a statement was ignored.');
        this.#command(commit);
        return;
      } catch (error) {
        this.#connection.exec(rollback);
        const isConflict = conflictCodes.includes((error as { code?: string }).code);
        if (!isConflict || tries === mostTries) throw error;
      } finally {
        this.#inTransaction = false;
      }
    }
  }
  skipIds(last: number) {
    // The column `last_value` is null until a sequence has given an id, also when it doesn't begin with 1.
    this.#command(`
      select setval(sequence, greatest(nextval(sequence), ${last})) from (
        select cast(format('%I.%I', schemaname, sequencename) as regclass) sequence
        from pg_sequences where schemaname = current_schema()) found`);
  }
  referencesTo(table: string) {
    return this.all(
      `select pg_class.relname "table", pg_attribute.attname "column" from pg_constraint
         join pg_class on pg_class.oid = pg_constraint.conrelid
         join pg_attribute on pg_attribute.attrelid = pg_class.oid and pg_attribute.attnum = pg_constraint.conkey[1]
       where pg_constraint.contype = 'f' and pg_constraint.confrelid = to_regclass(?)`,
      [table],
    ) as unknown as Reference[];
  }
  broadcast(news: string) {
    if (this.#isTemporary) this.#onNews(news);
    else this.run(`select pg_notify('${channel}', ?)`, [news]);
  }
  listen(onNews: (news: string) => void, onMissedNews: () => void) {
    this.#onNews = onNews;
    this.#onMissedNews = onMissedNews;
    if (!this.#isTemporary && !this.#newsConnection) this.#connectForNews();
  }
  /** Opens the connection for news. When it fails or is lost, it is opened again after a pause, until `close`. */
  #connectForNews() {
    const connection = newConnection();
    this.#newsConnection = connection;
    const isCurrent = () => this.#newsConnection === connection;
    const reconnect = () => {
      if (!isCurrent()) return;
      end(connection);
      setTimeout(() => {
        if (isCurrent()) this.#connectForNews();
      }, reconnectPause);
    };
    connection.connect(this.#address, error => {
      if (!isCurrent()) return end(connection);
      if (error) return reconnect();
      connection.exec(`listen ${channel}`);
      connection.on('readable', () => {
        if (!connection.consumeInput()) return reconnect();
        for (let news = connection.notifies(); news; news = connection.notifies()) this.#onNews(news.extra);
      });
      connection.startReader();
      // News that other servers sent before this moment has not arrived here.
      this.#onMissedNews();
    });
  }
  close() {
    end(this.#connection);
    const newsConnection = this.#newsConnection;
    this.#newsConnection = undefined;
    if (newsConnection) end(newsConnection);
  }
}

/** The library is loaded on first use, because only deployments with PostgreSQL have installed it. */
function newConnection() {
  const Connection = createRequire(import.meta.url)('libpq') as new () => Connection;
  return new Connection();
}

function end(connection: Connection) {
  connection.finish();
  // The library closes the socket a little later. Until then the timer keeps the connection from being garbage
  // collected.
  setTimeout(() => connection, 1000).unref();
}

/**
 * The text that the library takes for a value. Where the statement expects a whole number, any other text becomes null:
 * PostgreSQL would refuse the text, and SQLite finds no row by it. All columns with whole numbers have the type
 * `bigint`.
 */
function toText(value: Value, type: number) {
  if (value === null || value === undefined) return null;
  const text = String(value);
  return type === bigint && !/^-?\d{1,18}$/.test(text) ? null : text;
}

/** How "copy" reads signs that would end a value or a row. PostgreSQL's texts can't have the sign "\0". */
const copySigns: Record<string, string> = { '\\': '\\\\', '\t': '\\t', '\n': '\\n', '\r': '\\r', '\0': '' };
const toCopyText = (value: Value) =>
  value === null ? '\\N' : String(value).replace(/[\\\t\n\r\0]/g, sign => copySigns[sign]!);
