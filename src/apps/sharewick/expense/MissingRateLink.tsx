import { RecordLink } from '#core/apps/RecordLink.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { JournalPosting } from './journalPostings.ts'

/** To where the exchange rate is entered without which the books refused a posting; nothing for others. */
export function MissingRateLink({ posting }: { posting: JournalPosting }) {
  const { company } = useEquity()
  const { status, error_message, currency } = posting
  const lacksRate = status === 'failed' && /exchange rate/i.test(error_message ?? '')
  if (!lacksRate || !company.ledgra_company_id) return null
  return (
    <RecordLink table="ledgra_fx_rates" id={currency} companyId={company.ledgra_company_id}>
      Enter the rate
    </RecordLink>
  )
}
