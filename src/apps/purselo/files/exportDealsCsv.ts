/*
 * Builds the CSV in memory, passes it to saveFile under a name with the current UTC day, and then
 * shows a toast with the number of deals.
 */
import { saveFile } from '#core/files/saveFile.ts'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import type { FundDeal, FundStage } from '../records/records.ts'
import { dealsCsv, dealsCsvName } from './dealsCsv.ts'

/** Hands the deals over as a file. */
export function exportDealsCsv(deals: readonly FundDeal[], stages: readonly FundStage[]): void {
  saveFile(dealsCsvName(), new Blob([dealsCsv(deals, stages)], { type: 'text/csv;charset=utf-8;' }))
  toast.success(`Exported ${counted(deals.length, 'deal')}`, {
    description: 'Memos, contacts and activities stay here.',
  })
}
