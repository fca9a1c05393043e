/*
 * Shows the form for one routing rule, to add it or to change it. The fields start from the given
 * rule, or from defaults when there is none, and live in local state until the form is submitted.
 * Submitting checks the name and the agents first, then builds one row for both cases and creates
 * or updates the rule with it. The initial values are read at mount alone, so the dialog must be
 * mounted anew for another rule.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { numberText, typedNumber } from '#lib/number.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { statusWords, ticketChannels, ticketPriorities } from '#lib/support/ticket.ts'
import { TagField } from '../parts/TagField.tsx'
import { useHelpdeskAgents } from '../records/agents.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type RoutingRule, useRoutingRules } from '../records/rules.ts'
import { conditionsOf, strategies } from './routing.ts'

interface RoutingRuleDialogProps {
  rule: RoutingRule | undefined
  onClose: () => void
}

/**
 * Returns a new array and leaves the given one alone, as React state needs. A chosen value goes to
 * the end, so the order of choosing is kept: with ['a', 'b'], clearing 'a' gives ['b'], and
 * choosing it again gives ['b', 'a'].
 */
const flipped = (values: readonly string[], value: string, isChosen: boolean) =>
  isChosen ? [...values, value] : values.filter((each) => each !== value)

export function RoutingRuleDialog({ rule, onClose }: RoutingRuleDialogProps) {
  const { workspaceId = '' } = useHelpdesk()
  const { rules, createRule, updateRule } = useRoutingRules()
  const { answering } = useHelpdeskAgents()
  const [name, setName] = useState(rule?.name ?? '')
  const [strategy, setStrategy] = useState(rule?.strategy ?? 'round_robin')
  const [agents, setAgents] = useState(rule?.agent_ids ?? [])
  // The function form reads the stored conditions once, at mount, and not at each render.
  const [conditions, setConditions] = useState(() => conditionsOf(rule?.conditions))
  // Stays text while somebody types, and becomes a number on submit.
  const [most, setMost] = useState(numberText(rule?.max_open_tickets))
  // Draws the checkboxes for either list. The spread keeps the other list and the tags, which live
  // in the same state object.
  const choices = (key: 'channel' | 'priority', values: readonly string[]) => (
    <div className="flex flex-wrap gap-x-4 gap-y-1.5">
      {values.map((value) => (
        <Checkbox
          key={value}
          label={statusWords(value)}
          checked={conditions[key].includes(value)}
          onCheckedChange={(isChosen) =>
            setConditions({ ...conditions, [key]: flipped(conditions[key], value, isChosen) })
          }
        />
      ))}
    </div>
  )
  return (
    <FormDialog
      title={rule ? 'Edit rule' : 'Add rule'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // The keys match the names of the fields below. A name of nothing but spaces counts as
        // missing.
        const mistakes = {
          name: name.trim() ? undefined : 'Enter a name.',
          agents: agents.length > 0 ? undefined : 'Choose who answers.',
        }
        // Leaves before anything is written, so a rule with mistakes never reaches the database.
        if (mistakes.name || mistakes.agents) return mistakes
        // The limit belongs to the least busy strategy alone. If somebody types 5 and then
        // switches to taking turns, null is stored and not the hidden 5.
        const row = {
          name: name.trim(),
          strategy,
          agent_ids: agents,
          conditions,
          max_open_tickets: strategy === 'least_busy' ? typedNumber(most) : null,
        }
        // A new rule goes last: positions 0, 1 and 4 give 5. The -1 covers the empty list, where
        // Math.max would otherwise give -Infinity, so the first rule gets 0. An update sends no
        // position, and so leaves the order alone.
        await (rule
          ? updateRule({ id: rule.id, ...row })
          : createRule({
              workspace_id: workspaceId,
              position: Math.max(-1, ...rules.map(({ position }) => position)) + 1,
              ...row,
            }))
      }}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="How they share" help={strategies[strategy]?.hint}>
        <Select value={strategy} onValueChange={setStrategy} options={optionsOf(strategies)} />
      </Field>
      <FieldGroup label="Who answers" name="agents" help="In the order in which you choose them.">
        <div className="flex flex-wrap gap-x-4 gap-y-1.5">
          {answering.map(({ user_id, display_name }) => (
            <Checkbox
              key={user_id}
              label={display_name}
              checked={agents.includes(user_id)}
              onCheckedChange={(isChosen) => setAgents(flipped(agents, user_id, isChosen))}
            />
          ))}
        </div>
      </FieldGroup>
      {strategy === 'least_busy' && (
        <Field label="At most so many open tickets each" optional>
          <NumericInput step="1" value={most} onChange={setMost} />
        </Field>
      )}
      <FieldGroup label="Only tickets that came by" optional>
        {choices('channel', ticketChannels)}
      </FieldGroup>
      <FieldGroup label="Only with this priority" optional>
        {choices('priority', ticketPriorities)}
      </FieldGroup>
      <Field label="Only with one of these tags" optional className="col-span-2">
        <TagField
          value={conditions.tags}
          onChange={(tags) => setConditions({ ...conditions, tags })}
        />
      </Field>
    </FormDialog>
  )
}
