/*
 * Plays a test run of a workflow: it takes the nodes in order, waits a little at each, makes up
 * data and records states, data and log entries to be shown. One run goes at a time, and it halts
 * at breakpoints until resumeSim is called. States and data belong to the workflow that ran last
 * and are withheld from others, while breakpoints are kept for each workflow. Chance and waiting
 * can be passed in, which makes the outcome of a run predictable.
 */
import { useCallback, useRef, useState } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { computeExecutionOrder } from '../model/graph.ts'
import { getNodeType } from '../model/nodeCatalogue.ts'
import type { RunnelWorkflow } from '../model/workflow.ts'
import { mockNodeData } from './mockNodeData.ts'

export interface ExecLogEntry {
  id: string
  timestamp: string
  /**
   * "system" in entries about the run as a whole.
   */
  nodeId: string
  nodeLabel: string
  nodeIcon: string
  status: 'running' | 'paused' | 'success' | 'failed'
  message: string
}

export type NodeState = 'running' | 'success' | 'failed'

interface Chance {
  random: () => number
  wait: (ms: number) => Promise<void>
}

/**
 * A single object outside the hook, so its functions stay the same between renderings and
 * runSimulation isn't made anew because of them.
 */
const chance: Chance = {
  random: Math.random,
  wait: (ms) => new Promise((done) => setTimeout(done, ms)),
}

type NodeStates = Record<string, NodeState | undefined>
type NodeData = Record<string, { input: object; output: object }>

/** What a workflow has to show that didn't run: ids of nodes are unique only within their workflow. */
const noStates: NodeStates = {}
const noData: NodeData = {}
/**
 * Shared for the same reason: runSimulation depends on the identity of the set.
 */
const noBreakpoints: ReadonlySet<string> = new Set()

/** Walks through a workflow with made-up data. Nothing outside hears of it. */
export function useWorkflowSimulation(
  workflow: RunnelWorkflow | undefined,
  { random, wait }: Chance = chance,
) {
  const [simRunning, setRunning] = useState(false)
  const [simPaused, setPaused] = useState(false)
  const [simNodeStates, setStates] = useState(noStates)
  const [simNodeData, setData] = useState(noData)
  const [showDataPreview, setShowDataPreview] = useState(false)
  const [allBreakpoints, setBreakpoints] = useState<Record<string, ReadonlySet<string>>>({})
  // Compared with the current id below, as two workflows may both have a node "n1".
  const [ranId, setRanId] = useState<string>()
  const [execLog, setLog] = useState<ExecLogEntry[]>([])
  // A ref changes at once, whereas a second click before the next rendering would still find
  // simRunning false.
  const isBusy = useRef(false)
  const id = workflow?.id ?? ''
  const breakpoints = allBreakpoints[id] ?? noBreakpoints
  // Filled just while a run stands at a breakpoint; at other times resumeSim does nothing.
  const resume = useRef<(() => void) | undefined>(undefined)

  const runSimulation = useCallback(async () => {
    if (isBusy.current || !workflow || workflow.nodes.length === 0) return
    isBusy.current = true
    const { nodes, connections } = workflow
    // Adds to the log through an updater, because this function lives as long as the run and would
    // otherwise see the log as it was at the start.
    const log = (entry: Omit<ExecLogEntry, 'id' | 'timestamp'>) =>
      setLog((before) => [
        ...before,
        {
          id: `log-${Date.now()}-${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`,
          timestamp: new Date().toISOString(),
          ...entry,
        },
      ])
    const whole = { nodeId: 'system', nodeLabel: 'Simulation' }
    setRanId(workflow.id)
    setRunning(true)
    setStates({})
    setData({})
    setPaused(false)
    setLog([])
    setShowDataPreview(true)

    // The keys of a map come in order of insertion, which is taken here as the order of execution.
    const order = [...computeExecutionOrder(nodes, connections).keys()]
    log({
      ...whole,
      nodeIcon: '▶',
      status: 'running',
      message: `Starting execution of ${order.length} nodes`,
    })
    for (const nodeId of order) {
      const node = nodes.find(({ id }) => id === nodeId)
      const nodeLabel = node?.label ?? nodeId
      const own = { nodeId, nodeLabel, nodeIcon: getNodeType(node?.type ?? '')?.label ?? 'Node' }
      // The set is the one from the rendering that started the run, so a breakpoint changed midway
      // counts from the next run on.
      if (breakpoints.has(nodeId)) {
        setPaused(true)
        log({ ...own, status: 'paused', message: 'Paused at breakpoint' })
        toast.info(`Paused at breakpoint: "${nodeLabel}"`)
        // Hands the end of this wait to resumeSim through the ref.
        await new Promise<void>((done) => {
          resume.current = done
        })
        resume.current = undefined
        setPaused(false)
        log({ ...own, status: 'running', message: 'Resumed from breakpoint' })
      }
      setStates((before) => ({ ...before, [nodeId]: 'running' }))
      log({ ...own, status: 'running', message: 'Executing...' })
      // From 600 to just under 1000 ms; a draw of 0.5 gives 800.
      await wait(600 + random() * 400)
      // About nine nodes in ten succeed; a draw of 0.1 or less fails.
      const isFine = random() > 0.1
      const dataOf = (side: 'input' | 'output') =>
        node ? mockNodeData(node.type, side, node.config, random) : {}
      // The data preview tells a failure by the key "error".
      const output = isFine ? dataOf('output') : { error: 'Simulated failure' }
      setData((before) => ({ ...before, [nodeId]: { input: dataOf('input'), output } }))
      setStates((before) => ({ ...before, [nodeId]: isFine ? 'success' : 'failed' }))
      if (!isFine) {
        log({ ...own, status: 'failed', message: 'Error: simulated failure' })
        toast.error(`Node "${nodeLabel}" failed (simulated)`)
        break
      }
      // Made up as well, between 300 and 1000, and unrelated to the wait above.
      const duration = Math.round(300 + random() * 700)
      log({ ...own, status: 'success', message: `Completed in ${duration}ms` })
    }
    log({ ...whole, nodeIcon: '✓', status: 'success', message: 'Test run complete' })
    // Leaves the last marks in view for a moment before the states are cleared. The data is kept,
    // and a new run can start once isBusy is false again.
    await wait(800)
    setRunning(false)
    setStates({})
    setPaused(false)
    isBusy.current = false
    toast.success('Test run complete')
  }, [workflow, breakpoints, random, wait])

  return {
    simRunning,
    simPaused,
    simNodeStates: ranId === id ? simNodeStates : noStates,
    simNodeData: ranId === id ? simNodeData : noData,
    showDataPreview,
    setShowDataPreview,
    breakpoints,
    execLog,
    runSimulation,
    resumeSim: useCallback(() => resume.current?.(), []),
    toggleBreakpoint: useCallback(
      (nodeId: string) => {
        setBreakpoints((before) => {
          // React needs a new set to notice the change, and without earlier breakpoints the copy
          // is simply empty. delete returns false for a node that wasn't there, which is then
          // added.
          const next = new Set(before[id])
          if (!next.delete(nodeId)) next.add(nodeId)
          return { ...before, [id]: next }
        })
      },
      [id],
    ),
    clearExecLog: useCallback(() => setLog([]), []),
  }
}

export type Simulation = ReturnType<typeof useWorkflowSimulation>
