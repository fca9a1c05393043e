import type { SupabaseClient } from '@supabase/supabase-js'
import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { orderKey, pathOf, readPart, withPart } from '#lib/jsonParts.ts'
import { windowId } from './deviceQueue.ts'
import { type FieldRules, groupOf, merging } from './fieldRules.ts'
import { type KeptRow, packed, type Waiting } from './keptChange.ts'
import type { KeptListKind } from './listKind.ts'
import { readOutcome } from './readOutcome.ts'

type Column<T extends TableName> = keyof Row<T> & string

/** A column, or a part of one. */
type FieldName<T extends TableName> = Column<T> | `${Column<T>}.${string}`

interface KeptTableOptions<T extends TableName> {
  table: T
  /** The column that says whose rows they are, as `app.keep_list` has it. */
  scope: Column<T>
  /** What people write. A new row brings them all, so that it can be shown before it is stored. */
  fields: readonly Column<T>[]
  /** Those of which the later value stands, whoever wrote it, such as a place in an order. */
  latestWins?: readonly FieldName<T>[]
  /**
   * Those of which a colleague's stands who wrote since, such as the place and the size of a drawn element: whoever
   * returns from the train doesn't scatter what the others arranged.
   */
  givesWay?: readonly FieldName<T>[]
  /**
   * Those that are only true with each other, as a text and its approval are, or the options of a question and their
   * keys: stored together, or asked about.
   */
  together?: readonly (readonly FieldName<T>[])[]
  /**
   * JSON columns that are merged by their parts, and how many steps down: 1 for the keys of an object, 2 for the
   * fields of the items in a list, which are known by their `id`. They are written as a whole, or a part alone under
   * its name (`partName('settings', 'colour')`); so the options here name them, too: "elements.*.text".
   */
  parts?: Partial<Record<Column<T>, number>>
  /** Texts in which two people may write at once: they are merged word by word. */
  texts?: readonly FieldName<T>[]
  /** Lists whose places mean something, as the points of a line do. Any other list is merged as a set. */
  ordered?: readonly FieldName<T>[]
  /** The time of deletion, where rows are only hidden and can come back. */
  hiddenBy?: Column<T>
  order: (a: Row<T>, b: Row<T>) => number
  /** What people call a row; its title or name unless told otherwise. */
  nameOf?: (row: Row<T>) => string | null | undefined
}

/** Every field that a change writes or looks at. */
const namesIn = ({ change, before }: Waiting): string[] => [
  ...new Set([...(change.changed?.values() ?? []), ...before.values()].flatMap(Object.keys)),
]

/** What stands or falls together of these fields, each group once. */
const groupsOf = (rules: FieldRules, names: readonly string[]) => {
  const groups = names.map((name) => groupOf(rules, name)).filter(({ length }) => length > 0)
  return [...new Map(groups.map((group) => [group[0], group])).values()]
}

const isOrder = (field: string) => field.endsWith(`.${orderKey}`)

const usualName = (row: object): string | undefined => {
  const { title, name, subject, label } = row as Record<string, unknown>
  const found = [title, name, subject, label].find((text) => typeof text === 'string' && text)
  return found as string | undefined
}

interface KeptRowsAnswer {
  columns: string[]
  rows: unknown[][]
  is_last: boolean
}

/** Some thousand rows with each answer: by the thousand, as tables are read otherwise, a long list takes seconds. */
async function readWhole<Kept extends KeptRow>(list: string, scopeColumn: string, scope: string) {
  const found: Kept[] = []
  for (;;) {
    const { columns, rows, is_last } = (await callDatabase('read_kept_rows', {
      p_list: list,
      p_scope: scope,
      ...(found.length && { p_after: found.at(-1)!.id }),
    })) as unknown as KeptRowsAnswer
    for (const values of rows) {
      const row: Record<string, unknown> = { [scopeColumn]: scope }
      columns.forEach((column, i) => {
        row[column] = values[i]
      })
      found.push(row as unknown as Kept)
    }
    if (is_last) return found
  }
}

/** A plain table as a kept list. */
export function keptTable<T extends TableName>({
  table,
  scope: scopeColumn,
  fields,
  latestWins = [],
  givesWay = [],
  together = [],
  parts = {},
  texts = [],
  ordered = [],
  hiddenBy,
  order,
  nameOf = usualName,
}: KeptTableOptions<T>): KeptListKind<Row<T> & KeptRow> {
  type Kept = Row<T> & KeptRow
  const ofScope = (scope: string) =>
    (supabase as unknown as SupabaseClient)
      .from(table)
      .select()
      .eq(scopeColumn as string, scope)
  const byId = (a: KeptRow, b: KeptRow) => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0)
  return {
    table,
    latestWins,
    givesWay,
    together,
    parts: parts as Record<string, number>,
    merge: merging(texts, ordered),
    hiddenBy,
    isCompletedByServer: true,
    mostByIds: 500,
    order: (a, b) => order(a, b) || byId(a, b),
    nameOf: (row) => nameOf(row) ?? undefined,
    fieldOf: (row, field) => readPart(row, pathOf(field)),
    patch(row, changed) {
      const next: Record<string, unknown> = { ...row }
      // An item is there before its place is.
      const names = Object.keys(changed).sort((a, b) => Number(isOrder(a)) - Number(isOrder(b)))
      for (const name of names) {
        const [column, ...path] = pathOf(name) as [string, ...string[]]
        next[column] = path.length ? withPart(next[column], path, changed[name]) : changed[name]
      }
      return next as unknown as Kept
    },
    fieldsOf: (row) => Object.fromEntries(fields.map((field) => [field, row[field] ?? null])),
    read: (scope, ids) =>
      ids
        ? inParts<Kept>([...ids], (part) => ofScope(scope).in('id', part))
        : readWhole<Kept>(table, scopeColumn, scope),
    async send(scope, waiting, userId) {
      const { id, change, before, isOne } = packed(waiting)
      const names = namesIn(waiting)
      const groups = isOne ? [names] : groupsOf({ latestWins, together }, names)
      const answer = await callDatabase('change_kept_rows', {
        p_list: table,
        p_scope: scope,
        p_change_id: id,
        p_change: {
          ...change,
          before,
          ...(groups.length && { together: groups }),
          is_undo: waiting.isUndo,
        } as never,
        p_author: userId,
        p_writer: windowId,
      })
      return readOutcome(answer)
    },
  }
}
