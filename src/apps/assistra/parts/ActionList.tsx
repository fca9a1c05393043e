/*
 * Edits a macro's ordered actions and tells why a list can't be kept yet. A new row starts as a
 * reply with an empty value, which mistakeIn reports until it is filled.
 */
import { AddedRows } from '#core/ui/AddedRows.tsx'
import type { HelpdeskAction } from '#lib/support/actions.ts'
import { AutomationActionRow } from './AutomationActionRow.tsx'

interface ActionListProps {
  actions: readonly HelpdeskAction[]
  /**
   * Receives the whole list, not the single changed action, since actions itself is read-only.
   */
  onChange: (actions: HelpdeskAction[]) => void
}

/** What a macro does, in its order. */
export const ActionList = ({ actions, onChange }: ActionListProps) => (
  <AddedRows<HelpdeskAction>
    items={actions}
    noun="Action"
    newItem={() => ({ type: 'reply', value: '' })}
    onChange={onChange}
  >
    {(action, change, remove) => (
      <AutomationActionRow action={action} onChange={change} onRemove={remove} />
    )}
  </AddedRows>
)

/** Why actions can't be kept yet, or nothing. */
export const mistakeIn = (actions: readonly HelpdeskAction[]): string | undefined =>
  actions.length === 0
    ? 'Add at least one action.'
    : actions.some(({ value }) => value.length === 0)
      ? 'Each action needs a value.'
      : undefined
