/*
 * Edits one field that templates can use: its name, its key in the text, its kind, its usual value
 * and the rules for what may stand in it. The stored record is unpacked into a flat form in which
 * limits and choices are plain text, and submit checks that form and packs it up again. The kind
 * steers both ways: it decides which inputs appear and which rules are saved. Deletion is a
 * function of its own, shared with the list of fields, and it asks before it removes.
 */
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { VariableField } from '#core/templates/VariableField.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { isQuickPattern } from '#lib/templates/checkValues.ts'
import { isYes, readFinite } from '#lib/templates/formatValue.ts'
import { type FieldValue, keyPattern, type VariableKind } from '#lib/templates/variable.ts'
import { kindNames } from '../parts/kindNames.ts'
import { useDocumentCurrency } from '../parts/useDocumentCurrency.ts'
import { type StoredVariable, variables } from '../records/variables.ts'

/**
 * The order here is the order in the select. Each value needs an entry in kindNames, from which
 * the list of fields takes its labels too.
 */
const kinds = (
  [
    'string',
    'text',
    'address',
    'email',
    'url',
    'number',
    'currency',
    'percent',
    'date',
    'enum',
    'boolean',
  ] as const
).map((value) => ({ value, label: kindNames[value] }))
/**
 * Kinds that have a least and a greatest value. Currency isn't among them, so it gets no such
 * limits.
 */
const numeric = ['number', 'percent']
/**
 * Kinds that have a shortest and a longest length and may have a pattern. A kind in neither list,
 * such as a date or an address, is saved with no rule but whether it is required.
 */
const written = ['string', 'text', 'email', 'url']

interface VariableDialogProps {
  /**
   * Saved with the field in both cases, whether it belongs to one template or to all.
   */
  workspaceId: string
  /** It belongs to this template alone; without, to the whole workspace. */
  templateId?: string
  /** The key that a new one has in the text already. */
  startsAs?: string
  /**
   * The field to edit. Without it a new one is made; with it the key is locked and the Delete
   * button appears.
   */
  variable?: StoredVariable
  onClose: () => void
}

/**
 * Makes a key from a name: “Start date (UK)” becomes “start_date_uk_” once each run of other
 * characters is one underscore, and then “start_date_uk”. Letters of any script stay, along with
 * their marks. A name without letters or digits gives an empty key. The cut at 80 matches the
 * length that the key's input allows.
 */
const keyOf = (label: string) =>
  label
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\d]+/gu, '_')
    .replace(/^_|_$/g, '')
    .slice(0, 80)

/** The choices of a field, one a line. */
const choicesIn = (lines: string) =>
  lines
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((option) => ({ value: option, label: option }))

/**
 * Anchored at both ends, so the whole key has to fit the pattern and not just a part of it.
 */
const isKey = new RegExp(`^${keyPattern}$`, 'u')

/**
 * A boolean's stored value goes through isYes, so the form holds a real true or false. Other kinds
 * keep what is stored, and a new field starts with null.
 */
const usualOf = (variable: StoredVariable | undefined) => {
  const stored = (variable?.default_value ?? null) as FieldValue
  return variable?.variable_type === 'boolean' ? isYes(stored) : stored
}

/** Texts keep a field that is deleted here, as one that nobody described. */
export async function removeField({ id, label }: StoredVariable): Promise<boolean> {
  // The promise gives the answer to the question, so a caller can tell a deletion from a change of
  // mind and close its dialog only after the first.
  const isSure = await confirm({
    title: `Delete “${label}”?`,
    description: 'Templates that use it lose its rules and what it usually says.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  // Awaited before returning, so true comes back only when the removal has finished; if it
  // rejects, the caller gets the error instead.
  if (isSure) await variables.remove(id)
  return isSure
}

/** What a field of the workspace's own is called, and what may stand in it. */
export function VariableDialog({
  workspaceId,
  templateId,
  startsAs = '',
  variable,
  onClose,
}: VariableDialogProps) {
  // The rules are stored as loose JSON, so each one is read through a helper or compared strictly
  // before it enters the form.
  const rules = readObject(variable?.validation)
  // Limits are held as text for the inputs: a stored 5 becomes “5”, and a missing one becomes an
  // empty input.
  const limit = (name: string) => String(readFinite(rules[name]) ?? '')
  // Filled once, when the dialog mounts; a later change of the variable passed in doesn't reach
  // the form. For a new field that starts as “start_date”, the key is taken over unchanged and the
  // name is suggested as “start date”.
  const [form, setForm] = useState({
    label: variable?.label ?? startsAs.replaceAll('_', ' '),
    key: variable?.key ?? startsAs,
    description: variable?.description ?? '',
    variable_type: (variable?.variable_type ?? 'string') as VariableKind,
    default_value: usualOf(variable),
    options: readList(variable?.enum_options)
      .flatMap((option) => (isObject(option) ? String(option.label ?? option.value) : []))
      .join('\n'),
    required: rules.required === true,
    min: limit('min'),
    max: limit('max'),
    minLength: limit('minLength'),
    maxLength: limit('maxLength'),
    pattern: readText(rules.pattern, ''),
  })
  const [currency] = useDocumentCurrency()
  // Merges into the form of the current render. Two calls within one event would both start from
  // the same form and the second would undo the first, so fields that change together, like kind
  // and usual value, go into one call.
  const set = (changed: Partial<typeof form>) => setForm({ ...form, ...changed })
  const { variable_type: kind } = form
  const isNumeric = numeric.includes(kind)
  const isWritten = written.includes(kind)

  // Returns either an object with a message under the name of the form field at fault, or the
  // promise of the save. The names label, key and pattern match those of the fields below. The
  // first check that fails ends it, so one message appears at a time.
  const submit = () => {
    // A key left blank is made from the name, which is the same value that the input shows as its
    // placeholder.
    const key = form.key || keyOf(form.label)
    if (!form.label.trim()) return { label: 'A field needs a name.' }
    if (!isKey.test(key)) {
      return { key: 'Letters, digits, blanks and underscores only, as in “start_date”.' }
    }
    if (form.pattern && !isQuickPattern(form.pattern)) {
      return { pattern: 'This could take forever to check. Write it without repeated groups.' }
    }
    // Only the limits of the present kind are picked. Someone who enters a minimum for a number
    // and then switches to text leaves it in the form, but it isn't saved.
    const bounds = isNumeric ? ['min', 'max'] : isWritten ? ['minLength', 'maxLength'] : []
    const { default_value: usual } = form
    // An unticked box and a text of nothing but blanks both mean that nothing usually stands
    // there, and are saved as null. A number 0 isn't blank and is kept.
    const isBlank = usual === false || (typeof usual === 'string' && !usual.trim())
    // An existing field keeps the template it belongs to, or none; the templateId passed in counts
    // only for a new one, where null means the whole workspace.
    return variables.save(variable, {
      workspace_id: workspaceId,
      template_id: variable ? variable.template_id : (templateId ?? null),
      key,
      label: form.label.trim(),
      description: form.description.trim() || null,
      variable_type: kind,
      default_value: isBlank ? null : usual,
      enum_options: kind === 'enum' ? choicesIn(form.options) : null,
      validation: {
        required: form.required,
        ...Object.fromEntries(
          bounds.flatMap((name) => {
            // The cast only satisfies the type checker: name may be any of the four limits, and
            // each is held as text in the form.
            const value = readFinite(form[name as 'min'])
            // A limit that can't be read as a number is left out, not stored as null. With 5 for
            // min and undefined for max, the rules gain min: 5 and no max at all.
            return value === undefined ? [] : [[name, value]]
          }),
        ),
        ...(isWritten && form.pattern && { pattern: form.pattern }),
      } as Json,
    })
  }
  // Keeps the limit as text, in the form that limit gave it at the start; it becomes a number
  // again only in submit.
  const bound = (name: 'min' | 'max' | 'minLength' | 'maxLength', label: string) => (
    <Field label={label} optional>
      <NumericInput value={form[name]} onChange={(value) => set({ [name]: String(value) })} />
    </Field>
  )
  return (
    <FormDialog
      title={variable ? 'Field' : 'New field'}
      submitLabel="Save"
      onSubmit={submit}
      onClose={onClose}
      aside={
        variable && (
          <button
            type="button"
            className="text-destructive"
            onClick={async () => {
              // Closes only after a confirmed deletion. If the question is declined, the dialog
              // stays open with whatever was typed.
              if (await removeField(variable)) onClose()
            }}
          >
            Delete
          </button>
        )
      }
    >
      <Field label="Name" name="label">
        <Input
          dir="auto"
          maxLength={200}
          value={form.label}
          onValueChange={(label) => set({ label })}
        />
      </Field>
      <Field label="In the text" name="key" help="Stands there in double braces.">
        <Input
          value={form.key}
          maxLength={80}
          disabled={Boolean(variable)}
          placeholder={keyOf(form.label)}
          onValueChange={(key) => set({ key })}
        />
      </Field>
      <Field label="Kind">
        <Select
          options={kinds}
          value={kind}
          onValueChange={(variable_type) =>
            // What usually stands there is of the former kind.
            set({ variable_type, default_value: null })
          }
        />
      </Field>
      <VariableField
        key={kind}
        variable={{
          key: 'usual',
          label: 'Usually',
          variable_type: kind,
          enum_options: [{ value: '', label: 'Nothing' }, ...choicesIn(form.options)],
        }}
        hint="Stands there until somebody fills in something else."
        value={form.default_value}
        currency={currency}
        onChange={(default_value) => set({ default_value })}
      />
      {kind === 'enum' && (
        <Field label="Choices" help="One a line." className="col-span-2">
          <Textarea
            dir="auto"
            rows={4}
            value={form.options}
            onChange={({ target }) => set({ options: target.value })}
          />
        </Field>
      )}
      {isNumeric && bound('min', 'At least')}
      {isNumeric && bound('max', 'At most')}
      {isWritten && bound('minLength', 'Shortest')}
      {isWritten && bound('maxLength', 'Longest')}
      {isWritten && (
        <Field
          label="Pattern"
          name="pattern"
          optional
          help="A regular expression."
          className="col-span-2"
        >
          <Input
            value={form.pattern}
            maxLength={300}
            onValueChange={(pattern) => set({ pattern })}
          />
        </Field>
      )}
      <Field label="Help" optional className="col-span-2">
        <Input
          dir="auto"
          maxLength={1000}
          value={form.description}
          onValueChange={(description) => set({ description })}
        />
      </Field>
      <FieldGroup label="Must be filled in">
        <Checkbox
          label="No document without it"
          checked={form.required}
          onCheckedChange={(required) => set({ required })}
        />
      </FieldGroup>
    </FormDialog>
  )
}
