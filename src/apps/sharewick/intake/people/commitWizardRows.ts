import { messageOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { sum } from '#lib/number.ts'
import type { AddedShares } from '../../records/askAboutAuthorized.tsx'
import type { Shareholder } from '../../records/shareholders.ts'
import { addClasses, type RosterClass } from './newClasses.ts'
import {
  classIdOf,
  diffRowWithShareholder,
  numberIn,
  type RosterPreviewRow,
} from './previewRows.ts'
import { changedByHolders, createHolders, updateHolder } from './writeHolders.ts'

export interface WizardResult {
  created: number
  updated: number
  skipped: number
  unchanged: number
  /** Why a row wasn't written, by its id. */
  failures: Map<string, string>
}

interface WizardCommit {
  companyId: string
  /** The selected rows. */
  rows: readonly RosterPreviewRow[]
  shareholders: readonly Shareholder[]
  shareClasses: readonly RosterClass[]
  /** Those of the classes that come with the rows. */
  newClasses?: readonly RosterClass[]
  onProgress: (done: number) => void
  /** Asked before each row; the others then stay for later. */
  isStopped?: () => boolean
}

const summaryOf = ({ created, updated, skipped, unchanged }: WizardResult) => {
  const parts = [
    [created, 'created'],
    [updated, 'updated'],
    [skipped, 'skipped'],
    [unchanged, 'unchanged'],
  ].flatMap(([count, word]) => (count ? [`${count} ${word}`] : []))
  return parts.length > 0 ? `Import complete · ${parts.join(', ')}` : ''
}

/** What the rows add to each class. */
export const newSharesOf = (
  rows: readonly RosterPreviewRow[],
  shareholders: readonly Shareholder[],
): AddedShares[] => {
  const stored = new Map(shareholders.map((holder) => [holder.id, holder.shares]))
  const written = rows.filter(({ rowAction }) => rowAction !== 'skip')
  return [...Map.groupBy(written, classIdOf)].map(([classId, own]) => ({
    classId,
    shares: sum(
      own.map((row) => {
        const before = row.rowAction === 'update' ? stored.get(row.matchedId ?? '') : 0
        return numberIn(row.shares) - (before ?? 0)
      }),
    ),
  }))
}

/** Rows that are written in one request: few enough that people see it move, and can stop it. */
const partOf = (count: number) => Math.min(250, Math.max(1, Math.ceil(count / 40)))

/**
 * Writes the rows in parts. Where a part is refused, its rows are written one by one, so that one that
 * fails leaves the others alone and is told with its reason.
 */
export const commitWizardRows = ({
  companyId,
  rows,
  shareholders,
  shareClasses,
  newClasses = [],
  onProgress,
  isStopped = () => false,
}: WizardCommit) =>
  write<WizardResult>({
    run: async () => {
      await addClasses(companyId, newClasses)
      const stored = new Map(shareholders.map((holder) => [holder.id, holder]))
      const failures: WizardResult['failures'] = new Map()
      const result = { created: 0, updated: 0, skipped: 0, unchanged: 0, failures }

      const valuesOf = (row: RosterPreviewRow) => ({
        name: row.name.trim(),
        email: row.email.trim() || null,
        type: row.type,
        shares: numberIn(row.shares),
        share_class_id: classIdOf(row),
        invested_amount: numberIn(row.invested),
      })
      const holderOf = (row: RosterPreviewRow) =>
        row.rowAction === 'update' ? stored.get(row.matchedId ?? '') : undefined
      const newRow = (row: RosterPreviewRow) => ({
        company_id: companyId,
        ...valuesOf(row),
        notes: `Imported from ${row.source}`,
      })
      const attempt = async (row: RosterPreviewRow, work: () => Promise<unknown>) => {
        try {
          await work()
          return 1
        } catch (error) {
          failures.set(row.id, messageOf(error))
          return 0
        }
      }
      const createAll = async (part: readonly RosterPreviewRow[]) => {
        if (part.length > 1) {
          try {
            await createHolders(part.map(newRow))
            result.created += part.length
            return
          } catch {
            // One of them is refused; the others needn't be.
          }
        }
        for (const row of part) {
          result.created += await attempt(row, () => createHolders([newRow(row)]))
        }
      }

      const size = partOf(rows.length)
      for (let start = 0; start < rows.length; start += size) {
        const part = rows.slice(start, start + size)
        if (isStopped()) {
          for (const row of part) failures.set(row.id, 'Stopped before this row')
          continue
        }
        const written = part.filter((row) => row.rowAction !== 'skip')
        result.skipped += part.length - written.length
        await createAll(written.filter((row) => !holderOf(row)))
        const updates = written.flatMap((row) => {
          const holder = holderOf(row)
          return holder ? [{ row, holder }] : []
        })
        const changed = updates.filter(
          ({ row, holder }) => diffRowWithShareholder(row, holder, shareClasses).length > 0,
        )
        result.unchanged += updates.length - changed.length
        const done = await Promise.all(
          changed.map(({ row, holder }) =>
            attempt(row, () => updateHolder(holder.id, valuesOf(row))),
          ),
        )
        result.updated += sum(done)
        onProgress(start + part.length)
      }
      return result
    },
    changes: changedByHolders,
    success: summaryOf,
    untilShown: true,
  })
