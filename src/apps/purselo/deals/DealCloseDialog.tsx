/*
 * Asks for a reason and then reports the end of a deal through `onConfirm`; it changes no record
 * itself. `type` selects the wording and the list of suggested reasons, and is passed back
 * unchanged.
 */
import { useId, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { type CloseKind, closeReasons } from '../records/choices.ts'
import type { FundDeal } from '../records/records.ts'

interface DealCloseDialogProps {
  /**
   * Without a deal nothing is drawn.
   */
  deal: FundDeal | undefined
  type: CloseKind
  onConfirm: (dealId: string, type: CloseKind, reason: string) => void
  onClose: () => void
}

/** Ends a deal as an investment or a pass. The chips and the text are one and the same reason. */
export function DealCloseDialog({ deal, type, onConfirm, onClose }: DealCloseDialogProps) {
  // A chip replaces whatever was typed. It looks pressed only while the text equals its words
  // exactly, so adding one letter after choosing it releases it again.
  const [reason, setReason] = useState('')
  const label = useId()
  // Comes after both hooks, which have to run whether or not there is a deal.
  if (!deal) return null
  const isInvested = type === 'invested'
  return (
    <FormDialog
      size="sm"
      title={isInvested ? '🎉 Mark as Invested' : 'Pass on Deal'}
      description={`${deal.title} — ${deal.companyName}`}
      submitLabel={`Confirm ${isInvested ? 'Investment' : 'Pass'}`}
      onSubmit={async () => {
        // The reason goes out as it stands, and may be empty.
        onConfirm(deal.id, type, reason)
      }}
      onClose={onClose}
    >
      <fieldset aria-labelledby={label} className="flex flex-col gap-2">
        <legend id={label} className="mb-2 font-medium">
          Reason
        </legend>
        <div className="flex flex-wrap gap-1.5">
          {closeReasons[type].map((words) => (
            <Button
              key={words}
              size="sm"
              variant={reason === words ? 'default' : 'outline'}
              aria-pressed={reason === words}
              onClick={() => setReason(words)}
            >
              {words}
            </Button>
          ))}
        </div>
        <Textarea
          rows={2}
          aria-labelledby={label}
          placeholder="Additional notes..."
          value={reason}
          onChange={({ target }) => setReason(target.value)}
        />
      </fieldset>
    </FormDialog>
  )
}
