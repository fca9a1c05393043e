/**
 * Describes how a workflow is drawn and how its runs are recorded, with a few helpers to measure,
 * place and tell apart nodes. Connections and groups refer to nodes by id instead of holding them.
 * A run carries the names of its workflow and nodes beside their ids, so it can be shown without
 * looking them up.
 */
export interface Point {
  x: number
  y: number
}

export interface RunnelNode {
  id: string
  /** Its kind shows in the beginning: "trigger-", "action-" or "logic-". */
  type: string
  label: string
  /** The top left corner of its card. */
  position: Point
  config: Record<string, string>
  isConfigured: boolean
  measuredHeight?: number
}

export interface RunnelConnection {
  id: string
  sourceId: string
  targetId: string
  label?: string
}

export interface RunnelGroup {
  id: string
  name: string
  color: string
  nodeIds: string[]
}

export interface RunnelNote {
  id: string
  position: Point
  width: number
  height: number
  color: string
  text: string
}

export interface RunnelWorkflow {
  id: string
  name: string
  description: string
  status: 'active' | 'inactive'
  trigger_type: string
  nodes: RunnelNode[]
  connections: RunnelConnection[]
  groups?: RunnelGroup[]
  notes?: RunnelNote[]
  last_run_at?: string
  run_count: number
  /**
   * Part of run_count, not on top of it: the analytics take run_count minus error_count as the
   * successes.
   */
  error_count: number
  created_at: string
  updated_at: string
}

export interface RunnelRunStep {
  node_id: string
  node_label: string
  status: 'success' | 'failed'
  started_at: string
  completed_at: string
  error?: string
}

export interface RunnelRun {
  id: string
  workflow_id: string
  workflow_name: string
  status: 'success' | 'failed' | 'running'
  started_at: string
  completed_at: string
  duration_ms: number
  error_message?: string
  steps: RunnelRunStep[]
}

export const nodeWidth = 220
export const usualHeight = 56
/**
 * Falls back on the usual height until one has been measured; a measured 0 would count.
 */
export const heightOf = ({ measuredHeight }: RunnelNode): number => measuredHeight ?? usualHeight

export const isTrigger = ({ type }: Pick<RunnelNode, 'type'>): boolean =>
  type.startsWith('trigger-')

/** Puts a coordinate on the grid; halves go up. */
export const snap = (value: number): number => Math.floor(value / 20 + 0.5) * 20
