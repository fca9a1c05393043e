import { messageOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import type { Shareholder } from '../../records/shareholders.ts'
import type { StakeholderType } from '../stakeholderTypes.ts'
import {
  checkRowNumbers,
  formatImportSummary,
  type ImportCounts,
  type ImportIssue,
  type PasteImportRow,
} from './rosterPaste.ts'
import { changedByHolders, createHolder, deleteHolder, updateHolder } from './writeHolders.ts'

/** A pasted row, and the holder that it is merged into where it is one. */
export interface MatchedPasteRow extends PasteImportRow {
  holder?: Shareholder
}

export interface ImportReport extends ImportCounts {
  selected: number
  issues: ImportIssue[]
}

type Prior = Pick<Shareholder, 'id' | 'email' | 'type' | 'shares'> & { invested_amount: number }

const keyOf = (companyId: string) => `sharewick:lastImport:${companyId}`

/** The type of someone whose row names none: funds and firms by their names, others by what they paid. */
export function inferType({ name, invested_amount: invested }: PasteImportRow): StakeholderType {
  if (/\b(ventures?|capital|funds?|partners)\b/i.test(name)) return 'vc'
  if (/\b(inc|llc|ltd|limited|gmbh|corp|trust|holdings?)\b\.?/i.test(name)) return 'entity'
  return invested ? 'angel' : 'founder'
}

/** What merging a row changes: an empty cell leaves what is stored. */
function mergedValues(row: PasteImportRow, holder: Shareholder, shares: number, invested: number) {
  const values = {
    email: row.email ?? holder.email,
    type: row.type ?? holder.type,
    shares: row.shares === null ? Number(holder.shares) : shares,
    invested_amount: row.invested_amount === null ? Number(holder.invested_amount ?? 0) : invested,
  }
  const isChanged =
    values.email !== (holder.email ?? null) ||
    values.type !== holder.type ||
    values.shares !== Number(holder.shares) ||
    values.invested_amount !== Number(holder.invested_amount ?? 0)
  return isChanged ? values : undefined
}

export const displayText = ({ name, email, shares }: PasteImportRow) =>
  `${name}${email ? ` <${email}>` : ''}${shares ? ` · ${shares} shares` : ''}`

interface PasteCommit {
  companyId: string
  rows: readonly MatchedPasteRow[]
  /** For new holders; null for none. */
  shareClassId: string | null
  onProgress: (done: number) => void
}

/** Writes the selected rows one by one, and offers to take all of it back for a while. */
export async function commitPasteRows({
  companyId,
  rows,
  shareClassId,
  onProgress,
}: PasteCommit): Promise<ImportReport> {
  const named = rows.filter(({ name }) => name.trim())
  const created: string[] = []
  const updated: Prior[] = []
  const issues: ImportIssue[] = []
  let unchanged = 0

  await write({
    run: async () => {
      for (const [index, row] of named.entries()) {
        const [line, raw] = [index + 1, displayText(row)]
        const { ok, sharesNum, investedNum, errors } = checkRowNumbers(row, line, raw)
        issues.push(...errors)
        if (!ok) continue
        try {
          const { holder } = row
          const changed = holder && mergedValues(row, holder, sharesNum, investedNum)
          if (holder && !changed) unchanged += 1
          else if (holder && changed) {
            await updateHolder(holder.id, changed)
            const { id, email, type, shares, invested_amount: invested } = holder
            updated.push({ id, email, type, shares, invested_amount: Number(invested ?? 0) })
          } else {
            created.push(
              await createHolder({
                company_id: companyId,
                name: row.name.trim(),
                email: row.email,
                type: row.type ?? inferType(row),
                shares: sharesNum,
                invested_amount: investedNum,
                share_class_id: shareClassId,
                notes: row.notes,
              }),
            )
          }
        } catch (error) {
          issues.push({ line, raw, reason: messageOf(error) || 'Database error' })
        }
        onProgress(created.length + updated.length)
      }
    },
    changes: changedByHolders,
    untilShown: true,
  })

  const counts = {
    created: created.length,
    updated: updated.length,
    skippedNoChange: unchanged,
    skippedUnnamed: rows.length - named.length,
    failed: issues.length,
  }
  const summary = formatImportSummary(counts)
  if (created.length + updated.length > 0) {
    keep(companyId, { ids: created, updates: updated, ts: Date.now() })
    toast.success(`Import complete — ${summary}`, {
      duration: 12_000,
      action: { label: 'Undo', onClick: undoOnce(companyId, created, updated) },
    })
  } else if (issues.length > 0) toast.error(`Import failed — ${summary}`)
  else toast.message(`No changes applied — ${summary}`)
  return { selected: rows.length, ...counts, issues }
}

function keep(companyId: string, last: object) {
  try {
    sessionStorage.setItem(keyOf(companyId), JSON.stringify(last))
  } catch {
    // Without room for it, the toast can still undo.
  }
}

function undoOnce(companyId: string, created: readonly string[], updated: readonly Prior[]) {
  let isUndone = false
  return () => {
    if (isUndone) return
    isUndone = true
    void undoLastImport(companyId, created, updated)
  }
}

/** Gives merged holders their old values back, and takes the new ones away. */
async function undoLastImport(
  companyId: string,
  created: readonly string[],
  updated: readonly Prior[],
): Promise<void> {
  const total = created.length + updated.length
  const waiting = toast.loading(`Reverting ${plural(total, 'change')}…`)
  let failed = 0
  await write({
    run: async () => {
      const count = () => {
        failed += 1
      }
      for (const { id, ...values } of updated) await updateHolder(id, values).catch(count)
      for (const id of created) await deleteHolder(id).catch(count)
    },
    changes: changedByHolders,
  })
  toast.dismiss(waiting)
  if (failed === 0) toast.success(`Reverted ${plural(total, 'change')}`)
  else toast.error(`Reverted ${total - failed} of ${total} · ${failed} failed`)
  try {
    sessionStorage.removeItem(keyOf(companyId))
  } catch {
    // It ends with the session anyway.
  }
}
