/*
 * Shows the automations of a workspace as cards with their run counts, and lets them be switched,
 * copied, edited and deleted. Rules come from `useEntries('automations')`, the counts from a
 * separate query, and the two meet by rule id. The shared `RuleDialog` edits a shape of its own,
 * so a rule passes through `openedRule` on the way in and `storedRule` on the way out.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Zap } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { RuleDialog } from '#core/rules/RuleDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import type { Stage } from '#lib/deals/deal.ts'
import type { AutomationRule } from '#lib/deals/rules.ts'
import { useCrm } from '../../records/crm.ts'
import { SettingsEmptyState, SettingsSection } from '../SettingsSection.tsx'
import { useEntries } from '../useEntries.ts'
import { AutomationCard } from './AutomationCard.tsx'
import { openedRule, storedRule, useDealRuleKinds } from './useDealRuleKinds.tsx'

/** How often each rule has run, by its id. */
const ruleCounts = (workspaceId: string) =>
  tableQuery<Record<string, number>>({
    key: ['dealwright-rule-counts', workspaceId],
    tables: ['dealwright_runs'],
    // The rows become one record by rule id, so that a card finds its count directly. `Number`
    // makes a count that arrives as text a number.
    read: async () => {
      const rows = await callDatabase('dealwright_rule_counts', { p_workspace_id: workspaceId })
      return Object.fromEntries(rows.map(({ rule_id, runs }) => [rule_id, Number(runs)]))
    },
  })

export function WorkflowList({ stages }: { stages: readonly Stage[] }) {
  const { workspaceId = '' } = useCrm()
  const { entries, save, remove } = useEntries('automations')
  // Until the counts are there, and for a rule that has none, the cards show 0.
  const { data: counts = {} } = useQuery(ruleCounts(workspaceId))
  const [edited, setEdited] = useState<AutomationRule | 'new'>()

  // The rule as it was before editing, or undefined for a new one. `storedRule` takes its id and
  // its switch from it, and `save` gets it as the entry to replace.
  const former = edited === 'new' ? undefined : edited
  const kinds = useDealRuleKinds()

  // Nothing is removed unless the question is confirmed. A copy, by contrast, is saved at once,
  // but under a new id and switched off, so that it doesn't run beside its model before somebody
  // turns it on.
  const deleteRule = async (rule: AutomationRule) => {
    const isSure = await confirm({
      title: `Delete “${rule.name}”?`,
      description: 'What it has begun with deals ends here.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) void remove(rule)
  }
  return (
    <SettingsSection
      title="Workflow Automations"
      description="Build visual multi-step automations with delays, conditions, and branching logic"
      action={
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          New automation
        </Button>
      }
    >
      {entries.length === 0 && (
        <SettingsEmptyState
          icon={Zap}
          title="No automations yet"
          description="Install a recipe, or build one of your own"
        />
      )}
      <ul className="flex flex-col gap-2">
        {entries.map((rule) => (
          <AutomationCard
            key={rule.id}
            automation={rule}
            triggerCount={counts[rule.id] ?? 0}
            stages={stages}
            onToggle={(enabled) => void save(rule, { ...rule, enabled })}
            onEdit={() => setEdited(rule)}
            onDuplicate={() =>
              void save(undefined, {
                ...rule,
                id: crypto.randomUUID(),
                name: `${rule.name} (copy)`,
                enabled: false,
              })
            }
            onDelete={() => void deleteRule(rule)}
          />
        ))}
      </ul>
      {edited && (
        <RuleDialog
          kinds={kinds}
          rule={former && openedRule(former)}
          onSave={(rule) => save(former, storedRule(rule, former))}
          onClose={() => setEdited(undefined)}
        />
      )}
    </SettingsSection>
  )
}
