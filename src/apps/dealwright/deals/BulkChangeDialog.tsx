/*
 * Collects up to four choices and applies them to all given deals in a single updateDeals call.
 * Each choice is a string in state, where an empty one means “leave as it is”; the form can be
 * submitted once at least one is set. The change itself is worked out per deal, since labels and
 * outcome differ from one to the next.
 */
import { useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { dealLabels } from '#lib/deals/board.ts'
import { type Deal, type Priority, priorities } from '#lib/deals/deal.ts'
import { capitalize } from '#lib/text.ts'
import { useCrm } from '../records/crm.ts'
import { storedMoment } from '../records/rows.ts'

interface BulkChangeDialogProps {
  deals: readonly Deal[]
  onClose: () => void
}

/**
 * Its empty value is falsy, which is what lets canSubmit ignore it and the spreads below add no
 * field for it.
 */
const asIs = { value: '', label: 'Leave as it is' }

/** Changes many deals in one step, which one press takes back. */
export function BulkChangeDialog({ deals, onClose }: BulkChangeDialogProps) {
  const { stages, updateDeals } = useCrm()
  const colleagues = useColleagues()
  const [stageId, setStageId] = useState('')
  const [priority, setPriority] = useState('')
  const [ownerId, setOwnerId] = useState('')
  const [label, setLabel] = useState('')
  const all = counted(deals.length, 'deal')
  // The last stage in the list counts as winning, whatever its name. This also switches on the
  // help text under the stage field.
  const wins = stageId !== '' && stageId === stages.at(-1)?.id
  return (
    <FormDialog
      title={`Change ${all}`}
      submitLabel="Change"
      canSubmit={Boolean(stageId || priority || ownerId || label)}
      onClose={onClose}
      onSubmit={() => {
        // Where all carry the label it is taken off.
        const removes = deals.every(({ labels }) => labels.includes(label))
        // The callback returns only the fields to change. A deal already won keeps its closing
        // moment and probability when moved to the last stage. The label is filtered out before it
        // is appended, so it can't appear twice: with [a, b] and [b], choosing a gives [b, a] and
        // [b, a], as not all had it; choosing a again gives [b] and [b].
        updateDeals(
          deals.map(({ id }) => id),
          `Changed ${all}`,
          ({ labels, outcome }) => ({
            ...(stageId && { stageId }),
            ...(wins &&
              outcome !== 'won' && {
                outcome: 'won',
                closedAt: storedMoment(),
                probability: 100,
              }),
            ...(priority && { priority: priority as Priority }),
            ...(ownerId && { ownerId }),
            ...(label && {
              labels: [...labels.filter((each) => each !== label), ...(removes ? [] : [label])],
            }),
          }),
        )
        return {}
      }}
    >
      <Field
        label="Move to stage"
        help={wins ? 'Those that aren’t won yet will be, as of today.' : undefined}
      >
        <Select
          value={stageId}
          onValueChange={setStageId}
          options={[asIs, ...stages.map(({ id, name }) => ({ value: id, label: name }))]}
        />
      </Field>
      <Field label="Set priority">
        <Select
          value={priority}
          onValueChange={setPriority}
          options={[asIs, ...priorities.map((each) => ({ value: each, label: capitalize(each) }))]}
        />
      </Field>
      <Field label="Toggle label">
        <Select
          value={label}
          onValueChange={setLabel}
          options={[asIs, ...dealLabels.map((each) => ({ value: each.key, label: each.label }))]}
        />
      </Field>
      {colleagues.length > 0 && (
        <Field label="Owner">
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
