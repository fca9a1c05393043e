import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { toast } from '#core/ui/toast.tsx'
import {
  type DatabaseProperty,
  type DatabaseRow,
  optionOf,
  rowPlaces,
} from '#lib/databases/model.ts'
import type { ValidationResult } from '#lib/databases/validation.ts'
import { readList, readObject } from '#lib/read.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { openChecker } from './openChecker.ts'

export interface CellChecks extends ValidationResult {
  /** Columns whose patterns took too long, and aren't applied. */
  slowColumns: readonly string[]
}

const none: CellChecks = {
  errorMap: new Map(),
  totalErrors: 0,
  errorCellCount: 0,
  slowColumns: [],
}

/** The latest findings by table: the grid looks for them, and the status bar shows them too. */
const found = new Map<string, CellChecks>()
const listeners = new Set<() => void>()

function publish(databaseId: string, checks: CellChecks): void {
  if ((found.get(databaseId) ?? none) === checks) return
  if (checks === none) found.delete(databaseId)
  else found.set(databaseId, checks)
  for (const listener of listeners) listener()
}

export const useColumnValidation = (databaseId: string): CellChecks =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    () => found.get(databaseId) ?? none,
  )

const rulesOf = (property: DatabaseProperty) =>
  readList(readObject(optionOf(property, 'validation')).rules).map(readObject)

const isActive = (property: DatabaseProperty) =>
  rulesOf(property).some(({ enabled }) => enabled === true)

const isPattern = ({ type }: Record<string, unknown>) => type === 'regex'

const withoutPatterns = (property: DatabaseProperty): DatabaseProperty => ({
  ...property,
  options: { validation: { rules: rulesOf(property).filter((rule) => !isPattern(rule)) } },
})

/** The checked columns' cells alone: all others needn't travel to the worker. */
const checkedCells = (rows: readonly DatabaseRow[], ids: readonly string[]): DatabaseRow[] =>
  rows.map(({ id, data }) => {
    const cells = data as Record<string, unknown>
    return { id, data: Object.fromEntries(ids.map((column) => [column, cells[column]])) }
  })

const isSame = (
  one: readonly DatabaseRow[],
  other: readonly DatabaseRow[],
  ids: readonly string[],
) =>
  one.length === other.length &&
  one.every(({ id, data }, index) => {
    const next = other[index]!
    const [held, cells] = [data, next.data] as Record<string, unknown>[]
    return id === next.id && ids.every((column) => held![column] === cells![column])
  })

/** In strict columns a mistake is told when it is made, not only marked. */
function warnOfNew(
  before: ValidationResult,
  { errorMap }: ValidationResult,
  ruled: readonly DatabaseProperty[],
  rows: readonly DatabaseRow[],
): void {
  const strict = new Map(
    ruled
      .filter((property) => readObject(optionOf(property, 'validation')).strict === true)
      .map(({ id, name }) => [id, name]),
  )
  const added = [...errorMap]
    .filter(([key]) => !before.errorMap.has(key))
    .flatMap(([, [error]]) => (error && strict.has(error.colId) ? error : []))
  const first = added[0]
  if (!first) return
  const row = (rowPlaces(rows).get(first.rowId) ?? 0) + 1
  toast.warning(`${strict.get(first.colId)}, row ${row}: ${first.message}`, {
    id: 'gridmere-rules',
    description:
      added.length > 1
        ? `Other cells changed with it break their rules too: ${added.length - 1}.`
        : undefined,
  })
}

/** Checks the open tab whenever a cell with rules changes. One part of the screen does it for all. */
export function useCheckedCells(): CellChecks {
  const { data, databaseId } = useSheet()
  const { properties, rows } = data
  const key = JSON.stringify(
    properties.filter(isActive).map(({ id, name, type, options }) => ({
      id,
      name,
      type,
      options: { validation: readObject(options).validation },
    })),
  )
  const ruled = useMemo(() => JSON.parse(key) as DatabaseProperty[], [key])
  const checker = useRef<ReturnType<typeof openChecker>>(undefined)
  const last = useRef<{ ruled: unknown; cells: DatabaseRow[] }>(undefined)
  useEffect(
    () => () => {
      checker.current?.stop()
      checker.current = undefined
      last.current = undefined
    },
    [],
  )

  useEffect(() => {
    if (!ruled.length) {
      last.current = undefined
      return publish(databaseId, none)
    }
    const ids = ruled.map(({ id }) => id)
    const cells = checkedCells(rows, ids)
    if (last.current?.ruled === ruled && isSame(last.current.cells, cells, ids)) return
    const before = last.current?.ruled === ruled ? found.get(databaseId) : undefined
    const run = { ruled, cells }
    last.current = run
    checker.current ??= openChecker()
    const { check } = checker.current
    const isLatest = () => last.current === run
    const work = async () => {
      const result = await check({ properties: ruled, rows: cells })
      if (!isLatest()) return
      if (result) {
        if (before) warnOfNew(before, result, ruled, cells)
        return publish(databaseId, { ...result, slowColumns: [] })
      }
      const slow = ruled.filter((property) => rulesOf(property).some(isPattern))
      const others = await check({ properties: ruled.map(withoutPatterns), rows: cells })
      if (others && isLatest()) {
        publish(databaseId, { ...others, slowColumns: slow.map(({ name }) => name) })
      }
    }
    work().catch((error) => console.error('Failed to check the cells:', error))
  }, [databaseId, ruled, rows])
  return useColumnValidation(databaseId)
}
