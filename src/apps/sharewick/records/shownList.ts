import { useQuery } from '@tanstack/react-query'
import type { TableName } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import type { RecordList } from '#core/data/records.ts'

interface Pages<Item> {
  order: (column: 'id') => {
    range: (
      from: number,
      to: number,
    ) => {
      abortSignal: (signal: AbortSignal) => PromiseLike<{ data: Item[] | null; error: unknown }>
    }
  }
}

interface ShownList<Item> {
  key: string
  tables: TableName[]
  read: (companyId: string) => Pages<Item>
}

const none: never[] = []

/** The list of records that a function shows, as much of each as the caller may see. */
export const shownList =
  <Item>({ key, tables, read }: ShownList<Item>) =>
  (companyId: string | null | undefined) =>
    tableQuery<Item[]>({
      key: [key, companyId ?? null],
      tables,
      enabled: Boolean(companyId),
      read: (signal) =>
        readAll((from, to) => read(companyId!).order('id').range(from, to).abortSignal(signal)),
    })

export function useShownList<Item>(
  list: ReturnType<ReturnType<typeof shownList<Item>>>,
): RecordList<Item> {
  const query = useQuery(list)
  return { rows: query.data ?? none, isLoading: query.isLoading, query }
}
