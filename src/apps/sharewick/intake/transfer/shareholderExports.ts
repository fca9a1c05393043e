import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { percentOfWhole, roundTo, sum, toNumber } from '#lib/number.ts'
import { type WorkbookColumn, writeWorkbook } from '#lib/tables/writeWorkbook.ts'
import type { EquityCompany } from '../../records/companies.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import type { Shareholder } from '../../records/shareholders.ts'

const header = ['Name', 'Email', 'Type', 'Shares', 'Share Class', 'Invested Amount', 'Ownership %']

type ClassNames = readonly Pick<ShareClass, 'id' | 'name'>[]

const classNames = (shareClasses: ClassNames) => {
  const names = new Map(shareClasses.map(({ id, name }) => [id, name]))
  return ({ share_class_id: id }: Shareholder) => names.get(id ?? '') ?? ''
}

const utcDay = () => utcToday()

/** A company's name at the beginning of a file's. */
export const companyFileName = ({ name }: Pick<EquityCompany, 'name'>, rest: string) =>
  `${name.replace(/\s+/g, '_')}_${rest}`

export function shareholdersCsv(
  shareholders: readonly Shareholder[],
  shareClasses: ClassNames,
): string {
  const total = sum(shareholders.map(({ shares }) => toNumber(shares)))
  const classOf = classNames(shareClasses)
  const rows = shareholders.map((holder) => [
    holder.name,
    holder.email,
    holder.type,
    holder.shares,
    classOf(holder),
    holder.invested_amount,
    total ? roundTo(percentOfWhole(toNumber(holder.shares), total), 2).toFixed(2) : '0',
  ])
  return [writeCsv([header]), ...(rows.length ? [writeCsv(rows, { quoteAll: true })] : [])].join(
    '\n',
  )
}

export function exportShareholdersCsv(
  shareholders: readonly Shareholder[],
  shareClasses: ClassNames,
): void {
  const csv = shareholdersCsv(shareholders, shareClasses)
  saveTextFile(`shareholders_export_${utcDay()}.csv`, csv, 'text/csv')
  toast.success('CSV exported successfully')
}

export function shareholdersWorkbook(
  shareholders: readonly Shareholder[],
  shareClasses: ClassNames,
  withArchived = false,
): Promise<Blob> {
  const active = shareholders.filter(({ archived_at: archived }) => !archived)
  const total = sum(active.map(({ shares }) => toNumber(shares)))
  const values: ((holder: Shareholder) => string | number | null)[] = [
    ({ name }) => name,
    ({ email }) => email,
    ({ type }) => type,
    ({ shares }) => toNumber(shares),
    classNames(shareClasses),
    ({ invested_amount: invested }) => toNumber(invested),
    ({ archived_at: archived, shares }) =>
      archived ? 0 : roundTo(percentOfWhole(toNumber(shares), total), 4),
  ]
  const columns: WorkbookColumn<Shareholder>[] = values.map((value, i) => ({
    header: header[i] ?? '',
    value,
    ...(i === 3 && { format: '#,##0' }),
    ...(i === 5 && { format: '#,##0.00' }),
  }))
  const archive: WorkbookColumn<Shareholder>[] = [
    { header: 'Status', value: ({ archived_at: at }) => (at ? 'Archived' : 'Active') },
    { header: 'Archived At', value: ({ archived_at: at }) => at },
  ]
  return writeWorkbook([
    {
      name: 'Shareholders',
      columns: withArchived ? [...columns, ...archive] : columns,
      rows: withArchived ? shareholders : active,
    },
  ])
}

export async function exportShareholdersXlsx(
  company: Pick<EquityCompany, 'name'>,
  shareholders: readonly Shareholder[],
  shareClasses: ClassNames,
  withArchived = false,
): Promise<void> {
  const name = `shareholders_${withArchived ? 'with_archived_' : ''}${utcDay()}.xlsx`
  const file = await shareholdersWorkbook(shareholders, shareClasses, withArchived)
  saveFile(companyFileName(company, name), file)
  toast.success(`Shareholders XLSX downloaded${withArchived ? ' (incl. archived)' : ''}`)
}
