import type { ReactNode } from 'react'
import type { ListWish, RecordList, RecordPages } from '#core/data/records.ts'
import type { Tone } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import type { RowGroups } from '#core/ui/DataTable.tsx'
import type { Icon } from '#core/ui/icon.ts'

/** What a row of any kind has; its other columns are checked by the register's own type. */
export interface Entry {
  id: string
}

export type FormValues = Record<string, string | boolean>

export interface FieldChoice {
  value: string
  label: string
  tone?: Tone
  /** What tells it from another of the same name. */
  detail?: string
  /** Still named where it was chosen, and no longer offered. */
  isPast?: boolean
}

export interface RegisterField<Row> {
  /** The column that holds it. */
  key: keyof Row & string
  label: string
  /**
   * A short text unless told otherwise. "number" is a whole one, "moment" a day with its time ("wallTime" as the
   * clock on the wall shows it, in no zone), "tags" a list of
   * words, "money" an amount in the currency that `currency` names. "data" is stored as JSON, and `input` shows it.
   */
  kind?:
    | 'text'
    | 'long'
    | 'email'
    | 'number'
    | 'decimal'
    | 'money'
    | 'day'
    | 'time'
    | 'moment'
    | 'wallTime'
    | 'choice'
    | 'flag'
    | 'tags'
    | 'data'
  /** For a choice; a long list, such as thousands of people, gets a search. It stays the same list. */
  choices?: readonly FieldChoice[]
  /** What an entry says whose choice is not in the list: its own value where none is given. */
  lost?: string
  required?: boolean
  help?: string
  /** What stands in an empty text, as an example. */
  placeholder?: string
  /** The currency of an amount, or the column that names it. */
  currency?: string
  allowNegative?: boolean
  /** A number that counts nothing, such as a year, so that its thousands aren't set apart. */
  isPlain?: boolean
  /** What a new entry begins with. */
  initial?: string | boolean | (() => string)
  /** In a new entry, what choosing something in another field brings with it. */
  follows?: { key: keyof Row & string; as: (chosen: string) => string | undefined }
  /** The next new entry begins with what the last one had. */
  isKept?: boolean
  /** What an emptied field is stored as, where that isn't null. */
  blank?: string | number
  /** Takes the dialog's whole width. */
  isWide?: boolean
  /** Where it shows: in the list and the dialog unless told otherwise. "more" starts as a hidden column. */
  list?: boolean | 'more'
  /** "change" asks for it only once the entry is there, and "add" only until then. */
  form?: boolean | 'change' | 'add'
  /** Asked for only while the other values make it matter; it is stored empty otherwise. */
  when?: (values: FormValues) => boolean
  /** A mistake in what was typed. */
  check?: (value: string, values: FormValues) => string | undefined
  width?: number
  /** A look of its own in the list. */
  cell?: (row: Row) => ReactNode
  /** What the list sorts by, where a cell shows more than its column holds. */
  sortBy?: (row: Row) => number | string | null | undefined
  /** Where the list has no room for all columns, the lowest go first. */
  spare?: number
  /** A control of its own in the dialog. */
  input?: (props: {
    value: string
    onChange: (value: string) => void
    values: FormValues
  }) => ReactNode
}

export type Stamp = 'now' | 'today' | boolean | number | null

export interface RegisterStatus<Row> {
  label: string
  tone: Tone
  /** The verb that brings an entry here: "Approve". Without one, no menu offers it. */
  verb?: string
  icon?: Icon
  /** From which statuses; from any without it. */
  from?: readonly string[]
  /** What else must be so before it is offered. */
  when?: (row: Row) => boolean
  /**
   * The column that keeps when it came here, or several, each with what is written: this moment, today's day, or a
   * value. The database writes who and when wherever it knows the column.
   */
  stamps?: (keyof Row & string) | Partial<Record<keyof Row & string, Stamp>>
  /** What is asked before. */
  question?: string
  isDestructive?: boolean
}

/** How a kind of record is listed, entered and moved on, as data. What doesn't fit stays an ordinary screen. */
export interface Register<Row extends Entry> {
  /** Unique on the page, as the ids of its commands begin: "contact". */
  id: string
  /** One entry, in the singular: "contact". */
  noun: string
  plural?: string
  icon: Icon
  /** One line on what will be listed. */
  hint: string
  /** What `defineRecords` gives. */
  records: RegisterRecords<Row>
  /** The first one names the entry. */
  fields: readonly RegisterField<Row>[]
  statuses?: { column: keyof Row & string; values: Record<string, RegisterStatus<Row>> }
  /** What has to be as it was shown when somebody decides: `updated_at` where others can still change what they ask for. */
  decidedOn?: readonly (keyof Row & string)[]
  /** The status today, where a date decides it and not what is stored. */
  statusOf?: (row: Row) => string
  /** Too long to be read whole: it comes part by part, searched and sorted by the database. */
  isLong?: boolean
  /** Of a long list, only the entries with these values. */
  only?: Partial<Row>
  /** Rows with the same value stand together below their heading. */
  groups?: RowGroups<Row>
  /** Cards in place of a table. Each shows the status, and what can be done next, where it fits. */
  card?: (row: Row, status: ReactNode, next: Command[]) => ReactNode
  /** Further commands of a row, above those for editing and deleting. */
  actions?: (row: Row) => Command[]
  /** False for entries that are not this person's to change. */
  isOpen?: (row: Row) => boolean
  /** Whoever may not change an entry reads all of it with a press. */
  isReadable?: boolean
  /** False for what is written by itself, such as a log of what was done. */
  canAdd?: boolean
  /** False for what is only ever added to. */
  canChange?: boolean
  canRemove?: boolean
  /** What is lost with an entry. */
  removal?: string
  /** Said before the reason when an entry could not be added. */
  refusal?: string
}

export interface RegisterRecords<Row> {
  scope: string
  useList: (scopeId: string | null | undefined) => RecordList<Row>
  usePages?: (scopeId: string | null | undefined, wish: ListWish) => RecordPages<Row>
  // Parameters as methods: each register's own rows are narrower than any row.
  add(row: never): Promise<unknown>
  /** With what is expected of the entry, it is only changed as long as that is so. */
  update(change: never, expected?: never): Promise<unknown>
  /** In place of `update`, where two people may change one entry: with what its writer saw in these fields. */
  merge?(change: never, seen: never): Promise<unknown>
  remove: (id: string) => Promise<unknown>
}

/** Only gives the description back; the row's columns are known from its records. */
export const defineRegister = <Row extends Entry>(register: Register<Row>): Register<Row> =>
  register

export const pluralOf = ({ noun, plural }: { noun: string; plural?: string }) =>
  plural ?? `${noun}s`

const indexes = new WeakMap<readonly FieldChoice[], Map<string, FieldChoice>>()

/** One of thousands, found without looking through them for every row. */
export function choiceOf(choices: readonly FieldChoice[] | undefined, value: unknown) {
  if (!choices) return undefined
  const index = indexes.get(choices) ?? new Map(choices.map((one) => [one.value, one]))
  indexes.set(choices, index)
  return index.get(String(value))
}

/** A stored value as people read and search it. */
export const textOf = <Row>(row: Row, { key, choices, lost }: RegisterField<Row>): string =>
  choiceOf(choices, row[key])?.label ?? ((row[key] && lost) || String(row[key] ?? ''))

/** An entry as text, for its name in questions. */
export const nameOf = <Row extends Entry>({ fields, noun }: Register<Row>, row: Row): string =>
  (fields[0] && textOf(row, fields[0])) || `this ${noun}`

export const statusOf = <Row extends Entry>(register: Register<Row>, row: Row): string =>
  register.statusOf?.(row) ?? (register.statuses ? String(row[register.statuses.column] ?? '') : '')
