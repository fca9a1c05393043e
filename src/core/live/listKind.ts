import type { TableName } from '#core/data/client.ts'
import type { FieldRules } from './fieldRules.ts'
import type { FieldAccess, KeptRow, Outcome, Waiting } from './keptChange.ts'

/** What the page has to know of a kind of list. `keptTable` makes one for a plain table. */
export interface KeptListKind<Row extends KeptRow> extends FieldAccess<Row>, FieldRules {
  table: TableName
  order: (a: Row, b: Row) => number
  /** What people call a row, where something is asked or told of it. */
  nameOf: (row: Row) => string | undefined
  /** Whether the server adds to what is written here, so that it is read again. */
  isCompletedByServer: boolean
  /** Where more rows than these have changed, the whole list is read quicker. */
  mostByIds: number
  /** All rows of a list, or those that are named. */
  read: (scope: string, ids?: readonly string[]) => Promise<readonly Row[]>
  /** For long lists: the rows that are seen first, and whether these are all. */
  readFirst?: (scope: string) => Promise<{ rows: readonly Row[]; isAll: boolean }>
  /** The column that hides a row, where rows are never deleted: taking back a new one hides it. */
  hiddenBy?: string
  /** Whether what a change takes along is done once, as new columns are, and not with each part of a large one. */
  takesAlongOnce?: boolean
  /** Stores a change whole or not at all, and once, however often it is sent. */
  send: (
    scope: string,
    waiting: Waiting<Row>,
    userId: string,
    onProgress: (rows: number) => void,
  ) => Promise<Outcome>
}
