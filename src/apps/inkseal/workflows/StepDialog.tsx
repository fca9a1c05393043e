import { useState } from 'react'
import { isAsked, mistakesIn } from '#core/registers/formValues.ts'
import { RegisterInput } from '#core/registers/RegisterInput.tsx'
import type { FormValues, RegisterField } from '#core/registers/register.ts'
import { Field } from '#core/ui/Field.tsx'
import { hasErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { WorkflowStep } from '#lib/signing/workflowSteps.ts'
import { useInksealTeamMembers } from '../records/teamMembers.ts'
import { useInksealTemplates } from '../records/templates.ts'
import { type StepSettings, WORKFLOW_STEP_TYPES } from './stepTypes.ts'

interface StepDialogProps {
  step: WorkflowStep
  isNew: boolean
  onSave: (step: WorkflowStep) => void
  onClose: () => void
}

/** What a step does, and what happens when it can't. */
export function StepDialog({ step, isNew, onSave, onClose }: StepDialogProps) {
  const look = WORKFLOW_STEP_TYPES[step.type]
  const fields = useSettings(step)
  const [label, setLabel] = useState(step.label)
  const [errorHandling, setErrorHandling] = useState(step.errorHandling ?? 'stop')
  const [branches, setBranches] = useState(
    () => step.conditionBranches?.map((branch) => branch.label) ?? ['Yes', 'No'],
  )
  const [typed, setTyped] = useState<FormValues>(step.config)
  const values = Object.fromEntries(
    fields.map(({ key, initial }) => [key, typed[key] ?? String(initial ?? '')]),
  )

  const save = async () => {
    const mistakes = mistakesIn({ fields } as never, values)
    if (hasErrors(mistakes)) return mistakes
    const asked = fields.filter((field) => isAsked(field, values))
    onSave({
      ...step,
      label: label.trim() || look.label,
      config: Object.fromEntries(asked.map(({ key }) => [key, String(values[key])])),
      ...(step.type === 'condition' && {
        conditionBranches: branches.map((branch, i) => ({ label: branch || ['Yes', 'No'][i]! })),
      }),
      errorHandling,
    })
  }

  return (
    <FormDialog
      title={isNew ? look.label : `Edit ${step.label}`}
      description={look.description}
      submitLabel={isNew ? 'Add step' : 'Done'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name of the step" className="col-span-2">
        <Input value={label} onValueChange={setLabel} />
      </Field>
      {fields
        .filter((field) => isAsked(field, values))
        .map((field) => (
          <RegisterInput
            key={field.key}
            field={field}
            values={values}
            onChange={(value) => setTyped((before) => ({ ...before, [field.key]: value }))}
          />
        ))}
      {step.type === 'condition' ? (
        branches.map((branch, i) => (
          <Field key={i === 0 ? 'yes' : 'no'} label={i === 0 ? 'When it holds' : 'When it doesn’t'}>
            <Input
              value={branch}
              onValueChange={(text) =>
                setBranches(branches.map((old, j) => (i === j ? text : old)))
              }
            />
          </Field>
        ))
      ) : (
        <Field label="If it fails" className="col-span-2">
          <Select
            value={errorHandling}
            onValueChange={setErrorHandling}
            options={[
              { value: 'stop', label: 'End the workflow' },
              { value: 'continue', label: 'Go on with the next step' },
              { value: 'retry', label: 'Try again for 18 hours, then end' },
            ]}
          />
        </Field>
      )}
    </FormDialog>
  )
}

/** A step's settings with the members and templates that there are to choose from. */
function useSettings({ type, config }: WorkflowStep): RegisterField<StepSettings>[] {
  const { currentWorkspace } = useWorkspace()
  const { members } = useInksealTeamMembers(currentWorkspace?.id)
  const { templates } = useInksealTemplates(currentWorkspace?.id)
  const lists = {
    members: [
      { value: 'owner', label: 'The agreement’s owner' },
      ...members
        .filter(({ role }) => reaches(role, 'editor'))
        .map(({ email, display_name }) => ({ value: email, label: display_name })),
    ],
    templates: templates.map(({ id, name }) => ({ value: id, label: name })),
  }
  return WORKFLOW_STEP_TYPES[type].settings.map(({ choices, ...field }) => {
    if (typeof choices !== 'string') return { ...field, choices }
    const list = lists[choices]
    const chosen = config[field.key]
    // Someone who has left stays to be seen, or the first one would seem to be chosen.
    const isGone = chosen && !list.some(({ value }) => value === chosen)
    const label = choices === 'members' ? chosen : 'A template that was deleted'
    return { ...field, choices: isGone ? [...list, { value: chosen, label: label ?? '' }] : list }
  })
}
