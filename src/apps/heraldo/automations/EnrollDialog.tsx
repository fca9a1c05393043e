/*
 * Asks for an audience and enrols it in the given automation through enrollAudience. The audiences
 * offered are those of the automation's own workspace, each with its number of subscribers.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { audiences } from '../records/audiences.ts'
import { type Automation, enrollAudience } from './automations.ts'

interface EnrollDialogProps {
  automation: Automation
  onClose: () => void
}

/** Lets everybody of an audience into an automation at once. */
export function EnrollDialog({ automation, onClose }: EnrollDialogProps) {
  const { rows } = audiences.useList(automation.workspace_id)
  // Undefined until a choice is made, which keeps the submit button off. The empty fallback in the
  // submit handler therefore only satisfies the type. The select is given null instead, so that it
  // counts as controlled with nothing chosen.
  const [audienceId, setAudience] = useState<string>()
  return (
    <FormDialog
      title="Enrol an audience"
      description="Whoever is on the way already stays where they are."
      size="sm"
      submitLabel="Enrol"
      canSubmit={Boolean(audienceId)}
      onSubmit={async () => void (await enrollAudience(automation.id, audienceId ?? ''))}
      onClose={onClose}
    >
      <Field label="Audience">
        <Select
          value={audienceId ?? null}
          onValueChange={setAudience}
          options={rows.map(({ id, name, subscriber_count }) => ({
            value: id,
            label: name,
            detail: writeFigure(subscriber_count),
          }))}
        />
      </Field>
    </FormDialog>
  )
}
