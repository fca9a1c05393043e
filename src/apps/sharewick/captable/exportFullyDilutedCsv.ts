import { toast } from '#core/ui/toast.tsx'
import type { FullyDilutedCapTable } from '#lib/equity/fullyDiluted.ts'
import { fullyDilutedCsv } from '#lib/equity/tableExports.ts'
import { todayIsoDate } from '../frame/format/useRegionFormatters.ts'

/** A company's name as part of a file's name. */
const fileNamePart = (name: string) =>
  name
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '')

export function exportFullyDilutedCsv(table: FullyDilutedCapTable, companyName: string): void {
  const link = document.createElement('a')
  const url = URL.createObjectURL(new Blob([fullyDilutedCsv(table)], { type: 'text/csv' }))
  link.href = url
  link.download = `cap-table-${fileNamePart(companyName)}-${todayIsoDate()}.csv`
  link.click()
  URL.revokeObjectURL(url)
  toast.success('Cap table exported')
}
