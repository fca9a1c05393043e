/*
 * Holds three ready-made workflows and three past runs built from two of them. All times are
 * reckoned back from the one moment when the module is loaded, so the samples look recent and
 * agree with each other. Small builders fill in what nodes, lines and runs have in common. A run
 * takes its steps from its workflow, in the order that computeExecutionOrder gives, so the
 * workflows have to be defined before the runs.
 */
import { computeExecutionOrder } from './graph.ts'
import type { RunnelNode, RunnelRun, RunnelWorkflow } from './workflow.ts'

/**
 * Read just once, so that a workflow and its run name the same instant: last_run_at of wf-1 and
 * started_at of run-1 are both exactly one hour before this.
 */
const loaded = Date.now()
const hour = 3_600_000
const ago = (ms: number) => new Date(loaded - ms).toISOString()

const node = (
  id: string,
  [type, label]: [string, string],
  [x, y]: [number, number],
  config: Record<string, string>,
): RunnelNode => ({ id, type, label, position: { x, y }, config, isConfigured: true })
const line = (id: string, sourceId: string, targetId: string) => ({ id, sourceId, targetId })

/** What everyone begins with. */
export const sampleWorkflows: RunnelWorkflow[] = [
  {
    id: 'wf-1',
    name: 'Follow up on new leads',
    description: 'Adds a task and writes a welcome for every new deal.',
    status: 'active',
    trigger_type: 'app_event',
    nodes: [
      node('n1', ['trigger-app-event', 'New deal'], [100, 200], {
        app: 'dealwright',
        event: 'deal.created',
      }),
      node('n2', ['action-create-task', 'Plan a call'], [400, 120], {
        project: 'Sales',
        title: 'Call {{deal.contact}}',
      }),
      node('n3', ['action-send-email', 'Welcome'], [400, 300], {
        to: '{{deal.email}}',
        subject: 'Good to meet you',
      }),
    ],
    connections: [line('c1', 'n1', 'n2'), line('c2', 'n1', 'n3')],
    last_run_at: ago(hour),
    run_count: 47,
    error_count: 2,
    created_at: ago(14 * 24 * hour),
    updated_at: ago(hour),
  },
  {
    id: 'wf-2',
    name: 'Daily stand-up',
    description: 'Reminds the team every morning.',
    status: 'active',
    trigger_type: 'schedule',
    nodes: [
      node('n1', ['trigger-schedule', 'Every morning'], [100, 200], { cron: '0 9 * * *' }),
      node('n2', ['action-send-notification', 'Remind the team'], [400, 200], {
        channel: 'team',
        message: 'What is next today?',
      }),
    ],
    connections: [line('c1', 'n1', 'n2')],
    last_run_at: ago(2 * hour),
    run_count: 120,
    error_count: 0,
    created_at: ago(30 * 24 * hour),
    updated_at: ago(2 * hour),
  },
  {
    id: 'wf-3',
    name: 'Overdue invoices',
    description: 'Writes to customers whose invoices are overdue.',
    status: 'inactive',
    trigger_type: 'schedule',
    nodes: [
      node('n1', ['trigger-schedule', 'Each day'], [100, 200], { cron: '0 8 * * *' }),
      node('n2', ['action-filter', 'Only overdue ones'], [350, 200], {
        condition: 'invoice.due_date < today',
      }),
      node('n3', ['action-send-email', 'Remind the customer'], [600, 200], {
        to: '{{customer.email}}',
      }),
    ],
    connections: [line('c1', 'n1', 'n2'), line('c2', 'n2', 'n3')],
    run_count: 0,
    error_count: 0,
    created_at: ago(3 * 24 * hour),
    updated_at: ago(3 * 24 * hour),
  },
]

/**
 * The list of ends needs one rising entry for each node of the workflow, as run() reads it by the
 * index of the step and takes the last one as the duration of the whole.
 */
interface SampleRun {
  id: string
  workflow: RunnelWorkflow
  /**
   * How long before the loading of the module the run began, in milliseconds.
   */
  before: number
  /** When each step ends, in milliseconds from the start. */
  ends: number[]
  /**
   * Makes the run fail at its last step; without it, each step succeeds.
   */
  error?: string
}

/**
 * Each step starts where the one before it ended, and the first at 0. With ends of [500, 1000,
 * 2000] the second step lasts from 500 to 1000 and the run takes 2000 ms. An error marks the run
 * and its last step, and is worked into the message of the run: "Invalid recipient" becomes "Email
 * delivery failed: invalid recipient address".
 */
function run({ id, workflow, before, ends, error }: SampleRun): RunnelRun {
  const start = loaded - before
  const at = (ms: number) => new Date(start + ms).toISOString()
  const order = computeExecutionOrder(workflow.nodes, workflow.connections)
  // toSorted gives a new array, where sort would reorder the nodes of the shared sample itself.
  // Each node needs a rank in the order, which the assertions take for granted.
  const steps = workflow.nodes.toSorted((a, b) => order.get(a.id)! - order.get(b.id)!)
  return {
    id,
    workflow_id: workflow.id,
    workflow_name: workflow.name,
    status: error ? 'failed' : 'success',
    started_at: at(0),
    completed_at: at(ends.at(-1)!),
    duration_ms: ends.at(-1)!,
    ...(error && { error_message: `Email delivery failed: ${error.toLowerCase()} address` }),
    steps: steps.map((step, i) => ({
      node_id: step.id,
      node_label: step.label,
      started_at: at(ends[i - 1] ?? 0),
      completed_at: at(ends[i]!),
      status: error && i === steps.length - 1 ? 'failed' : 'success',
      ...(error && i === steps.length - 1 && { error }),
    })),
  }
}

/**
 * The cast tells the compiler that these entries exist, but checks nothing: the first two
 * workflows above have to stay in this order.
 */
const [leads, standUp] = sampleWorkflows as [RunnelWorkflow, RunnelWorkflow, RunnelWorkflow]
export const sampleRuns: RunnelRun[] = [
  run({ id: 'run-1', workflow: leads, before: hour, ends: [500, 1000, 2000] }),
  run({ id: 'run-2', workflow: standUp, before: 2 * hour, ends: [200, 500] }),
  run({
    id: 'run-3',
    workflow: leads,
    before: 24 * hour,
    ends: [500, 1000, 2000],
    error: 'Invalid recipient',
  }),
]
