import { useMemo, useState } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { type OpenedTable, openTableFile } from '#core/tables/openTableFile.ts'
import type { MigrationKind } from '#lib/ledger/migration/kinds.ts'
import { joinBundles, parseMigrationFile } from '#lib/ledger/migration/parseFile.ts'
import { findMigrationSource } from '#lib/ledger/migration/sources.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'

/** A file with what the user said about it. */
export interface ChosenFile {
  id: number
  table: OpenedTable
  conventions: Conventions
  /** What its sheets hold, where that was said; all of them under "". */
  kinds: Readonly<Record<string, MigrationKind>>
  /** Why it can't be read. */
  failure?: string
}

let lastId = 0

/** The files of a move. What they hold follows from what is said about them, and is never stale. */
export function useMigrationFiles(sourceId: string) {
  const currency = useActiveCompany()?.base_currency
  const [files, setFiles] = useState<readonly ChosenFile[]>([])

  const parse = useMemo(() => {
    // A file is read again only when something about it changed.
    const known = new WeakMap<ChosenFile, ReturnType<typeof parseMigrationFile>>()
    return (file: ChosenFile) => {
      const parsed =
        known.get(file) ??
        parseMigrationFile(file.table, {
          sourceId,
          currency,
          decimal: file.conventions.decimal,
          dateOrder: file.conventions.dayOrder === 'month-first' ? 'mdy' : 'dmy',
          kindOf: (sheet) => file.kinds[sheet] ?? file.kinds[''],
        })
      known.set(file, parsed)
      return file.failure ? { ...parsed, errors: [file.failure] } : parsed
    }
  }, [sourceId, currency])
  const parsed = useMemo(() => files.map(parse), [files, parse])
  const bundle = useMemo(() => joinBundles(parsed.map((file) => file.bundle)), [parsed])

  return {
    files,
    parsed,
    bundle,
    /** The day of which the trial balance says it is. */
    balanceDay: parsed.map((file) => file.balanceDay).find(Boolean) ?? null,
    /** Reads further files, one after another, and says how many rows they hold. */
    add: async (chosen: readonly File[], kind?: MigrationKind): Promise<number> => {
      const added: ChosenFile[] = []
      const { dateOrder } = findMigrationSource(sourceId)
      const assumed = {
        decimal: '.',
        dayOrder: dateOrder === 'mdy' ? 'month-first' : 'day-first',
      } as const
      for (const file of chosen) {
        let failure: string | undefined
        const table = await openTableFile(file, { assumed: { dayOrder: assumed.dayOrder } }).catch(
          (cause): OpenedTable => {
            failure = `${file.name}: could not read file (${messageOf(cause)})`
            const conventions = { ...assumed, evidence: { decimal: {}, dayOrder: {} } }
            return { name: file.name, sheets: [], conventions }
          },
        )
        const { decimal, dayOrder } = table.conventions
        lastId += 1
        added.push({
          id: lastId,
          table,
          conventions: { decimal, dayOrder },
          kinds: kind ? { '': kind } : {},
          failure,
        })
      }
      setFiles((now) => [...now, ...added])
      return added
        .flatMap((file) => parse(file).units)
        .reduce((rows, { rowCount }) => rows + rowCount, 0)
    },
    change: (id: number, changed: Partial<Pick<ChosenFile, 'conventions' | 'kinds'>>) =>
      setFiles((now) => now.map((file) => (file.id === id ? { ...file, ...changed } : file))),
    remove: (id: number) => setFiles((now) => now.filter((file) => file.id !== id)),
    clear: () => setFiles([]),
  }
}

export type MigrationFiles = ReturnType<typeof useMigrationFiles>
