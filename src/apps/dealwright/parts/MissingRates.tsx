import { useCrm } from '../records/crm.ts'
import { RatesButton } from './RatesButton.tsx'

/**
 * Beside a sum: deals in these currencies are missing in it. A press leads to the exchange rates, which the
 * screen of the pipeline also offers where all are known.
 */
export function MissingRates({ isAlways = false }: { isAlways?: boolean }) {
  const { missingRates, deals, settings, workspaceId, canEdit } = useCrm()
  const currencies = deals.map(({ currency }) => currency)
  const isMixed = isAlways && currencies.some((currency) => currency !== settings.currency)
  if (!missingRates.length && !(isMixed && canEdit)) return null
  return (
    <RatesButton
      workspaceId={workspaceId}
      canEdit={canEdit}
      base={settings.currency}
      currencies={currencies}
      missing={missingRates}
    />
  )
}
