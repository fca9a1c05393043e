import { useEffect, useMemo, useRef, useState } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import { type Cell, textOf } from '#lib/tables/cells.ts'
import { columnKind } from '#lib/tables/columnKind.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import {
  type ColumnMatch,
  findHeaderRow,
  matchColumns,
  type TableField,
} from '#lib/tables/fields.ts'
import { type ReadRecords, type RecordReading, readRecords } from '#lib/tables/records.ts'
import { type OpenedTable, openTableFile } from './openTableFile.ts'

export interface Reading {
  name: string
  done: number
  /** 0 while nobody knows how many rows there are. */
  total: number
}

/**
 * The file that is being read: its progress, the table it holds or why it can't be read. Opening
 * another one, or leaving the screen, stops it.
 */
export function useTableFile() {
  const { isMonthFirst } = useNotation()
  const [table, setTable] = useState<OpenedTable>()
  const [reading, setReading] = useState<Reading>()
  const [failure, setFailure] = useState<string>()
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])

  const close = () => {
    running.current?.abort()
    setTable(undefined)
    setReading(undefined)
    setFailure(undefined)
  }
  const open = async (file: File): Promise<OpenedTable | undefined> => {
    close()
    const controller = new AbortController()
    running.current = controller
    const { signal } = controller
    const follow = (done: number, total: number) =>
      signal.aborted || setReading({ name: file.name, done, total })
    follow(0, 0)
    try {
      const opened = await openTableFile(file, {
        // Where the file leaves it open. Of one with decimal commas, nobody believes that months come first.
        ...(!isMonthFirst && { assumed: { dayOrder: 'day-first' } }),
        onProgress: follow,
        signal,
      })
      if (signal.aborted) return
      setTable(opened)
      return opened
    } catch (error) {
      if (!signal.aborted) setFailure(error instanceof Error ? error.message : String(error))
    } finally {
      if (!signal.aborted) setReading(undefined)
    }
  }
  return { table, reading, failure, open, close }
}

/** Tens of thousands of rows are read in parts, so that the window answers in between. */
const atOnce = 4000

/** The records of a sheet; nothing while they are being read. */
function useRecords<Field extends TableField>(
  rows: Cell[][] | undefined,
  how: RecordReading<Field>,
): ReadRecords<Field> | undefined {
  const [read, setRead] = useState<{ how: RecordReading<Field> } & ReadRecords<Field>>()
  useEffect(() => {
    if (!rows) return
    const records: ReadRecords<Field>['records'] = []
    const problems: ReadRecords<Field>['problems'] = []
    let next = 0
    const readPart = (from: number) => {
      const to = Math.min(from + atOnce, rows.length)
      const part = readRecords(rows, how, [from, to])
      records.push(...part.records)
      problems.push(...part.problems)
      if (to < rows.length) next = window.setTimeout(readPart, 0, to)
      else setRead({ how, records, problems })
    }
    readPart(how.headerRow + 1)
    return () => clearTimeout(next)
  }, [rows, how])
  return read?.how === how ? read : undefined
}

interface Choices {
  sheet: number
  match: ColumnMatch
  conventions: Partial<Conventions>
}

/** Everything between a dropped file and the records that it holds, for a dialog of these steps. */
export function useTableImport<const Field extends TableField>(fields: readonly Field[]) {
  const file = useTableFile()
  const [choices, setChoices] = useState<Choices>({ sheet: 0, match: {}, conventions: {} })
  const { table } = file
  const rows = table?.sheets[choices.sheet]?.rows
  const headerRow = useMemo(() => (rows ? findHeaderRow(rows, fields) : 0), [rows, fields])
  const headers = useMemo(() => rows?.[headerRow]?.map(textOf) ?? [], [rows, headerRow])

  const chooseSheet = (sheet: number, from = table) => {
    const cells = from?.sheets[sheet]?.rows ?? []
    const names = cells[findHeaderRow(cells, fields)]?.map(textOf) ?? []
    setChoices({ sheet, match: matchColumns(names, fields), conventions: {} })
  }
  const conventions = useMemo(
    (): Conventions => ({
      decimal: choices.conventions.decimal ?? table?.conventions.decimal ?? '.',
      dayOrder: choices.conventions.dayOrder ?? table?.conventions.dayOrder ?? 'month-first',
    }),
    [choices.conventions, table],
  )
  const missing = fields.filter(
    ({ key, required }) => required && typeof choices.match[key] !== 'number',
  )
  const how = useMemo(
    () => ({ fields, match: choices.match, conventions, headerRow }),
    [fields, choices.match, conventions, headerRow],
  )

  return {
    ...file,
    fields,
    open: async (chosen: File) => {
      const opened = await file.open(chosen)
      // The first sheet may be a cover.
      const filled = opened?.sheets.findIndex((sheet) => sheet.rows.length > 1) ?? 0
      if (opened) chooseSheet(Math.max(filled, 0), opened)
      return opened
    },
    sheet: choices.sheet,
    chooseSheet: (sheet: number) => chooseSheet(sheet),
    headers,
    /** What the first filled cells of a column show. */
    sampleOf: (column: number) => {
      const below = rows?.slice(headerRow + 1, headerRow + 200) ?? []
      return below.map((row) => textOf(row[column])).find(Boolean)
    },
    kindOf: (column: number) =>
      columnKind(rows?.slice(headerRow + 1).map((row) => row[column]) ?? [], conventions),
    match: choices.match,
    setMatch: (key: string, column: number | null) =>
      setChoices((now) => ({ ...now, match: { ...now.match, [key]: column } })),
    conventions,
    setConventions: (changed: Partial<Conventions>) =>
      setChoices((now) => ({ ...now, conventions: { ...now.conventions, ...changed } })),
    /** Required fields without a column. */
    missing,
    /** Nothing while the rows are being read. */
    read: useRecords(rows, how),
  }
}
