import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { readSteps, type WorkflowStep } from '#lib/signing/workflowSteps.ts'

export interface Workflow {
  id: string
  name: string
  description: string | null
  steps: WorkflowStep[]
  isActive: boolean
  runsCount: number
  lastRunAt: string | null
  trigger: string | null
}

export type WorkflowRun = Row<'inkseal_workflow_runs'>
export type WorkflowStepResult = Row<'inkseal_workflow_step_results'>

const workflowRecords = defineRecords({
  table: 'inkseal_workflows',
  key: 'inkseal-workflows',
  scope: 'workspace_id',
  order: [['updated_at', 'desc']],
  alsoChanges: ['inkseal_workflow_runs'],
})

export const toWorkflow = (row: Row<'inkseal_workflows'>): Workflow => ({
  id: row.id,
  name: row.name,
  description: row.description,
  steps: readSteps(row.steps),
  isActive: row.is_active,
  runsCount: row.runs_count,
  lastRunAt: row.last_run_at,
  trigger: row.trigger_event,
})

export function useInksealWorkflows(workspaceId: string | undefined) {
  const { rows, isLoading, query } = workflowRecords.useList(workspaceId)
  const workflows = useMemo(() => rows.map(toWorkflow), [rows])
  return {
    workflows,
    isLoading,
    error: query.error,
    query,
    createWorkflow: workflowRecords.add,
    updateWorkflow: workflowRecords.update,
    deleteWorkflow: workflowRecords.remove,
  }
}

const mostRuns = 100
type ListedRun = WorkflowRun & {
  inkseal_documents: { title: string } | null
  inkseal_workflows: { name: string } | null
}

const runsOf = (workspaceId: string | undefined, workflowId?: string) =>
  tableQuery<ListedRun[]>({
    key: ['inkseal-workflow-runs', workspaceId ?? null, workflowId ?? 'all'],
    tables: ['inkseal_workflow_runs', 'inkseal_workflow_step_results'],
    enabled: Boolean(workspaceId),
    staleTime: 15_000,
    read: async (signal) => {
      const own = {
        workspace_id: workspaceId ?? '',
        ...(workflowId && { workflow_id: workflowId }),
      }
      const answer = await supabase
        .from('inkseal_workflow_runs')
        .select('*, inkseal_documents (title), inkseal_workflows (name)')
        .match(own)
        .order('started_at', { ascending: false })
        .limit(mostRuns)
        .abortSignal(signal)
      return (dataOf(answer) ?? []) as ListedRun[]
    },
  })

export interface WorkflowRunStats {
  totalRuns: number
  successRate: number
  avgDurationMs: number
  failedRuns: number
  runningRuns: number
}

export function runStats(
  runs: readonly Pick<WorkflowRun, 'status' | 'duration_ms'>[],
): WorkflowRunStats {
  const count = (status: string) => runs.filter((run) => run.status === status).length
  const total = runs.length
  const time = runs.reduce((sum, run) => sum + (run.duration_ms ?? 0), 0)
  return {
    totalRuns: total,
    successRate: total && Math.round((100 * count('completed')) / total),
    avgDurationMs: total && Math.round(time / total),
    failedRuns: count('failed'),
    runningRuns: count('running'),
  }
}

/** Runs a workflow for an agreement now. */
const createRun = (run: { workspace_id: string; workflow_id: string; document_id: string }) =>
  write({
    run: async () =>
      dataOf(await supabase.from('inkseal_workflow_runs').insert(run).select().single()),
    changes: ['inkseal_workflow_runs', 'inkseal_workflows'],
    success: 'The workflow runs',
  })

const updateRun = ({ id, ...values }: { id: string; status: string }) =>
  write({
    run: async () =>
      dataOf(
        await supabase.from('inkseal_workflow_runs').update(values).eq('id', id).select().single(),
      ),
    changes: ['inkseal_workflow_runs'],
  })

export function useInksealWorkflowRuns(workspaceId: string | undefined, workflowId?: string) {
  const query = useQuery(runsOf(workspaceId, workflowId))
  const { data: runs = [], isLoading, error } = query
  return { runs, stats: runStats(runs), isLoading, error, query, createRun, updateRun }
}

export const useInksealWorkflowStepResults = (runId: string) => {
  const { data = [], isLoading } = useQuery(
    tableQuery<WorkflowStepResult[]>({
      key: ['inkseal-workflow-step-results', runId],
      tables: ['inkseal_workflow_step_results'],
      read: async (signal) =>
        dataOf(
          await supabase
            .from('inkseal_workflow_step_results')
            .select()
            .eq('run_id', runId)
            .order('created_at')
            .order('position')
            .abortSignal(signal),
        ) ?? [],
    }),
  )
  return { data, isLoading }
}

/** What waits for the decision of whoever is signed in. */
export const useMyApprovals = (workspaceId: string | undefined) =>
  useQuery(
    tableQuery({
      key: ['inkseal-my-approvals', workspaceId ?? null],
      tables: ['inkseal_workflow_step_results', 'inkseal_delegations'],
      enabled: Boolean(workspaceId),
      read: () => callDatabase('inkseal_my_approvals', { p_workspace_id: workspaceId ?? '' }),
    }),
  )

export const decideStep = (id: string, isApproved: boolean, note = '') =>
  write<void>({
    run: async () =>
      void (await callDatabase('inkseal_decide_step', {
        p_id: id,
        p_is_approved: isApproved,
        p_note: note,
      })),
    changes: ['inkseal_workflow_step_results', 'inkseal_workflow_runs'],
    success: isApproved ? 'Approved' : 'Refused',
  })
