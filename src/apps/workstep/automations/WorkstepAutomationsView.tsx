import { useQuery } from '@tanstack/react-query'
import { CircleAlert, CircleCheck, LoaderCircle, Pencil, Plus, Trash2, Zap } from 'lucide-react'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readObject } from '#lib/read.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useProject } from '../project/projectTasks.ts'
import { automationRecords, type WorkstepAutomation } from '../records/lists.ts'
import { actionKinds, type Rule, recipes, triggerKinds } from './kinds.ts'
import { RuleDialog } from './RuleDialog.tsx'

const logsOf = (projectId: string, automationId?: string) =>
  tableQuery<Row<'workstep_automation_logs'>[]>({
    key: ['workstep', 'rule-logs', projectId, automationId ?? null],
    tables: ['workstep_automation_logs'],
    read: async (signal) => {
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

const toggleActive = ({ id, project_id, is_active }: WorkstepAutomation) =>
  write({
    run: async () => {
      const rows = supabase.from('workstep_automations').update({ is_active: !is_active })
      const changed = dataOf(await rows.eq('id', id).select('id'))
      if (!changed?.length) throw new Error('You may not change this automation.')
    },
    changes: ['workstep_automations'],
    success: is_active ? 'Automation paused' : 'Automation enabled',
    failure: 'Failed to toggle automation',
    expect: {
      key: automationRecords.list(project_id).queryKey,
      update: (cached) =>
        (cached as WorkstepAutomation[] | undefined)?.map((rule) =>
          rule.id === id ? { ...rule, is_active: !is_active } : rule,
        ),
    },
  })

const ruleOf = (rule: WorkstepAutomation): Rule => ({
  ...rule,
  trigger_config: readObject(rule.trigger_config),
  action_config: readObject(rule.action_config),
})

/** Rules that work for the project, also while nobody is here. */
export default function WorkstepAutomationsView() {
  const { projectId, canEdit } = useProject()
  const { rows: rules, query } = automationRecords.useList(projectId)
  const [edited, setEdited] = useState<{ rule?: Rule; id?: string }>()
  const [chosen, setChosen] = useState<string>()
  const save = async (rule: Rule) => {
    const { name, trigger_type, trigger_config, action_type, action_config } = rule
    const values = { name, trigger_type, trigger_config, action_type, action_config } as never
    if (edited?.id) return automationRecords.update({ id: edited.id, ...(values as object) })
    await automationRecords.add({ ...(values as object), project_id: projectId } as never)
    toast.success(`Automation "${name}" created`)
  }
  const remove = async ({ id, name }: WorkstepAutomation) => {
    const isSure = await confirm({
      title: `Delete “${name}”?`,
      description: 'Its log goes with it.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await automationRecords.remove(id)
  }
  const label = (kinds: typeof triggerKinds, type: string) => {
    const kind = kinds.find(({ value }) => value === type)
    return kind ? `${kind.icon} ${kind.label}` : type
  }
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-6">
      <section aria-label="Rules" className="flex flex-col gap-2">
        {canEdit && (
          <Button size="sm" className="self-end" onClick={() => setEdited({})}>
            <Plus aria-hidden /> New automation
          </Button>
        )}
        <QueryView
          query={query}
          failure="The automations could not be loaded."
          empty={
            <EmptyState
              icon={Zap}
              title="No automations yet"
              description="Begin with one of the recipes below, or write your own rule."
            />
          }
        >
          {() => (
            <ul className="overflow-hidden rounded-lg border bg-card">
              {rules.map((rule) => (
                <li
                  key={rule.id}
                  className="flex min-h-13 items-center gap-2 border-b px-3 last:border-b-0"
                >
                  <button
                    type="button"
                    aria-pressed={chosen === rule.id}
                    title="Show its runs"
                    onClick={() => setChosen(chosen === rule.id ? undefined : rule.id)}
                    className="min-w-0 flex-1 py-2 text-left"
                  >
                    <span className="block truncate font-medium">{rule.name}</span>
                    <span className="block truncate text-muted-foreground text-xs">
                      {label(triggerKinds, rule.trigger_type)} →{' '}
                      {label(actionKinds, rule.action_type)}
                    </span>
                  </button>
                  {canEdit && (
                    <>
                      <IconButton
                        icon={Pencil}
                        size="icon-sm"
                        label={`Edit ${rule.name}`}
                        onClick={() => setEdited({ rule: ruleOf(rule), id: rule.id })}
                      />
                      <IconButton
                        icon={Trash2}
                        size="icon-sm"
                        label={`Delete ${rule.name}`}
                        onClick={() => remove(rule)}
                      />
                    </>
                  )}
                  <Switch
                    aria-label={`${rule.name} is on`}
                    checked={rule.is_active}
                    disabled={!canEdit}
                    onCheckedChange={() => void toggleActive(rule)}
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </section>
      {canEdit && (
        <section aria-label="Recipes">
          <h3 className="mb-2 font-medium">Recipes</h3>
          <div className="grid grid-cols-1 gap-2 sm:grid-cols-2">
            {recipes.map((recipe) => (
              <button
                key={recipe.name}
                type="button"
                onClick={() => setEdited({ rule: recipe })}
                className="rounded-lg border bg-card px-3 py-2.5 text-left hover:border-input"
              >
                <span className="block font-medium">{recipe.name}</span>
                <span className="text-muted-foreground text-xs">{recipe.description}</span>
              </button>
            ))}
          </div>
        </section>
      )}
      <RuleLog projectId={projectId} rules={rules} automationId={chosen} />
      {edited && (
        <RuleDialog
          rule={edited.rule}
          isNew={!edited.id}
          onSave={save}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}

interface RuleLogProps {
  projectId: string
  rules: readonly WorkstepAutomation[]
  automationId: string | undefined
}

function RuleLog({ projectId, rules, automationId }: RuleLogProps) {
  const query = useQuery({
    ...logsOf(projectId, automationId),
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'active') ? 2000 : 30_000,
  })
  const chosen = rules.find(({ id }) => id === automationId)
  if (!query.data?.length && !chosen) return null
  return (
    <section aria-label="Latest runs">
      <h3 className="mb-2 font-medium">
        {chosen ? `Latest runs of “${chosen.name}”` : 'Latest runs'}
      </h3>
      <QueryView
        query={query}
        failure="The log could not be loaded."
        empty={<p className="text-muted-foreground">It hasn’t run yet.</p>}
      >
        {(logs) => (
          <ul className="rounded-lg border bg-card">
            {logs.map(({ id, status, automation_id, task_title, message, executed_at }) => (
              <li
                key={id}
                className="flex min-h-9 items-center gap-2 border-b px-3 last:border-b-0"
              >
                {status === 'failed' ? (
                  <CircleAlert aria-label="Failed" className="size-4 shrink-0 text-destructive" />
                ) : status === 'active' ? (
                  <LoaderCircle aria-label="Runs" className="size-4 shrink-0 animate-spin" />
                ) : (
                  <CircleCheck aria-label="Done" className="size-4 shrink-0 text-success" />
                )}
                <span className="min-w-0 flex-1 truncate">
                  {!chosen && `${rules.find((rule) => rule.id === automation_id)?.name ?? ''}: `}
                  {task_title}
                  {message && <span className="text-destructive"> – {message}</span>}
                </span>
                <time dateTime={executed_at} className="text-muted-foreground text-xs">
                  {timeAgo(executed_at, new Date())}
                </time>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </section>
  )
}
