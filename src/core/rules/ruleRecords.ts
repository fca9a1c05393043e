import { useMemo } from 'react'
import type { NewRow, Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { toast } from '#core/ui/toast.tsx'
import { readObject } from '#lib/read.ts'
import { type Rule, readRuleFilter, readRuleSteps } from '#lib/rules/ruleSteps.ts'
import type { ListedRule, RuleKinds } from './ruleKinds.ts'

const readRule = (row: Row<'rules'>): ListedRule => ({
  id: row.id,
  name: row.name,
  description: row.description,
  event: row.event,
  eventSettings: readObject(row.event_settings),
  filter: readRuleFilter(row.filter),
  steps: readRuleSteps(row.steps),
  isActive: row.is_active,
  runCount: row.run_count,
  lastRunAt: row.last_run_at,
  problem: row.problem,
})

const recordsOf = (app: string) =>
  defineRecords({
    table: 'rules',
    key: `rules-${app}`,
    scope: 'workspace_id',
    where: { app },
    order: [
      ['position', 'asc'],
      ['created_at', 'asc'],
    ],
  })

/** The rules of an app in a workspace, or those for one project or mailbox of it. */
export function useRules({ app }: RuleKinds, workspaceId: string | undefined, scopeId?: string) {
  const records = useMemo(() => recordsOf(app), [app])
  const { query } = records.useList(workspaceId)
  const data = useMemo(
    () => query.data?.filter((row) => row.scope_id === (scopeId ?? null)).map(readRule),
    [query.data, scopeId],
  )
  const save = async (rule: Rule & { isActive: boolean }, id?: string) => {
    const { name, description, event, eventSettings, filter, steps, isActive } = rule
    const values = {
      name,
      description,
      event,
      event_settings: eventSettings,
      filter,
      steps,
      is_active: isActive,
    } as unknown as Omit<NewRow<'rules'>, 'workspace_id' | 'app'>
    if (id) return records.update({ id, ...values })
    await records.add({ ...values, workspace_id: workspaceId ?? '', app, scope_id: scopeId })
    toast.success(`Created “${name}”`)
  }
  return {
    rules: { data, error: query.error, refetch: query.refetch },
    save,
    toggle: async ({ id, name }: ListedRule, is_active: boolean) => {
      await records.update({ id, is_active })
      toast.success(`${name} ${is_active ? 'enabled' : 'disabled'}`)
    },
    remove: async ({ id, name }: ListedRule) => {
      await records.remove(id)
      toast.success(`Deleted “${name}”`)
    },
  }
}
