/*
 * Edits one expression rule in a form, either a stored rule or a new one. The fields live together
 * in a single state object, and each control merges its own key into it. On submit the name and
 * the expression are checked first; a failure returns an object keyed by the field it concerns,
 * and only values that pass reach patternRules.save.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { LanguageChoice } from '../parts/LanguageChoice.tsx'
import { patternRules, type StoredRule } from '../records/qaRules.ts'
import { severityOptions } from './RuleList.tsx'

const types = [
  { value: 'must_not_match', label: 'It mustn’t stand there' },
  { value: 'must_match', label: 'It has to stand there' },
]
const scopes = [
  { value: 'target', label: 'In the translation' },
  { value: 'source', label: 'In the source' },
  { value: 'both', label: 'In both' },
]

interface PatternRuleDialogProps {
  workspaceId: string
  rule?: StoredRule
  onClose: () => void
}

export function PatternRuleDialog({ workspaceId, rule, onClose }: PatternRuleDialogProps) {
  // Read only on mount, so a different rule prop later would not refill the form. The u flag has
  // no checkbox and survives the toggles: ticking “Any case” turns "u" into "ui", unticking it
  // gives "u" again.
  const [values, setValues] = useState({
    name: rule?.name ?? '',
    pattern: rule?.pattern ?? '',
    flags: rule?.flags ?? 'u',
    type: rule?.type ?? 'must_not_match',
    scope: rule?.scope ?? 'target',
    severity: rule?.severity ?? 'warning',
    message: rule?.message ?? '',
    languages: rule?.languages ?? [],
    auto_fix: rule?.auto_fix ?? '',
  })
  // Kept apart from the text because an empty replacement is a real one that deletes the match,
  // while null means no mending. In values.auto_fix both look like ''.
  const [mends, setMends] = useState(rule?.auto_fix !== null && rule?.auto_fix !== undefined)
  const set = (changed: Partial<typeof values>) =>
    setValues((before) => ({ ...before, ...changed }))
  // A replacement needs a match in the translation to act on, and a must_match rule fails just
  // when there is none. Changing type or scope hides the box but keeps its state, so changing back
  // restores it.
  const canMend = values.scope === 'target' && values.type === 'must_not_match'
  return (
    <FormDialog
      title={rule ? 'Edit rule' : 'New rule'}
      submitLabel={rule ? 'Save' : 'Add rule'}
      onClose={onClose}
      onSubmit={async () => {
        if (!values.name.trim()) return { name: 'Give it a name.' }
        try {
          // Built only for the error it throws; the object is dropped. Bad flags throw here too
          // and are shown at the expression.
          new RegExp(values.pattern, values.flags)
        } catch (error) {
          return { pattern: (error as Error).message }
        }
        // An empty expression compiles and matches every text, so the attempt above lets it
        // through.
        if (!values.pattern) return { pattern: 'Write the expression.' }
        // The keys after the spread must stay after it, or the raw values would win. A blank
        // message becomes the trimmed name. The replacement is not trimmed, since spaces in it may
        // be meant, and it is saved as null while mending is hidden or unticked.
        await patternRules.save(rule, {
          ...values,
          workspace_id: workspaceId,
          name: values.name.trim(),
          message: values.message.trim() || values.name.trim(),
          auto_fix: canMend && mends ? values.auto_fix : null,
        })
      }}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input
          maxLength={300}
          value={values.name}
          onValueChange={(name) => set({ name })}
          placeholder="No straight quotes"
        />
      </Field>
      <Field
        label="Expression"
        name="pattern"
        help="As programs write it, without slashes."
        className="col-span-2"
      >
        <Input
          maxLength={2000}
          spellCheck={false}
          className="font-mono"
          value={values.pattern}
          onValueChange={(pattern) => set({ pattern })}
        />
      </Field>
      <Field label="Rule">
        <Select options={types} value={values.type} onValueChange={(type) => set({ type })} />
      </Field>
      <Field label="Where">
        <Select options={scopes} value={values.scope} onValueChange={(scope) => set({ scope })} />
      </Field>
      <Field label="How bad">
        <Select
          options={severityOptions}
          value={values.severity as never}
          onValueChange={(severity: string) => set({ severity })}
        />
      </Field>
      <div className="flex items-end gap-4 pb-1.5">
        {(
          [
            ['i', 'Any case'],
            ['g', 'Each place'],
          ] as const
        ).map(([flag, label]) => (
          <Checkbox
            key={flag}
            label={label}
            checked={values.flags.includes(flag)}
            onCheckedChange={(isOn) =>
              set({ flags: isOn ? values.flags + flag : values.flags.replace(flag, '') })
            }
          />
        ))}
      </div>
      <Field label="Message" optional className="col-span-2">
        <Input
          maxLength={500}
          value={values.message}
          onValueChange={(message) => set({ message })}
        />
      </Field>
      <Field
        label="Only for"
        optional
        help="Every language without a choice."
        className="col-span-2"
      >
        <LanguageChoice
          value={values.languages}
          onValueChange={(languages) => set({ languages })}
        />
      </Field>
      {canMend && (
        <div className="col-span-2 flex flex-col gap-2">
          <Checkbox label="Offer to mend it" checked={mends} onCheckedChange={setMends} />
          {mends && (
            <Field label="Put in its place">
              <Input
                maxLength={2000}
                value={values.auto_fix}
                onValueChange={(auto_fix) => set({ auto_fix })}
              />
            </Field>
          )}
        </div>
      )}
    </FormDialog>
  )
}
