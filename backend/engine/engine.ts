/** Who a statement runs as: the database role and the claims that row rules read. */
export interface Caller {
  role: 'anon' | 'authenticated' | 'service_role'
  claims?: Record<string, unknown>
  /** Where the request came from, for histories that the database writes. */
  address?: string
}

/** An error with the code that PostgreSQL has for it. */
export const failure = (code: string, message: string): Error =>
  Object.assign(new Error(message), { code })

/** Whether the database refused a value as such, like a text with a zero byte: the sender's mistake. */
export const isBadValue = (error: unknown): boolean =>
  String((error as { code?: unknown }).code).startsWith('22')

/** Whether something could not be saved for want of room on the disk. */
export const isDiskFull = (error: unknown): boolean =>
  ['53100', 'ENOSPC'].includes(String((error as { code?: unknown }).code))

export const diskFullMessage =
  'The disk of this backend is full. Make room on it, and changes can be saved again.'

/** A name as SQL takes it, whatever it holds. */
export const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`

export interface QueryResult<Row> {
  rows: Row[]
  affectedRows: number
}

export interface Db {
  query<Row = Record<string, unknown>>(sql: string, params?: unknown[]): Promise<QueryResult<Row>>
  /** Several statements without parameters, as a migration has them. */
  exec(sql: string): Promise<void>
}

/** Values as PostgreSQL writes them. */
export interface TextResult {
  rows: (string | null)[][]
  affectedRows: number
}

export interface StatementMode {
  /** Refuses any change. */
  readOnly?: boolean
  /** Gives the result and undoes what led to it. */
  undo?: boolean
}

/** The one way to the database: every unit of work is a transaction with a known caller. */
export interface Engine {
  /** Runs the work in one transaction under row rules; an exception undoes all of it. */
  as<T>(caller: Caller, work: (db: Db) => Promise<T>): Promise<T>
  /** The same past all row rules, for the backend's own bookkeeping. */
  asOwner<T>(work: (db: Db) => Promise<T>): Promise<T>
  /** A whole transaction of one statement, in a single step. Values go in and come out as text. */
  statement(
    caller: Caller,
    sql: string,
    params?: (string | null)[],
    mode?: StatementMode,
  ): Promise<TextResult>
  /** Calls back for every NOTIFY on the channel; returns how to stop. */
  listen(channel: string, onMessage: (payload: string) => void): Promise<() => Promise<void>>
  /** The whole contents, to start another engine from. */
  dump(): Promise<Uint8Array>
  /**
   * Copies the data into a folder from which another engine can start, while people go on working. Nothing is
   * written while `atEnd` runs: the copy holds the data as they are then.
   */
  copyTo(folder: string, atEnd?: () => Promise<void>): Promise<void>
  close(): Promise<void>
}
