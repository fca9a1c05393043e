import type { Json } from '#lib/database.generated.ts'
import type { FormLine } from '#lib/ledger/journal.ts'
import { toNumber } from '#lib/number.ts'
import { readFilled, readList, readObject } from '#lib/read.ts'

const ties = ['contact_id', 'project_id', 'class_id', 'cost_center_id', 'location_id'] as const

/** Lines that a template or schedule keeps, as the form has them. */
export const toFormLines = (stored: unknown): FormLine[] =>
  readList(stored).map((entry) => {
    const line = readObject(entry)
    return {
      _key: crypto.randomUUID(),
      account_id: readFilled(line.account_id) ?? null,
      description: readFilled(line.description) ?? null,
      debit: toNumber(line.debit),
      credit: toNumber(line.credit),
      ...Object.fromEntries(ties.map((key) => [key, readFilled(line[key]) ?? null])),
    }
  })

export const toStoredLines = (lines: readonly FormLine[]) =>
  lines.map(({ _key, ...line }) => line) as unknown as Json
