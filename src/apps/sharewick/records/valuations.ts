import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type Valuation = Row<'sharewick_valuations'>

const valuationRecords = defineRecords({
  table: 'sharewick_valuations',
  key: 'sharewick-valuations',
  scope: 'company_id',
  order: [
    ['valuation_date', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: { added: 'Valuation recorded' },
})

/** What an appraiser said a share is worth, the latest first. */
export function useValuations(companyId: string | null | undefined) {
  const { rows: valuations, ...list } = valuationRecords.useList(companyId)
  return { valuations, ...list, addValuation: valuationRecords.add }
}
