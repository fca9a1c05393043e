/*
 * Asks for the details of an obligation, both for a new one and for one being corrected. The form
 * keeps its own copy of the values, each field replaces its part of that copy, and submitting
 * hands the copy to the caller, who does the saving. Whether an obligation was passed in decides
 * the wording and the starting values, nothing else.
 */
import { useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { contractPriorities } from '#lib/contracts/contracts.ts'
import type { Day } from '#lib/day.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { obligationTypes } from './obligationStates.ts'

export interface NewObligation {
  title: string
  description: string
  obligation_type: string
  priority: string
  /**
   * Null stands for no due date.
   */
  due_date: Day | null
  /**
   * Null leaves the reminder to the contract's owner, as the field's help text says.
   */
  owner_id: string | null
}

interface CreateObligationDialogProps {
  /** One that is there already, and is put right. */
  obligation?: NewObligation
  /**
   * Gets the form's whole state. If the obligation passed in was a full row, its other columns
   * come along at run time, so a caller that edits should pick the fields it wants. The title
   * arrives trimmed, the description as typed.
   */
  onSubmit: (obligation: NewObligation) => Promise<void>
  onClose: () => void
}

/**
 * Shared by every new form, which is fine as long as changes go through a copy, as set makes one.
 */
const blank: NewObligation = {
  title: '',
  description: '',
  obligation_type: 'custom',
  priority: 'medium',
  due_date: null,
  owner_id: null,
}

export function CreateObligationDialog({
  obligation,
  onSubmit,
  onClose,
}: CreateObligationDialogProps) {
  // Read on mounting only: a different obligation passed later wouldn't reach the fields. Callers
  // therefore mount the dialog when it opens and drop it when it closes.
  const [values, setValues] = useState(obligation ?? blank)
  // Builds on the values of the current render. Changes that belong together must go into one
  // call, since of two calls in the same handler the second would undo the first.
  const set = (change: Partial<NewObligation>) => setValues({ ...values, ...change })
  // Readers alone don't see contracts, and would hear of nothing.
  const people = useColleagues().filter(({ role }) => reaches(role, 'editor'))
  return (
    <FormDialog
      title={obligation ? 'Edit Obligation' : 'Create Obligation'}
      submitLabel={obligation ? 'Save' : 'Create'}
      canSubmit={values.title.trim() !== ''}
      onSubmit={() => onSubmit({ ...values, title: values.title.trim() })}
      onClose={onClose}
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input
          value={values.title}
          maxLength={500}
          placeholder="e.g. Monthly compliance report"
          onValueChange={(title) => set({ title })}
        />
      </Field>
      <Field label="Description" name="description" className="col-span-2">
        <Textarea
          rows={2}
          value={values.description}
          placeholder="Details about this obligation..."
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
      <Field label="Type">
        <Select
          value={values.obligation_type}
          onValueChange={(obligation_type) => set({ obligation_type })}
          options={Object.entries(obligationTypes).map(([value, { icon: TypeIcon, label }]) => ({
            value,
            label,
            icon: <TypeIcon aria-hidden />,
          }))}
        />
      </Field>
      <Field label="Priority">
        <Select
          value={values.priority}
          onValueChange={(priority) => set({ priority })}
          options={optionsOf(contractPriorities)}
        />
      </Field>
      <Field label="Due Date" name="due_date">
        <DatePicker value={values.due_date} onValueChange={(due_date) => set({ due_date })} />
      </Field>
      <Field label="Responsible" help="Otherwise the contract’s owner is reminded." optional>
        <ChoiceInput
          choices={people.map(({ userId, name }) => ({ value: userId, label: name }))}
          value={values.owner_id}
          placeholder="The contract’s owner"
          onChange={(owner_id) => set({ owner_id })}
        />
      </Field>
    </FormDialog>
  )
}
