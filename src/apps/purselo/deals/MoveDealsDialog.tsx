/*
 * Asks for one stage and then moves all the given deals there with a single call of moveDeals.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'

interface MoveDealsDialogProps {
  ids: readonly string[]
  onClose: () => void
}

/** Puts many deals into another stage, as before a stage is deleted. */
export function MoveDealsDialog({ ids, onClose }: MoveDealsDialogProps) {
  const { stages, moveDeals } = useDealFlowState()
  // Begins with the first stage, so submitting without a choice moves the deals there. The value
  // is read only when the dialog mounts; without stages it is empty.
  const [stageId, setStageId] = useState(stages[0]?.id ?? '')
  return (
    <FormDialog
      size="sm"
      title={`Move ${counted(ids.length, 'deal')}`}
      submitLabel="Move"
      onSubmit={async () => moveDeals(ids, stageId)}
      onClose={onClose}
    >
      <Field label="Stage">
        <Select
          value={stageId}
          onValueChange={setStageId}
          options={stages.map(({ id, name }) => ({ value: id, label: name }))}
        />
      </Field>
    </FormDialog>
  )
}
