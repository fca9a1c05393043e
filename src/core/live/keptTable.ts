import type { SupabaseClient } from '@supabase/supabase-js'
import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { readAll } from '#core/data/readAll.ts'
import { windowId } from './deviceQueue.ts'
import { type Fields, type KeptRow, packed } from './keptChange.ts'
import type { KeptListKind } from './listKind.ts'
import { readOutcome } from './readOutcome.ts'

type Column<T extends TableName> = keyof Row<T> & string

interface KeptTableOptions<T extends TableName> {
  table: T
  /** The column that says whose rows they are, as `app.keep_list` has it. */
  scope: Column<T>
  /** What people write. A new row brings them all, so that it can be shown before it is stored. */
  fields: readonly Column<T>[]
  /** Those of which the later value stands, whoever wrote it, such as a place in an order. */
  latestWins?: readonly Column<T>[]
  order: (a: Row<T>, b: Row<T>) => number
  /** What people call a row; its title or name unless told otherwise. */
  nameOf?: (row: Row<T>) => string | null | undefined
}

const usualName = (row: object): string | undefined => {
  const { title, name, subject, label } = row as Record<string, unknown>
  const found = [title, name, subject, label].find((text) => typeof text === 'string' && text)
  return found as string | undefined
}

/** A plain table as a kept list. */
export function keptTable<T extends TableName>({
  table,
  scope: scopeColumn,
  fields,
  latestWins = [],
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
    isCompletedByServer: true,
    mostByIds: 500,
    order: (a, b) => order(a, b) || byId(a, b),
    nameOf: (row) => nameOf(row) ?? undefined,
    fieldOf: (row, field) => (row as unknown as Fields)[field],
    patch: (row, changed) => ({ ...row, ...changed }),
    fieldsOf: (row) => Object.fromEntries(fields.map((field) => [field, row[field] ?? null])),
    read: (scope, ids) =>
      ids
        ? inParts<Kept>([...ids], (part) => ofScope(scope).in('id', part))
        : readAll<Kept>((from, to) => ofScope(scope).order('id').range(from, to)),
    async send(scope, waiting, userId) {
      const { id, change, before } = packed(waiting)
      const answer = await callDatabase('change_kept_rows', {
        p_list: table,
        p_scope: scope,
        p_change_id: id,
        p_change: { ...change, before } as never,
        p_author: userId,
        p_writer: windowId,
      })
      return readOutcome(answer)
    },
  }
}
