/*
 * Defines the rules a helpdesk works by: SLA policies, automation rules and routing rules, each a
 * record list kept per workspace. The automation hook turns stored conditions and actions into
 * readable form before handing rules out, while routing rules are passed on as they are stored.
 * Choosing somebody for a ticket is a database call, not something worked out from the loaded
 * rules.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { readRecordFilter } from '#lib/databases/recordFilters.ts'
import { readActions } from '#lib/support/actions.ts'
import { useHelpdesk } from './desk.ts'

// What happens by itself. The database carries it out, whether or not a window is open.

export type SlaPolicy = Row<'assistra_sla_policies'>
export type RoutingRule = Row<'assistra_routing_rules'>
export type AutomationRule = Row<'assistra_automation_rules'>

export const slaPolicies = defineRecords({
  table: 'assistra_sla_policies',
  key: 'assistra-sla-policies',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  messages: {
    added: 'SLA policy created',
    updated: 'SLA policy updated',
    removed: 'SLA policy deleted',
    refused: 'Failed to update SLA policy',
  },
})

export const automationRules = defineRecords({
  table: 'assistra_automation_rules',
  key: 'assistra-automations',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  messages: {
    added: 'Automation rule created',
    removed: 'Automation rule deleted',
    refused: 'Failed to update rule',
  },
})

/**
 * Taken from the hook's result, so its conditions and actions are the ones already read, unlike
 * the raw columns of AutomationRule.
 */
export type HelpdeskRule = ReturnType<typeof useAutomationRules>['rules'][number]

export function useAutomationRules() {
  const { workspaceId } = useHelpdesk()
  const { rows, isLoading, query } = automationRules.useList(workspaceId)
  // Stored conditions are a bare list, so they are wrapped in an object for readRecordFilter and
  // taken back out of its first group. A rule that yields no group gets an empty list.
  return {
    rules: rows.map((rule) => ({
      ...rule,
      conditions: readRecordFilter({ conditions: rule.conditions }).groups[0]?.conditions ?? [],
      actions: readActions(rule.actions),
    })),
    isLoading,
    query,
    createRule: automationRules.add,
    updateRule: automationRules.update,
    deleteRule: automationRules.remove,
    // The definition above has no message for an update, so this wrapper words the success itself.
    // Its `changes` is empty because the inner update already goes through automationRules.
    toggleRule: ({ id, enabled }: { id: string; enabled: boolean }) =>
      write({
        run: () => automationRules.update({ id, is_enabled: enabled }),
        changes: [],
        success: enabled ? 'Rule enabled' : 'Rule disabled',
        failure: false,
      }),
  }
}

export const routingRules = defineRecords({
  table: 'assistra_routing_rules',
  key: 'assistra-routing-rules',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  messages: {
    added: 'Routing rule created',
    removed: 'Routing rule deleted',
    refused: 'Failed to update rule',
  },
})

/**
 * All three fields are optional, so a ticket can be routed before its channel, priority or tags
 * are known.
 */
interface RoutedTicket {
  channel?: string
  priority?: string
  tags?: readonly string[]
}

export function useRoutingRules() {
  const { workspaceId = '' } = useHelpdesk()
  const { rows, isLoading, query } = routingRules.useList(workspaceId)
  return {
    rules: rows,
    isLoading,
    query,
    createRule: routingRules.add,
    updateRule: routingRules.update,
    deleteRule: routingRules.remove,
    // Routing rules are switched by `is_active`, automation rules by `is_enabled`; the two are not
    // interchangeable.
    toggleRule: ({ id, is_active }: { id: string; is_active: boolean }) =>
      routingRules.update({ id, is_active }),
    /** Who the rules choose for a ticket. The database decides, so that turns are kept. */
    routeTicket: (ticket: RoutedTicket, openCounts: Record<string, number> = {}) =>
      write({
        // Routing names its own rules as changed because keeping turns is part of the database's
        // decision. Without `openCounts` an empty object is sent, so no workload is passed along.
        run: () =>
          callDatabase('assistra_route_ticket', {
            p_workspace_id: workspaceId,
            p_ticket: ticket as never,
            p_open_counts: openCounts,
          }),
        changes: ['assistra_routing_rules'],
      }),
  }
}
