/*
 * Draws the fields that say who comes into an automation and what ends it early. TriggerFields
 * keeps no state of its own: it reads the trigger and its config from props and hands each change
 * to onChange, so the parent must pass the new values back before they show. A lookup by trigger
 * finds the one config key that narrows it, and ChoiceInput draws the control for that key. A
 * series keeps its trigger inside the config, while other automations keep it beside the config,
 * and both the options and the way of saving follow from that.
 */
import { choicesOf } from '#core/filters/conditionFields.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type JsonObject, readText } from '#lib/read.ts'
import { readerColumns } from '../audiences/segmentFields.ts'
import type { AutomationChoices } from './useAutomationChoices.ts'

/**
 * Offered when the automation is no series; the chosen value is reported as trigger_type. Except
 * for 'manual', each value has an entry in the details table below, so a new trigger that needs a
 * second field has to be added there too.
 */
export const triggers = [
  { value: 'form_submit', label: 'Signs up by a form' },
  { value: 'subscriber_added', label: 'Becomes a reader' },
  { value: 'tag_added', label: 'Gets a tag' },
  { value: 'custom_event', label: 'Does something' },
  { value: 'segment_entry', label: 'Enters a segment' },
  { value: 'manual', label: 'Only whom you enrol' },
]

/**
 * Offered for a series, with shorter values that are stored under config.trigger. The details
 * table lists them beside the longer ones, so 'tag' and 'tag_added' lead to the same config key.
 */
export const dripTriggers = [
  { value: 'subscriber', label: 'New subscriber added' },
  { value: 'tag', label: 'Tag added' },
  { value: 'event', label: 'Custom event' },
  { value: 'segment', label: 'Enters segment' },
]

/**
 * The form below compares with 'goal' and 'tag_removed' literally to show their extra field, so
 * renaming a value here means renaming it there as well.
 */
export const exitConditions = [
  { value: 'complete', label: 'Completed all steps' },
  { value: 'goal', label: 'Goal achieved' },
  { value: 'unsubscribe', label: 'Unsubscribed' },
  { value: 'tag_removed', label: 'Tag removed' },
]

/** Which setting says more of a trigger, and what kind of choice that is. */
const details: Record<string, { key: string; kind: keyof AutomationChoices; any?: string }> = {
  form_submit: { key: 'form_id', kind: 'form', any: 'Any form' },
  subscriber_added: { key: 'audience_id', kind: 'audience', any: 'By any way' },
  subscriber: { key: 'audience_id', kind: 'audience', any: 'By any way' },
  tag_added: { key: 'tag', kind: 'tag' },
  tag: { key: 'tag', kind: 'tag' },
  custom_event: { key: 'event', kind: 'event' },
  event: { key: 'event', kind: 'event' },
  segment_entry: { key: 'segment_id', kind: 'segment' },
  segment: { key: 'segment_id', kind: 'segment' },
}

interface TriggerFieldsProps {
  isSeries: boolean
  trigger: string
  config: JsonObject
  choices: AutomationChoices
  disabled: boolean
  /**
   * A change names just what differs, but a trigger_config in it is the whole new object and not a
   * patch.
   */
  onChange: (change: { trigger_type?: string; trigger_config?: JsonObject }) => void
}

/** Who comes into an automation, and what ends it before its last step. */
export function TriggerFields(props: TriggerFieldsProps) {
  const { isSeries, trigger, config, choices, disabled, onChange } = props
  // Undefined for a trigger without an entry, such as 'manual', which leaves the second field out.
  const detail = details[trigger]
  const text = (key: string) => readText(config[key], '')
  // Copies the config with one key replaced, so settings of other fields survive. With { event:
  // 'a' }, set('goal')('b') reports { event: 'a', goal: 'b' }. The result rests on the config of
  // the current render.
  const set = (key: string) => (value: string) =>
    onChange({ trigger_config: { ...config, [key]: value } })
  // A config that names no exit condition shows as 'complete'; nothing is written until somebody
  // chooses.
  const exit = text('exit_condition') || 'complete'
  return (
    <div className="flex flex-col gap-4">
      <Field label="A reader comes in who…">
        <Select
          disabled={disabled}
          value={trigger}
          options={isSeries ? dripTriggers : triggers}
          onValueChange={(value) =>
            isSeries ? set('trigger')(value) : onChange({ trigger_type: value })
          }
        />
      </Field>
      {detail && (
        <Field label={labels[detail.kind]}>
          <ChoiceInput
            kind={detail.kind}
            any={detail.any}
            choices={choices}
            disabled={disabled}
            value={text(detail.key)}
            onChange={set(detail.key)}
          />
        </Field>
      )}
      <Field label="It ends at the latest by" help="Whoever unsubscribes leaves in any case.">
        <Select
          disabled={disabled}
          value={exit}
          options={exitConditions}
          onValueChange={set('exit_condition')}
        />
      </Field>
      {exit === 'goal' && (
        <Field label="The goal" help="What a program reports, such as a purchase.">
          <ChoiceInput
            kind="event"
            choices={choices}
            disabled={disabled}
            value={text('goal')}
            onChange={set('goal')}
          />
        </Field>
      )}
      {exit === 'tag_removed' && (
        <Field label="The tag">
          <ChoiceInput
            kind="tag"
            choices={choices}
            disabled={disabled}
            value={text('exit_tag') || text('tag')}
            onChange={set('exit_tag')}
          />
        </Field>
      )}
    </div>
  )
}

/**
 * Typed by the keys of AutomationChoices, so a new kind of choice does not compile until it has a
 * label here.
 */
export const labels: Record<keyof AutomationChoices, string> = {
  form: 'Form',
  audience: 'Audience',
  tag: 'Tag',
  event: 'Event',
  segment: 'Segment',
}

interface ChoiceInputProps {
  kind: keyof AutomationChoices | 'stage'
  /** What leaving it open means, where that is allowed. */
  any?: string
  /**
   * Not consulted for the kind 'stage', whose options come from the reader columns instead.
   */
  choices: AutomationChoices
  value: string
  disabled?: boolean
  onChange: (value: string) => void
}

/**
 * Worked out once when the module loads. If no column has this value, the list of stages is empty
 * and the select says that there is none yet.
 */
const stageField = readerColumns.find(({ value }) => value === 'lifecycle_stage')
const stages = stageField ? choicesOf(stageField) : []

/** A tag may be new; everything else is chosen from what there is. */
export function ChoiceInput({ kind, any, choices, value, disabled, onChange }: ChoiceInputProps) {
  // Known tags are mere suggestions through the datalist, so any typed text goes to onChange. This
  // branch has to return first, as the rest builds a closed list of options.
  if (kind === 'tag') {
    return (
      <>
        <Input
          disabled={disabled}
          value={value}
          onValueChange={onChange}
          list="heraldo-known-tags"
          placeholder="customer"
        />
        <datalist id="heraldo-known-tags">
          {choices.tag.map((tag) => (
            <option key={tag.value} value={tag.value} />
          ))}
        </datalist>
      </>
    )
  }
  // 'stage' is no key of AutomationChoices, so it is told apart before choices is indexed.
  const known = kind === 'stage' ? stages : choices[kind]
  // An event is known once it has been reported, which may be after the automation is drawn.
  const isAwaited = kind === 'event' && value && known.every((choice) => choice.value !== value)
  // The held event is added with its own name as label, or the select would have no option for the
  // current value. If just 'signup' is known and 'purchase.completed' is held, both are offered.
  // An empty value adds nothing.
  const options = isAwaited ? [...known, { value, label: value }] : known
  return (
    <Select
      disabled={disabled}
      value={value || (any ? '' : null)}
      placeholder={options.length ? 'Choose…' : 'There is none yet'}
      options={any ? [{ value: '', label: any }, ...options] : [...options]}
      onValueChange={onChange}
    />
  )
}
