/*
 * Lays out side by side the made-up input and output of the nodes that a test run has got through.
 * The data of the simulation decides which nodes appear and its states which mark they bear, while
 * the workflow lends labels and types. Closing is passed on to the simulation, as no flag is kept
 * here.
 */
import { CircleCheck, CircleX, X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { getNodeType } from '../model/nodeCatalogue.ts'
import type { RunnelWorkflow } from '../model/workflow.ts'
import type { Simulation } from './useWorkflowSimulation.ts'

interface DataPreviewPanelProps {
  workflow: RunnelWorkflow
  simulation: Simulation
}

/** What each node would have got and given. */
export function DataPreviewPanel({ workflow, simulation }: DataPreviewPanelProps) {
  const { simNodeData, simNodeStates, setShowDataPreview } = simulation
  // Keys keep the order in which they were added unless they look like whole numbers, so ids such
  // as "n1" appear in the order of the run.
  const entries = Object.entries(simNodeData)
  // Data comes in when a node has finished, so there is nothing to draw before the first one has.
  if (entries.length === 0) return null
  return (
    <section
      aria-label="Data preview"
      className="relative flex gap-3 overflow-x-auto border-t bg-card p-3 pr-10 text-xs"
    >
      {entries.map(([id, { input, output }]) => {
        // A node may have been deleted since the run; its card then shows the id and a plain icon.
        const node = workflow.nodes.find((each) => each.id === id)
        // States are cleared at the end of a run but data isn't, so the marks go and the cards
        // stay.
        const state = simNodeStates[id]
        // Judged by the output and not by the state, so the red ink outlasts the run.
        const isFailed = 'error' in output
        const box = 'max-h-12 overflow-auto rounded-sm bg-accent p-1.5 font-mono text-2xs'
        return (
          <div key={id} className="min-w-55 flex-1">
            <p className="flex items-center gap-1.5 font-medium">
              <span aria-hidden>{getNodeType(node?.type ?? '')?.icon ?? '▫️'}</span>
              <span className="truncate">{node?.label ?? id}</span>
              {state === 'success' && (
                <CircleCheck aria-label="Done" className="size-3.5 text-success" />
              )}
              {state === 'failed' && (
                <CircleX aria-label="Failed" className="size-3.5 text-destructive" />
              )}
            </p>
            <p className="mt-1 text-muted-foreground">Input</p>
            <pre className={box}>{JSON.stringify(input, null, 1)}</pre>
            <p className="mt-1 text-muted-foreground">Output</p>
            <pre className={`${box} ${isFailed ? 'text-destructive' : ''}`}>
              {JSON.stringify(output, null, 1)}
            </pre>
          </div>
        )
      })}
      <IconButton
        icon={X}
        size="icon-sm"
        label="Close the data preview"
        className="absolute top-2 right-2"
        onClick={() => setShowDataPreview(false)}
      />
    </section>
  )
}
