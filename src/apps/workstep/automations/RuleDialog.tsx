/*
 * Lets a person build or edit one rule, made of a trigger and an action that each have settings.
 * RuleDialog holds the whole rule as a draft, while TriggerSettings and ActionSettings keep no
 * state: they read their part of the draft and hand back a complete new config. Choosing another
 * trigger or action empties the matching config, so that keys of the former type cannot stay
 * behind. On submit missingIn looks at the draft, and only one that it passes reaches onSave.
 */
import { type ReactNode, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readNumber, readText } from '#lib/read.ts'
import { useTeam } from '../parts/useTeam.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { priorityOptions, statusOptions } from '../records/configs.ts'
import { actionKinds, type Config, missingIn, type Rule, triggerKinds } from './kinds.ts'

interface RuleDialogProps {
  rule?: Rule
  isNew: boolean
  onSave: (rule: Rule) => Promise<unknown>
  onClose: () => void
}

/**
 * A new rule starts with an action but no priority for it, so missingIn holds it back until one is
 * chosen.
 */
const emptyRule: Rule = {
  name: '',
  trigger_type: 'task_created',
  trigger_config: {},
  action_type: 'set_priority',
  action_config: {},
}

/**
 * Stands for "no restriction" in a trigger's select. It is not stored: choosing it takes the key
 * out of the config, and a missing key shows as this choice again.
 */
const anything = 'any'
const optionsOf = (kinds: typeof triggerKinds) =>
  kinds.map(({ value, label, icon }) => ({ value, label: `${icon} ${label}` }))

/** When something happens to a task, something is done. */
export function RuleDialog({ rule = emptyRule, isNew, onSave, onClose }: RuleDialogProps) {
  // The prop only gives the first value. A dialog that is already open keeps its draft when
  // another rule is passed, so it has to be mounted anew for that.
  const [draft, setDraft] = useState(rule)
  // Builds on the draft of the current render. Two calls in one event would lose the first, which
  // is why a new type and its emptied config go into a single call.
  const change = (next: Partial<Rule>) => setDraft({ ...draft, ...next })
  return (
    <FormDialog
      title={isNew ? 'New automation' : 'Edit automation'}
      submitLabel={isNew ? 'Create' : 'Save'}
      canSubmit={draft.name.trim() !== ''}
      onSubmit={async () => {
        // Returning an object ends the submit before onSave; its key is the name of the "Then"
        // field. With set_status and an empty config it is { action: 'Choose the status.' }.
        // Trigger settings are not checked, as leaving them out means any.
        const missing = missingIn(draft)
        if (missing) return { action: missing }
        await onSave({ ...draft, name: draft.name.trim() })
      }}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input
          value={draft.name}
          maxLength={300}
          placeholder="What does it do?"
          onChange={(event) => change({ name: event.target.value })}
        />
      </Field>
      <Field label="When">
        <Select
          value={draft.trigger_type}
          onValueChange={(trigger_type) => change({ trigger_type, trigger_config: {} })}
          options={optionsOf(triggerKinds)}
        />
      </Field>
      <TriggerSettings
        type={draft.trigger_type}
        config={draft.trigger_config}
        onChange={(trigger_config) => change({ trigger_config })}
      />
      <Field label="Then" name="action" className="col-start-1">
        <Select
          name="action"
          value={draft.action_type}
          onValueChange={(action_type) => change({ action_type, action_config: {} })}
          options={optionsOf(actionKinds)}
        />
      </Field>
      <ActionSettings
        type={draft.action_type}
        config={draft.action_config}
        onChange={(action_config) => change({ action_config })}
      />
    </FormDialog>
  )
}

interface SettingsProps {
  type: string
  config: Config
  /**
   * Receives the whole new config, not a part to be merged into the old one.
   */
  onChange: (config: Config) => void
}

/** Several values are kept as a list; the form shows them as one choice. */
const choiceOf = (stored: unknown) =>
  Array.isArray(stored) ? stored.join() : readText(stored, '') || anything

/**
 * Shows the settings that belong to a trigger type. Types without settings, such as task_created,
 * get an empty span.
 */
function TriggerSettings({ type, config, onChange }: SettingsProps): ReactNode {
  const { sections } = useProject()
  const choice = (label: string, key: string, options: { value: string; label: string }[]) => (
    <Field label={label}>
      <Select
        value={choiceOf(config[key])}
        onValueChange={(value) => {
          // Takes the key out first and puts it back only for a real choice. 'urgent,high' is
          // split into ['urgent', 'high'], which choiceOf joins to the same text again, so the
          // option is found. This needs single values without commas and a list in the option's
          // order.
          const { [key]: _, ...others } = config
          onChange(
            value === anything
              ? others
              : { ...others, [key]: value.includes(',') ? value.split(',') : value },
          )
        }}
        options={[{ value: anything, label: 'Any' }, ...options]}
      />
    </Field>
  )
  switch (type) {
    case 'task_completed':
      return (
        <Field label="Of">
          <Checkbox
            label="Subtasks only"
            checked={config.subtask_only === true}
            onCheckedChange={(isOn) => onChange(isOn ? { subtask_only: true } : {})}
          />
        </Field>
      )
    case 'status_changed':
      return choice('To', 'to', statusOptions)
    case 'priority_changed':
      return choice('To', 'to', [
        { value: 'urgent,high', label: 'Urgent or high' },
        ...priorityOptions,
      ])
    // Here null is a value of its own: the task had nobody before. A missing key is undefined,
    // fails the strict comparison and means any change of person.
    case 'assignee_changed':
      return (
        <Field label="Of">
          <Checkbox
            label="Tasks that nobody had"
            checked={config.from === null}
            onCheckedChange={(isOn) => onChange(isOn ? { from: null } : {})}
          />
        </Field>
      )
    case 'due_date_approaching':
      return (
        <Field label="Days before">
          <Input
            type="number"
            min={0}
            max={60}
            value={readNumber(config.days_before, 1)}
            onChange={(event) => {
              // An emptied field parses to NaN and becomes 0. The limits are applied again because
              // min and max do not stop typed numbers: 75 becomes 60 and -3 becomes 0.
              const days = Number.parseInt(event.target.value, 10) || 0
              onChange({ days_before: Math.min(60, Math.max(0, days)) })
            }}
          />
        </Field>
      )
    case 'task_moved_to_section':
      return choice(
        'Section',
        'section_id',
        sections.map(({ id, name }) => ({ value: id, label: name })),
      )
    default:
      return <span />
  }
}

function ActionSettings({ type, config, onChange }: SettingsProps): ReactNode {
  const { sections } = useProject()
  const { labels } = useWorkstepApp()
  const people = useTeam()
  // Replaces the whole config with one key, which suffices because an action here has a single
  // setting. Unlike a trigger's choice it offers no "Any": an unset value shows as null, with
  // nothing chosen.
  const choice = (label: string, key: string, options: { value: string; label: string }[]) => (
    <Field label={label}>
      <Select
        value={readText(config[key], '') || null}
        onValueChange={(value) => onChange({ [key]: value })}
        options={options}
      />
    </Field>
  )
  switch (type) {
    case 'set_status':
      return choice('Status', 'status', statusOptions)
    case 'set_priority':
      return choice('Priority', 'priority', priorityOptions)
    case 'set_assignee':
      return choice(
        'Person',
        'assignee_id',
        people.map(({ userId, name }) => ({ value: userId, label: name })),
      )
    case 'move_to_section':
      return choice(
        'Section',
        'section_id',
        sections.map(({ id, name }) => ({ value: id, label: name })),
      )
    case 'add_label':
      return choice(
        'Label',
        'label_id',
        labels.map(({ id, name }) => ({ value: id, label: name })),
      )
    case 'add_comment':
      return (
        <Field label="Comment" className="col-span-2">
          <Textarea
            value={readText(config.content, '')}
            rows={2}
            maxLength={5000}
            onChange={(event) => onChange({ content: event.target.value })}
          />
        </Field>
      )
    // Only 'parent' is stored. The task itself is the absence of the key, so an empty config reads
    // as that.
    case 'mark_complete':
      return (
        <Field label="Which">
          <Select
            value={config.target === 'parent' ? 'parent' : 'task'}
            onValueChange={(target) => onChange(target === 'parent' ? { target } : {})}
            options={[
              { value: 'task', label: 'The task itself' },
              { value: 'parent', label: 'Its parent, once all subtasks are done' },
            ]}
          />
        </Field>
      )
    // Of the listed kinds only set_due_date gets here, but an unknown type would too. Without a
    // stored number the field shows 0, and nothing is written until it is changed.
    default:
      return (
        <Field label="Days from then">
          <Input
            type="number"
            min={0}
            max={999}
            value={readNumber(config.days, 0)}
            onChange={(event) => {
              const days = Number.parseInt(event.target.value, 10) || 0
              onChange({ days: Math.min(999, Math.max(0, days)) })
            }}
          />
        </Field>
      )
  }
}
