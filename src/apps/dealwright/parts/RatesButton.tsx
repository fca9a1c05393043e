import { useState } from 'react'
import { RatesDialog } from './RatesDialog.tsx'

interface RatesButtonProps {
  workspaceId: string | undefined
  canEdit: boolean
  /** The currency of the sum, and those that are used beside it. */
  base: string
  currencies: readonly string[]
  /** Those without a rate: what is worth something in them is missing in the sum. */
  missing: readonly string[]
}

/** Beside a sum: says what is missing in it, and leads to the exchange rates. */
export function RatesButton({ workspaceId, canEdit, missing, ...rates }: RatesButtonProps) {
  const [isOpen, setOpen] = useState(false)
  const isMissing = missing.length > 0
  const text = isMissing ? `without ${missing.join(', ')}` : 'Exchange rates'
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
      {isOpen && (
        <RatesDialog workspaceId={workspaceId} {...rates} onClose={() => setOpen(false)} />
      )}
    </>
  )
}
