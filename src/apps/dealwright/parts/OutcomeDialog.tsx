import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useCrm } from '../records/crm.ts'
import { useMoney } from './money.ts'

interface OutcomeDialogProps {
  dealId: string
  outcome: 'won' | 'lost'
  onClose: () => void
}

const other = 'other'

/** Closes a deal, with the reason. */
export function OutcomeDialog({ dealId, outcome, onClose }: OutcomeDialogProps) {
  const { deals, settings, closeDeal } = useCrm()
  const money = useMoney()
  const deal = deals.find(({ id }) => id === dealId)
  const reasons = outcome === 'won' ? settings.winReasons : settings.lossReasons
  const [reason, setReason] = useState<string | null>(reasons.length ? null : other)
  const [words, setWords] = useState('')
  if (!deal) return null
  return (
    <FormDialog
      size="sm"
      title={outcome === 'won' ? 'Deal won' : 'Deal lost'}
      submitLabel={outcome === 'won' ? 'Mark as won' : 'Mark as lost'}
      description={`${deal.title} · ${money(deal.value, deal.currency)}`}
      onClose={onClose}
      onSubmit={() => {
        closeDeal(dealId, outcome, reason === other ? words.trim() : (reason ?? ''))
        return {}
      }}
    >
      {/* One that is chosen already would be taken by everyone in a hurry, and say nothing. */}
      <Field label="Reason" optional>
        <Select
          value={reason}
          placeholder="Choose a reason"
          onValueChange={setReason}
          options={[
            ...reasons.map((each) => ({ value: each, label: each })),
            { value: other, label: 'Something else' },
          ]}
        />
      </Field>
      {reason === other && (
        <Field label="In your words" optional>
          <Input value={words} onChange={({ target }) => setWords(target.value)} />
        </Field>
      )}
    </FormDialog>
  )
}
