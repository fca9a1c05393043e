/*
 * Puts the routing page together: the rule hook supplies the list and its changes, the cards show
 * it, and one dialog serves for adding and editing. Which dialog is open is the only state kept
 * here. Closing it clears that state and unmounts the form, so the next one starts from fresh
 * values.
 */
import { Route } from 'lucide-react'
import { useState } from 'react'
import { confirmDelete } from '../parts/confirmDelete.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type RoutingRule, useRoutingRules } from '../records/rules.ts'
import { RoutingRuleDialog } from './RoutingRuleDialog.tsx'
import { RoutingRuleItem } from './RoutingRuleItem.tsx'
import { RuleCards } from './RuleCards.tsx'

/** Who gets which tickets. The first rule that fits decides. */
export default function RoutingRules() {
  const { canManage } = useHelpdesk()
  const { rules, query, toggleRule, deleteRule } = useRoutingRules()
  // Undefined means closed, 'new' an empty form, and a rule the form filled from it.
  const [edited, setEdited] = useState<RoutingRule | 'new'>()
  return (
    <>
      <RuleCards
        id="routing"
        icon={Route}
        hint="New tickets go to somebody by themselves. The first rule that fits decides."
        rules={rules}
        query={query}
        canManage={canManage}
        onAdd={() => setEdited('new')}
        renderRule={(rule) => (
          <RoutingRuleItem
            rule={rule}
            canManage={canManage}
            onToggle={(is_active) => toggleRule({ id: rule.id, is_active })}
            onEdit={() => setEdited(rule)}
            onDelete={async () => {
              // Deleting waits for the answer, and a refusal leaves the rule as it is.
              const agreed = await confirmDelete(
                rule.name,
                'Tickets that it gave to somebody stay with them.',
              )
              if (agreed) await deleteRule(rule.id)
            }}
          />
        )}
      />
      {edited && (
        <RoutingRuleDialog
          rule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
