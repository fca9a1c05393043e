/*
 * Edits one automation rule, or makes a new one, in a form: an event, conditions that must all
 * hold, and the actions that follow. The fields live in local state until the form is submitted;
 * then they are checked, put into the shape of a stored row and written. Closing the dialog before
 * that drops what was typed.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { ConditionRow } from '#core/filters/ConditionRow.tsx'
import { emptyCondition, storedGroups } from '#core/filters/conditionFields.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { templateHelp } from '#lib/support/fillTemplate.ts'
import { ActionList, mistakeIn } from '../parts/ActionList.tsx'
import { useHelpdesk } from '../records/desk.ts'
import { useAutomationRules } from '../records/rules.ts'
import { ticketFields, triggerEvents } from './triggers.ts'

interface AutomationRuleDialogProps {
  /**
   * Undefined means a new rule; this decides the title, the starting values and whether saving
   * creates or updates.
   */
  rule: ReturnType<typeof useAutomationRules>['rules'][number] | undefined
  onClose: () => void
}

export function AutomationRuleDialog({ rule, onClose }: AutomationRuleDialogProps) {
  const { workspaceId = '' } = useHelpdesk()
  const { rules, createRule, updateRule } = useAutomationRules()
  // The rule is read for the first render alone, as useState ignores later starting values. To
  // show another rule, the dialog has to be mounted anew.
  const [name, setName] = useState(rule?.name ?? '')
  const [description, setDescription] = useState(rule?.description ?? '')
  const [event, setEvent] = useState(rule?.trigger_event ?? 'ticket_created')
  const [conditions, setConditions] = useState(rule?.conditions ?? [])
  const [actions, setActions] = useState(rule?.actions ?? [])
  return (
    <FormDialog
      title={rule ? 'Edit rule' : 'Add rule'}
      submitLabel="Save"
      size="lg"
      onClose={onClose}
      onSubmit={async () => {
        // The keys match the names of the Name field and the Then group in the form. A name of
        // nothing but spaces counts as missing.
        const mistakes = {
          name: name.trim() ? undefined : 'Enter a name.',
          actions: mistakeIn(actions),
        }
        if (mistakes.name || mistakes.actions) return mistakes
        // storedGroups works on groups, so the flat list is wrapped in one and taken out again.
        // When no group comes back, the rule is stored with an empty list of conditions.
        const [group] = storedGroups([{ logic: 'and', conditions }])
        // Neither the position nor the on and off switch is in here, so an edit leaves both as
        // they were. A blank description becomes null.
        const row = {
          name: name.trim(),
          description: description.trim() || null,
          trigger_event: event,
          conditions: (group?.conditions ?? []) as unknown as Json,
          actions: actions as unknown as Json,
        }
        // A new rule goes behind the loaded ones: with three rules it gets position 3, as places
        // count from 0.
        await (rule
          ? updateRule({ id: rule.id, ...row })
          : createRule({ workspace_id: workspaceId, position: rules.length, ...row }))
      }}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="When">
        <Select
          value={event}
          onValueChange={setEvent}
          options={Object.entries(triggerEvents).map(([value, label]) => ({ value, label }))}
        />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Input value={description} onValueChange={setDescription} />
      </Field>
      <FieldGroup label="Only if all of this holds" optional>
        <div className="flex flex-col gap-2">
          {conditions.map((condition, i) => (
            <ConditionRow
              // biome-ignore lint/suspicious/noArrayIndexKey: conditions have only their place.
              key={i}
              fields={ticketFields}
              condition={condition}
              onChange={(next) =>
                setConditions(conditions.map((each, at) => (at === i ? next : each)))
              }
              onRemove={() => setConditions(conditions.filter((_, at) => at !== i))}
            />
          ))}
          <Button
            variant="outline"
            size="sm"
            className="w-fit"
            onClick={() => setConditions([...conditions, emptyCondition()])}
          >
            <Plus aria-hidden />
            Condition
          </Button>
        </div>
      </FieldGroup>
      <FieldGroup
        label="Then"
        name="actions"
        help={`${templateHelp} What a rule sends says that it is automatic.`}
      >
        <ActionList isAutomatic actions={actions} onChange={setActions} />
      </FieldGroup>
    </FormDialog>
  )
}
