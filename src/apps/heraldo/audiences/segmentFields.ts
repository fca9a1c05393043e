/*
 * Describes, as plain data, the reader columns a condition can be set on. The type says what kind
 * of value a column holds, and the two selects list the stored values to choose from, not wording
 * for people.
 */
import type { ConditionField } from '#core/filters/conditionFields.ts'

export const readerColumns: ConditionField[] = [
  { value: 'email', label: 'Email', type: 'text' },
  { value: 'first_name', label: 'First name', type: 'text' },
  { value: 'last_name', label: 'Last name', type: 'text' },
  { value: 'phone', label: 'Phone', type: 'text' },
  { value: 'tags', label: 'Tags', type: 'list' },
  {
    value: 'lifecycle_stage',
    label: 'Stage',
    type: 'select',
    options: ['new', 'active', 'engaged', 'at_risk', 'churned', 'reactivated'],
  },
  { value: 'engagement_score', label: 'Engagement score', type: 'number' },
  { value: 'bounce_type', label: 'Bounce', type: 'select', options: ['hard', 'soft'] },
  { value: 'created_at', label: 'Added on', type: 'date' },
]
