import { useCrm } from '../records/crm.ts'

/** Beside a sum: deals in these currencies are missing in it. */
export function MissingRates() {
  const { missingRates } = useCrm()
  if (missingRates.length === 0) return null
  return (
    <span className="text-warning text-xs" title="No exchange rate is known for these currencies.">
      without {missingRates.join(', ')}
    </span>
  )
}
