import { useState } from 'react'
import { useCrm } from '../records/crm.ts'
import { RatesDialog } from './RatesDialog.tsx'

/**
 * Beside a sum: deals in these currencies are missing in it. A press leads to the exchange rates, which the
 * screen of the pipeline also offers where all are known.
 */
export function MissingRates({ isAlways = false }: { isAlways?: boolean }) {
  const { missingRates, deals, settings, workspaceId, canEdit } = useCrm()
  const [isOpen, setOpen] = useState(false)
  const isMissing = missingRates.length > 0
  const isMixed = isAlways && deals.some(({ currency }) => currency !== settings.currency)
  if (!isMissing && !(isMixed && canEdit)) return null
  const text = isMissing ? `without ${missingRates.join(', ')}` : 'Exchange rates'
  const look = isMissing ? 'text-warning text-xs' : 'text-muted-foreground text-xs'
  const reason = isMissing ? 'No exchange rate is known for these currencies.' : undefined
  if (!canEdit || !workspaceId) {
    return (
      <span className={look} title={reason}>
        {text}
      </span>
    )
  }
  return (
    <>
      <button
        type="button"
        title={reason}
        onClick={() => setOpen(true)}
        className={`${look} finger-room rounded-sm underline decoration-dotted underline-offset-2 hover:decoration-solid`}
      >
        {text}
      </button>
      {isOpen && <RatesDialog workspaceId={workspaceId} onClose={() => setOpen(false)} />}
    </>
  )
}
