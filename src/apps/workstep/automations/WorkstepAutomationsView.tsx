/*
 * Shows a project's automations in the shared rule list and the log of their runs below it. A row
 * keeps one trigger and one action in flat columns, while the list works with rules made of steps,
 * so ruleOf turns rows into rules for showing and rowOf turns them back for saving. Asking for the
 * runs of a rule sets chosen, which narrows the log to that rule until "Show all" clears it.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { RuleList } from '#core/rules/RuleList.tsx'
import { RunList } from '#core/rules/RunList.tsx'
import type { ListedRule } from '#core/rules/ruleKinds.ts'
import { Button } from '#core/ui/Button.tsx'
import { readObject } from '#lib/read.ts'
import type { Rule } from '#lib/rules/ruleSteps.ts'
import { useProject } from '../project/projectTasks.ts'
import { automationRecords, type WorkstepAutomation } from '../records/lists.ts'
import { useTaskRuleKinds } from './useTaskRuleKinds.ts'

/**
 * Describes the query for the latest 50 runs, of the project or of one automation. The automation
 * is part of the key, with null for all, so each selection has its own cache entry.
 */
const logsOf = (projectId: string, automationId?: string) =>
  tableQuery<Row<'workstep_automation_logs'>[]>({
    key: ['workstep', 'rule-logs', projectId, automationId ?? null],
    tables: ['workstep_automation_logs'],
    read: async (signal) => {
      // The automation is filtered in the query itself, so the limit counts its own runs and not
      // what is left of the project's last 50. Ordering by id as well keeps runs of the same
      // moment in a fixed order.
      const rows = supabase.from('workstep_automation_logs').select().eq('project_id', projectId)
      return (
        dataOf(
          await (automationId ? rows.eq('automation_id', automationId) : rows)
            .order('executed_at', { ascending: false })
            .order('id')
            .limit(50)
            .abortSignal(signal),
        ) ?? []
      )
    },
  })

/**
 * Fills in what a row does not hold: an empty description, a filter without conditions, and one
 * step whose fixed id is enough because it stands alone.
 */
const ruleOf = (row: WorkstepAutomation): ListedRule => ({
  id: row.id,
  name: row.name,
  description: '',
  event: row.trigger_type,
  eventSettings: readObject(row.trigger_config),
  filter: { logic: 'and', conditions: [] },
  steps: [
    { kind: 'act', id: 'act', action: row.action_type, settings: readObject(row.action_config) },
  ],
  isActive: row.is_active,
})

/**
 * The reverse of ruleOf. A row has room for one action, so only the first step is read.
 */
function rowOf({
  name,
  event,
  eventSettings,
  steps: [step],
  isActive,
}: Rule & { isActive: boolean }) {
  // Also catches an empty list of steps, where step is undefined.
  if (step?.kind !== 'act') throw new Error('Choose what the rule does.')
  return {
    name,
    trigger_type: event,
    trigger_config: eventSettings as never,
    action_type: step.action,
    action_config: step.settings as never,
    is_active: isActive,
  }
}

const toggleActive = ({ id }: ListedRule, is_active: boolean) =>
  write({
    // Sends only the id and the switch, so the rule's other columns are not part of the update.
    run: () => automationRecords.update({ id, is_active }),
    changes: [],
    success: is_active ? 'Automation enabled' : 'Automation paused',
    failure: 'Failed to toggle automation',
  })

/** Rules that work for the project, also while nobody is here. */
export default function WorkstepAutomationsView() {
  const { projectId, canEdit } = useProject()
  const kinds = useTaskRuleKinds()
  const { query } = automationRecords.useList(projectId)
  const [chosen, setChosen] = useState<ListedRule>()
  const save = (rule: Rule & { isActive: boolean }, id?: string) =>
    id
      ? automationRecords.update({ id, ...rowOf(rule) })
      : write({
          // Only a new row gets the project's id. rowOf is called inside run, so an error it
          // throws arises within write and not before it.
          run: () => automationRecords.add({ ...rowOf(rule), project_id: projectId } as never),
          changes: [],
          success: `Automation "${rule.name}" created`,
          failure: false,
        })
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-6">
      <RuleList
        kinds={kinds}
        rules={{ ...query, data: query.data?.map(ruleOf) }}
        canEdit={canEdit}
        onSave={save}
        onSwitch={toggleActive}
        onRemove={({ id }) => automationRecords.remove(id)}
        onShowRuns={setChosen}
      />
      <RuleLog
        projectId={projectId}
        rules={query.data ?? []}
        chosen={chosen}
        onShowAll={() => setChosen(undefined)}
      />
    </div>
  )
}

interface RuleLogProps {
  projectId: string
  rules: readonly WorkstepAutomation[]
  chosen: ListedRule | undefined
  onShowAll: () => void
}

function RuleLog({ projectId, rules, chosen, onShowAll }: RuleLogProps) {
  const query = useQuery({
    ...logsOf(projectId, chosen?.id),
    // Asks every 2 seconds while a loaded run is still active, otherwise every 30. Before the
    // first data arrives the slower pace holds.
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'active') ? 2000 : 30_000,
  })
  // Without runs the section is left out, but not once a rule is chosen: then it stays, so that
  // "Show all" can still be reached.
  if (!query.data?.length && !chosen) return null
  // The rule's name is left out when the heading already shows it. It is also undefined when the
  // automation is no longer among the rules.
  const runs = query.data?.map((log) => ({
    id: log.id,
    rule: chosen ? undefined : rules.find(({ id }) => id === log.automation_id)?.name,
    record: log.task_title,
    status: log.status,
    error: log.message,
    at: log.executed_at,
  }))
  return (
    <section aria-label="Latest runs">
      <div className="flex min-h-8 items-center justify-between">
        <h3 className="font-medium">
          {chosen ? `Latest runs of “${chosen.name}”` : 'Latest runs'}
        </h3>
        {chosen && (
          <Button variant="ghost" size="sm" onClick={onShowAll}>
            Show all
          </Button>
        )}
      </div>
      <RunList runs={{ ...query, data: runs }} />
    </section>
  )
}
