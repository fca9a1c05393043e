/*
 * Shows the helpdesk's rules in the shared rule list and writes changes back. ruleOf turns a
 * stored row into what the list shows, and rowOf turns an edited rule into columns again, so a new
 * column needs both.
 */
import { RuleList } from '#core/rules/RuleList.tsx'
import type { ListedRule } from '#core/rules/ruleKinds.ts'
import type { Rule } from '#lib/rules/ruleSteps.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type HelpdeskRule, useAutomationRules } from '../records/rules.ts'
import { useTicketRuleKinds } from './useTicketRuleKinds.tsx'

/**
 * Stored actions have no id, so each step gets its place as one: the first is '0', the second '1'.
 */
const ruleOf = (rule: HelpdeskRule): ListedRule => ({
  id: rule.id,
  name: rule.name,
  description: rule.description ?? '',
  event: rule.trigger_event,
  eventSettings: {},
  filter: { logic: 'and', conditions: rule.conditions },
  steps: rule.actions.map(({ type, value }, i) => ({
    kind: 'act',
    id: String(i),
    action: type,
    settings: { value },
  })),
  isActive: rule.is_enabled,
})

/**
 * Steps of a kind other than 'act' are dropped, as a stored action has room for a type and a
 * value.
 */
const rowOf = ({
  name,
  description,
  event,
  filter,
  steps,
  isActive,
}: Rule & { isActive: boolean }) => ({
  name,
  description: description || null,
  trigger_event: event,
  conditions: filter.conditions as never,
  actions: steps.flatMap((step) =>
    step.kind === 'act' ? [{ type: step.action, value: step.settings.value }] : [],
  ) as never,
  is_enabled: isActive,
})

/** What the helpdesk does by itself when something happens. */
export default function AutomationRules() {
  const { canManage, workspaceId = '' } = useHelpdesk()
  const { rules, query, createRule, updateRule, toggleRule, deleteRule } = useAutomationRules()
  const kinds = useTicketRuleKinds()
  // The data stays undefined until the query has some, so that loading isn't taken for an empty
  // list. Saving without an id creates a rule behind the others.
  return (
    <RuleList
      kinds={kinds}
      rules={{ ...query, data: query.data && rules.map(ruleOf) }}
      canEdit={canManage}
      onSave={(rule, id) =>
        id
          ? updateRule({ id, ...rowOf(rule) })
          : createRule({ workspace_id: workspaceId, position: rules.length, ...rowOf(rule) })
      }
      onSwitch={({ id }, enabled) => toggleRule({ id, enabled })}
      onRemove={({ id }) => deleteRule(id)}
    />
  )
}
