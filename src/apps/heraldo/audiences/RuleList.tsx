/*
 * Describes the engagement rules as a register, with their fields, statuses and a switch, and
 * hands it to `RegisterView` for the current workspace. A rule compares one reader column with a
 * value and names an action with its tag or stage. Columns and operators both derive from
 * `readerColumns`, so a column added there is offered here too.
 */
import { Workflow } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { ConditionValue } from '#core/filters/ConditionRow.tsx'
import { needsNoValue, singleOperatorsOf } from '#core/filters/conditionFields.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { engagementRules } from '../records/audiences.ts'
import { readerColumns } from './segmentFields.ts'

/**
 * Several columns share operators, and the map keeps each value once. If two columns label the
 * same operator differently, the later label wins.
 */
const allOperators = new Map(
  readerColumns.flatMap((field) =>
    singleOperatorsOf(field).map(({ value, label }) => [value, label]),
  ),
)

const register = defineRegister<Row<'heraldo_engagement_rules'>>({
  id: 'rule',
  noun: 'rule',
  icon: Workflow,
  hint: 'Each day, readers who meet a condition get a tag or a stage. Segments can then build on it.',
  records: engagementRules,
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'trigger_field',
      label: 'When',
      kind: 'choice',
      required: true,
      choices: readerColumns.map(({ value, label }) => ({ value, label })),
    },
    {
      key: 'operator',
      label: 'Comparison',
      kind: 'choice',
      required: true,
      choices: [...allOperators].map(([value, label]) => ({ value, label })),
    },
    {
      key: 'threshold',
      label: 'Value',
      blank: '',
      // Operators that compare with nothing hide this field.
      when: ({ operator }) => !needsNoValue(String(operator)),
      // `ConditionValue` edits whole conditions, so one is put together for it; its `field` can
      // stay empty because the column is passed separately, as undefined until one is chosen. Only
      // the value goes back, as text: 5 becomes "5".
      input: ({ value, onChange, values }) => (
        <ConditionValue
          field={readerColumns.find((field) => field.value === values.trigger_field)}
          condition={{ field: '', operator: String(values.operator), value }}
          onChange={(condition) => onChange(String(condition.value))}
        />
      ),
    },
    {
      key: 'action_type',
      label: 'Then',
      kind: 'choice',
      required: true,
      initial: 'add_tag',
      choices: [
        { value: 'add_tag', label: 'Add the tag' },
        { value: 'remove_tag', label: 'Remove the tag' },
        { value: 'set_stage', label: 'Set the stage' },
      ],
    },
    { key: 'action_value', label: 'Tag or stage', required: true },
    { key: 'cooldown_days', label: 'Days of rest', kind: 'number', initial: '7', list: 'more' },
  ],
  statuses: {
    column: 'is_active',
    values: {
      true: { label: 'On', tone: 'success' },
      false: { label: 'Off', tone: 'neutral' },
    },
  },
  // The label and the update both read the row's `is_active`, so a rule that is on offers "Switch
  // off" and is written as false.
  actions: ({ id, is_active }) => [
    {
      id: `rule.switch.${id}`,
      label: is_active ? 'Switch off' : 'Switch on',
      run: () => engagementRules.update({ id, is_active: !is_active }),
    },
  ],
})

export default function RuleList() {
  const { workspaceId, canEdit } = useMarketing()
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
}
