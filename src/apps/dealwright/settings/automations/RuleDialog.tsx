/*
 * Creates or edits one automation rule in a dialog. Name, trigger, conditions and steps are copied
 * into local state at the start and changed only there, so closing the dialog discards them. On
 * submit they are put together into one rule, checked as a whole and saved. Older plain actions
 * are turned into steps on opening, so the editor deals with a single form.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type AutomationRule,
  type RuleCondition,
  ruleProblem,
  ruleTriggers,
  type WorkflowStep,
} from '#lib/deals/rules.ts'
import { useCrm } from '../../records/crm.ts'
import { useEntries } from '../useEntries.ts'
import { ConditionFields } from './ConditionFields.tsx'
import { deleteStep, moveStep, newStep, updateStep } from './stepChanges.ts'
import { AddStepButtons, WorkflowStepList } from './WorkflowStepList.tsx'

/**
 * An undefined rule means a new one. The drafts are read from it on mounting only, so showing
 * another rule in the same mounted dialog would keep the old drafts; it needs a fresh mount or
 * key.
 */
interface RuleDialogProps {
  rule: AutomationRule | undefined
  stages: readonly { id: string; name: string }[]
  onClose: () => void
}

/** A rule that lists its actions is opened as steps. */
const stepsOf = (rule: AutomationRule | undefined): readonly WorkflowStep[] =>
  rule?.workflowSteps?.length
    ? rule.workflowSteps
    : (rule?.actions ?? []).map(({ type, config }) => ({
        id: crypto.randomUUID(),
        type: 'action',
        actionType: type,
        config,
      }))

export function RuleDialog({ rule, stages, onClose }: RuleDialogProps) {
  const { settings } = useCrm()
  const { save } = useEntries('automations')
  const [name, setName] = useState(rule?.name ?? '')
  const [trigger, setTrigger] = useState(rule?.trigger ?? 'deal_created')
  const [conditions, setConditions] = useState<readonly RuleCondition[]>(rule?.conditions ?? [])
  // The initializer is passed as a function so that it runs once. Called directly, it would
  // convert the actions and create unused ids on every render.
  const [steps, setSteps] = useState(() => stepsOf(rule))
  // Problems surface in two ways: a missing name is returned under the name of its field, while a
  // problem of the rule as a whole is thrown as an error. Either one ends the submit before
  // anything is saved.
  const submit = async () => {
    if (!name.trim()) return { name: 'What is it called?' }
    // An edited rule keeps its id and its on or off state; a new one gets a fresh id and starts
    // switched on, unlike an installed recipe. Conditions without a field are dropped. Actions are
    // emptied because they were already turned into steps, and keeping them would hold the same
    // work twice.
    const next: AutomationRule = {
      id: rule?.id ?? crypto.randomUUID(),
      name: name.trim(),
      enabled: rule?.enabled ?? true,
      trigger,
      conditions: conditions.filter(({ field }) => field),
      actions: [],
      workflowSteps: [...steps],
    }
    // The check runs on the assembled rule, after trimming and filtering, so it judges exactly
    // what would be saved.
    const problem = ruleProblem(next)
    if (problem) throw new Error(problem)
    await save(rule, next)
  }
  // Conditions are replaced and removed by position, as they have no id. Steps are addressed by id
  // instead, and their changes build on the latest state through updater functions, so two changes
  // in quick succession do not overwrite each other. A new step goes to the end of the top level.
  return (
    <FormDialog
      size="lg"
      title={rule ? 'Edit automation' : 'New automation'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={submit}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="When">
        <Select
          value={trigger}
          onValueChange={setTrigger}
          options={ruleTriggers.map(({ value, label }) => ({ value: value as string, label }))}
        />
      </Field>
      <div className="col-span-2 flex flex-col gap-2">
        <p className="font-medium">Only if</p>
        {conditions.map((condition, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a condition is its place.
          <div key={i} className="flex items-center gap-2">
            <ConditionFields
              condition={condition}
              onChange={(next) => setConditions(conditions.with(i, next))}
            />
            <IconButton
              icon={X}
              size="icon-sm"
              label="Remove the condition"
              onClick={() => setConditions(conditions.filter((_, at) => at !== i))}
            />
          </div>
        ))}
        <Button
          variant="ghost"
          size="sm"
          className="self-start"
          onClick={() =>
            setConditions([
              ...conditions,
              {
                field: 'value',
                operator: 'greater_than',
                value: '',
                currency: settings.currency,
              },
            ])
          }
        >
          <Plus aria-hidden />
          Add condition
        </Button>
      </div>
      <div className="col-span-2 flex flex-col gap-1.5">
        <p className="font-medium">Then</p>
        <WorkflowStepList
          steps={steps}
          stages={stages}
          onUpdateStep={(id, change) => setSteps((before) => updateStep(before, id, change))}
          onDeleteStep={(id) => setSteps((before) => deleteStep(before, id))}
          onMoveStep={(id, direction) => setSteps((before) => moveStep(before, id, direction))}
        />
        <AddStepButtons onAdd={(kind) => setSteps((before) => [...before, newStep(kind)])} />
      </div>
    </FormDialog>
  )
}
