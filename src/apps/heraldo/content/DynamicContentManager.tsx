/*
 * Manages rules that hold two texts for one place in an email and the condition that chooses
 * between them. The reader columns are the shared vocabulary: the list uses them to put a stored
 * condition into words, and the dialog uses them to offer fields and the comparisons that suit
 * each. The dialog keeps everything in local state and writes on submit, whereas switching a rule
 * on or off updates the row straight from the list. Nothing here tests a condition against a
 * reader.
 */
import { Split } from 'lucide-react'
import { useState } from 'react'
import { ConditionValue } from '#core/filters/ConditionRow.tsx'
import { needsNoValue, operatorsOf, singleOperatorsOf } from '#core/filters/conditionFields.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readObject, readText } from '#lib/read.ts'
import { readerColumns } from '../audiences/segmentFields.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { type DynamicRule, dynamicRules } from '../records/content.ts'

/**
 * Both contents are stored as an object with a text key; this takes the text out for the list and
 * for the dialog.
 */
const textOf = (content: unknown) => readText(readObject(content).text, '')

const register = defineRegister<DynamicRule>({
  id: 'dynamic',
  noun: 'rule',
  icon: Split,
  hint: 'Two texts in one place of an email: readers who meet a condition see the one, all others the other.',
  records: dynamicRules,
  removal: 'Campaigns that use it show nothing in its place.',
  fields: [
    { key: 'name', label: 'Name' },
    {
      key: 'condition_field',
      label: 'When',
      // Puts the condition together as field, comparison and value. Whatever has no label falls
      // back to the stored code, so a rule on a column that is no longer offered can still be read
      // and recognised.
      cell: ({ condition_field, condition_operator, condition_value }) => {
        const field = readerColumns.find(({ value }) => value === condition_field)
        const words = operatorsOf(field).find(({ value }) => value === condition_operator)?.label
        return `${field?.label ?? condition_field} ${words ?? condition_operator} ${condition_value}`
      },
    },
    { key: 'match_content', label: 'They see', cell: (row) => textOf(row.match_content) },
    { key: 'default_content', label: 'All others', cell: (row) => textOf(row.default_content) },
  ],
  statuses: {
    column: 'is_active',
    values: {
      true: { label: 'On', tone: 'success' },
      false: { label: 'Off', tone: 'neutral' },
    },
  },
  actions: ({ id, is_active }) => [
    {
      id: `dynamic.switch.${id}`,
      label: is_active ? 'Switch off' : 'Switch on',
      // Sends the opposite of the state the row was drawn with, and no other column, so the
      // condition and the texts stay as they are.
      run: () => dynamicRules.update({ id, is_active: !is_active }),
    },
  ],
})

export default function DynamicContentManager() {
  const { workspaceId, canEdit } = useMarketing()
  // Without a workspace no dialog is rendered, which is why the dialog can rely on having an id to
  // save under.
  return (
    <RegisterView
      register={register}
      scopeId={workspaceId}
      canEdit={canEdit}
      dialog={(rule, close) =>
        workspaceId && <RuleDialog workspaceId={workspaceId} rule={rule} onClose={close} />
      }
    />
  )
}

interface RuleDialogProps {
  workspaceId: string
  rule: DynamicRule | undefined
  onClose: () => void
}

function RuleDialog({ workspaceId, rule, onClose }: RuleDialogProps) {
  const [name, setName] = useState(rule?.name ?? '')
  // A new rule starts as "tags contains" with an empty value, so it cannot be saved before a value
  // is entered.
  const [field, setField] = useState(rule?.condition_field ?? 'tags')
  const [operator, setOperator] = useState(rule?.condition_operator ?? 'contains')
  const [value, setValue] = useState(rule?.condition_value ?? '')
  const [matched, setMatched] = useState(textOf(rule?.match_content))
  const [usual, setUsual] = useState(textOf(rule?.default_content))
  // Found again on each render from the chosen field. It is undefined if a stored field is not
  // among the reader columns.
  const column = readerColumns.find((each) => each.value === field)
  // A text left blank is replaced by a fixed wording, so neither side is stored empty: two blank
  // texts are saved as "Matched content" and "Default content". Name and value lose their outer
  // spaces.
  const save = () =>
    dynamicRules.save(rule, {
      workspace_id: workspaceId,
      name: name.trim(),
      condition_field: field,
      condition_operator: operator,
      condition_value: value.trim(),
      match_content: { text: matched.trim() || 'Matched content' },
      default_content: { text: usual.trim() || 'Default content' },
    })
  // A value is required only for comparisons that use one; for the others the value field is
  // hidden and the name alone decides whether the form can be submitted.
  return (
    <FormDialog
      title={rule ? 'Edit rule' : 'New rule'}
      submitLabel="Save"
      canSubmit={name.trim() !== '' && (needsNoValue(operator) || value.trim() !== '')}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="When a reader’s">
        <Select
          value={field}
          onValueChange={(next) => {
            setField(next)
            // Looked up by the new value, because the column found above still belongs to the old
            // field until the next render.
            const chosen = readerColumns.find((each) => each.value === next)
            // The old comparison may not exist for the new field, so the first one that does is
            // taken, or equals if there is none. The value is cleared for the same reason: a tag
            // makes no sense as, say, a date.
            setOperator(operatorsOf(chosen)[0]?.value ?? 'equals')
            setValue('')
          }}
          options={readerColumns.map((each) => ({ value: each.value, label: each.label }))}
        />
      </Field>
      <Field label="Comparison">
        <Select value={operator} onValueChange={setOperator} options={singleOperatorsOf(column)} />
      </Field>
      {!needsNoValue(operator) && (
        <Field label="Value" className="col-span-2">
          <ConditionValue
            field={column}
            condition={{ field, operator, value }}
            onChange={(condition) => setValue(String(condition.value))}
          />
        </Field>
      )}
      <Field label="They see">
        <Textarea value={matched} onChange={({ target }) => setMatched(target.value)} />
      </Field>
      <Field label="All others see">
        <Textarea value={usual} onChange={({ target }) => setUsual(target.value)} />
      </Field>
    </FormDialog>
  )
}
