import { useState } from 'react'
import { ConditionList } from '#core/filters/ConditionList.tsx'
import { storedGroups } from '#core/filters/conditionFields.ts'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Rule } from '#lib/rules/ruleSteps.ts'
import { chosen, missingIn, newRule, type RuleKinds } from './ruleKinds.ts'
import { SettingFields } from './SettingFields.tsx'
import { optionsOf, StepList } from './StepList.tsx'

interface RuleDialogProps {
  kinds: RuleKinds
  /** The one that is changed; a new one without. */
  rule?: Rule
  onSave: (rule: Rule) => Promise<unknown>
  onClose: () => void
}

/** When something happens, if the record meets the conditions, then these steps. */
export function RuleDialog({ kinds, rule, onSave, onClose }: RuleDialogProps) {
  const { one } = kinds.called ?? { one: 'rule' }
  const [draft, setDraft] = useState(() => rule ?? newRule(kinds))
  const change = (next: Partial<Rule>) => setDraft({ ...draft, ...next })
  const { events, fields = [], lacks = [] } = kinds
  const hasDescription = !lacks.includes('description')
  const asked = events[draft.event]?.settings ?? []
  return (
    <FormDialog
      title={`${rule ? 'Edit' : 'Add'} ${one}`}
      submitLabel={rule ? 'Save' : `Add ${one}`}
      size="lg"
      onClose={onClose}
      onSubmit={async () => {
        const name = draft.name.trim()
        const mistakes = { name: name ? undefined : 'Enter a name.', ...missingIn(kinds, draft) }
        if (mistakes.name || mistakes.filter || mistakes.steps) return mistakes
        const [filter = draft.filter] = storedGroups([draft.filter])
        await onSave({ ...draft, name, description: draft.description.trim(), filter })
      }}
    >
      <Field label="Name" name="name" className={hasDescription ? '' : 'col-span-2'}>
        <Input
          value={draft.name}
          maxLength={300}
          placeholder="What does it do?"
          onValueChange={(name) => change({ name })}
        />
      </Field>
      {hasDescription && (
        <Field label="Description" optional>
          <Input
            value={draft.description}
            maxLength={2000}
            onValueChange={(description) => change({ description })}
          />
        </Field>
      )}
      <Field label="When">
        <Select
          value={draft.event || null}
          options={optionsOf(events)}
          onValueChange={(next) => {
            const { key, settings } = chosen(events, next)
            change({ event: key, eventSettings: settings })
          }}
        />
      </Field>
      <SettingFields
        isAnyOffered
        settings={asked}
        values={draft.eventSettings}
        onChange={(eventSettings) => change({ eventSettings })}
      />
      {fields.length > 0 && (
        <FieldGroup label={`Only if the ${kinds.noun} is like this`} name="filter" optional>
          <ConditionList
            fields={fields}
            canBeAny={!lacks.includes('any')}
            group={draft.filter}
            onChange={(filter) => change({ filter })}
          />
        </FieldGroup>
      )}
      <FieldGroup label="Then" name="steps">
        <StepList kinds={kinds} steps={draft.steps} onChange={(steps) => change({ steps })} />
      </FieldGroup>
    </FormDialog>
  )
}
