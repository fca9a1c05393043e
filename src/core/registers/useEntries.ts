import type { ListWish, RecordPages } from '#core/data/records.ts'
import type { Sort } from '#core/ui/DataTable.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { matchesSearch } from '#lib/text.ts'
import type { Entry, Register } from './register.ts'

interface Choice {
  search: string
  status: string
  sort: Sort | undefined
}

/** Of thousands of people who fit a search, the entries of so many are found. */
const mostValues = 50

const noPages = (): RecordPages<never> => {
  throw new Error('These records can only be read whole.')
}
const noWish: ListWish = {}

/** A register's entries: all of them, or of a long list those that are asked for. */
export function useEntries<Row extends Entry>(
  register: Register<Row>,
  scopeId: string | undefined,
  { search, status, sort }: Choice,
): Pick<RecordPages<Row>, 'query' | 'readOn'> {
  const { records, isLong, only, statuses } = register
  const text = useSettled(search)
  const wish: ListWish = {
    sort,
    only: { ...only, ...(status && statuses && { [statuses.column]: status }) },
    ...(text.trim() && { search: searchFor(register, text) }),
  }
  // Which of the two a register uses never changes.
  const useRows = isLong ? (records.usePages ?? noPages) : records.useList
  return useRows(scopeId, isLong ? wish : noWish)
}

/** The columns that hold texts, and of those that hold choices the ones whose names fit. */
function searchFor<Row extends Entry>({ fields }: Register<Row>, text: string): ListWish['search'] {
  const isText = ({ kind = 'text' }: (typeof fields)[number]) => /^(text|long|email)$/.test(kind)
  const chosen = fields.flatMap(({ key, choices }) => {
    const fitting = choices?.filter(({ label }) => matchesSearch(text, [label])) ?? []
    return fitting.length > 0 ? [[key, fitting.slice(0, mostValues).map(({ value }) => value)]] : []
  })
  return {
    text,
    columns: fields.filter(isText).map(({ key }) => key),
    values: Object.fromEntries(chosen),
  }
}
