/*
 * Collects a stage, a warmth, an owner and a follow-up date, and sends the chosen ones for all
 * given ids in a single call. Each field starts out unset, and an unset field is left out of the
 * change. The same four values decide whether the form can be submitted, so a change without
 * content is never sent.
 */
import { useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { stageChoices, warmthChoices } from './investorFields.ts'

interface ChangeManyDialogProps {
  title: string
  ids: readonly string[]
  onClose: () => void
}

/**
 * Put first in each list, this is both the starting choice and the way back after choosing
 * something else.
 */
const asIs = { value: '', label: 'Leave as it is' }

/** Changes many investors in one step, which one press takes back. */
export function ChangeManyDialog({ title, ids, onClose }: ChangeManyDialogProps) {
  const { updateInvestors, isSample } = useFundraiseState()
  // The owner can be chosen only with at least two colleagues and outside the sample round.
  const colleagues = useColleagues()
  const [stage, setStage] = useState('')
  const [warmth, setWarmth] = useState('')
  const [ownerId, setOwnerId] = useState('')
  const [next, setNext] = useState<string | null>(null)
  return (
    <FormDialog
      title={title}
      submitLabel="Change"
      canSubmit={Boolean(stage || warmth || ownerId || next)}
      onClose={onClose}
      onSubmit={() => {
        // An unset field adds no key at all, rather than an undefined one that could wipe what is
        // stored. Choosing only a stage sends just the stage, however much the investors differ
        // otherwise.
        updateInvestors(ids, {
          ...(stage && { stage }),
          ...(warmth && { warmth }),
          ...(ownerId && { ownerId }),
          ...(next && { nextFollowUpDate: next }),
        })
        return {}
      }}
    >
      <Field label="Stage">
        <Select value={stage} onValueChange={setStage} options={[asIs, ...stageChoices]} />
      </Field>
      <Field label="Warmth">
        <Select value={warmth} onValueChange={setWarmth} options={[asIs, ...warmthChoices]} />
      </Field>
      <Field label="Next follow-up" optional>
        <DatePicker value={next} onValueChange={setNext} />
      </Field>
      {!isSample && colleagues.length > 1 && (
        <Field label="Looked after by">
          <Select
            value={ownerId}
            onValueChange={setOwnerId}
            options={[
              asIs,
              ...colleagues.map(({ userId, name }) => ({ value: userId, label: name })),
            ]}
          />
        </Field>
      )}
    </FormDialog>
  )
}
