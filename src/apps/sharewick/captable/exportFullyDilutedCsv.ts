import { saveTableFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import type { FullyDilutedCapTable } from '#lib/equity/fullyDiluted.ts'
import { fullyDilutedCsv } from '#lib/equity/tableExports.ts'
import { fileNamePart } from '#lib/text.ts'

export function exportFullyDilutedCsv(table: FullyDilutedCapTable, companyName: string): void {
  const name = `cap-table-${fileNamePart(companyName)}-${localToday()}.csv`
  saveTableFile(name, fullyDilutedCsv(table))
  toast.success('Cap table exported')
}
