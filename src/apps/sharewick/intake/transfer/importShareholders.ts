import { sum } from '#lib/number.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import { askAboutNewShares, type Shareholder } from '../../records/shareholders.ts'
import { holderHeaders } from '../holderHeaders.ts'
import { recordedHoldingFinder, type Sameness, shareClassFinder } from '../sameHolding.ts'
import { isStakeholderType, type StakeholderType } from '../stakeholderTypes.ts'
import { isTotalLine, refusedAmount, refusedCount, shareWord } from '../tableLimits.ts'
import { importRecords } from './importRecords.ts'

/** What a list of shareholders is read for. */
export const shareholderImportFields = [
  {
    key: 'name',
    label: 'Name',
    required: 'column',
    headers: holderHeaders.name,
    check: (name: string) => (isTotalLine(name) ? 'This line is a total' : undefined),
  },
  { key: 'email', label: 'Email', headers: holderHeaders.email },
  {
    key: 'type',
    label: 'Type (founder/angel/vc/employee/advisor/entity)',
    headers: ['Type', ...holderHeaders.type],
  },
  {
    key: 'shares',
    label: 'Shares',
    kind: 'number',
    required: 'column',
    headers: holderHeaders.shares,
    unit: shareWord,
    check: refusedCount,
  },
  {
    key: 'invested_amount',
    label: 'Invested Amount',
    kind: 'number',
    headers: ['Invested', ...holderHeaders.invested],
    check: refusedAmount,
  },
  {
    key: 'share_class',
    label: 'Share class',
    headers: holderHeaders.shareClass,
  },
  { key: 'notes', label: 'Notes', headers: ['Comment', 'Comments'] },
  {
    key: 'archived',
    label: 'Archived at',
    // Their shares would count again.
    check: () => 'This shareholder was archived',
  },
] as const

/** The same, for a company whose amounts are in this currency: those in another one are refused. */
export const fieldsIn = rememberLast(
  (currency: string) =>
    shareholderImportFields.map((field) =>
      field.key === 'invested_amount' ? { ...field, currency } : field,
    ) as unknown as typeof shareholderImportFields,
)

export type ShareholderRecord = TableRecord<(typeof shareholderImportFields)[number]>

/** What the user says about a row: another type, or whether it is someone the company has. */
export interface RowChoice {
  type?: StakeholderType
  is?: 'same' | 'new'
}
export type RowChoices = ReadonlyMap<number, RowChoice>

/** An unknown type counts as an employee; the preview shows it and lets people change it. */
export function typeOfRow(
  { row, values }: ShareholderRecord,
  choices: RowChoices,
): StakeholderType {
  const type = values.type.toLowerCase()
  return choices.get(row)?.type ?? (isStakeholderType(type) ? type : 'employee')
}

export type KnownRow = Sameness<Shareholder> & {
  /** The company's class that the row names. */
  classId?: string
}

/** Whom the company has already, by row. */
export const findKnownHolders = rememberLast(
  (
    records: readonly ShareholderRecord[],
    shareholders: readonly Shareholder[],
    shareClasses: readonly ShareClass[],
  ) => {
    const find = recordedHoldingFinder(shareholders)
    const classOf = shareClassFinder(shareClasses)
    return new Map<number, KnownRow>(
      records.map(({ row, values: { name, email, shares, share_class: className } }) => {
        const classId = classOf(className)
        // A class that the company doesn't have yet can hold none of its holders.
        const party = { name, email, classId: className ? (classId ?? className) : undefined }
        return [row, { ...find(party, shares ?? 0), classId }]
      }),
    )
  },
)

/** Writes the mapped rows in one transaction. */
export async function importShareholderRows(
  companyId: string,
  records: readonly ShareholderRecord[],
  known: ReadonlyMap<number, KnownRow>,
  choices: RowChoices,
) {
  const shareholders = records.map((record) => {
    const {
      name,
      email,
      shares,
      invested_amount: invested,
      notes,
      share_class: className,
    } = record.values
    const { is: found, classId } = known.get(record.row) ?? {}
    const is = choices.get(record.row)?.is ?? found
    if (is === 'unsure') {
      throw new Error(
        'Some rows may be people whom the company has. Decide in the column "Import".',
      )
    }
    return {
      company_id: companyId,
      name: name || 'Unknown',
      shares: shares ?? 0,
      email: email || null,
      type: typeOfRow(record, choices),
      invested_amount: invested ?? 0,
      notes: notes || null,
      ...(classId ? { share_class_id: classId } : className && { share_class_name: className }),
      ...(is === 'same' && { duplicate: true }),
      ...(choices.get(record.row)?.is === 'new' && { duplicate: false }),
    }
  })
  const added = shareholders.filter((holder) => !('duplicate' in holder && holder.duplicate))
  const shares = sum(added.map((holder) => holder.shares))
  await askAboutNewShares(companyId, [{ classId: null, shares }])
  return importRecords(
    companyId,
    { source: 'CSV/Excel shareholder import', shareholders },
    {
      success: ({ inserted, skipped }) =>
        `Imported ${inserted} shareholders; ${skipped} duplicate(s) skipped`,
      log: 'Atomic shareholder import failed:',
    },
  )
}
