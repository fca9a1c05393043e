import { ChevronDown, Square } from 'lucide-react'
import { useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { shortDuration } from './shortDuration.ts'
import { WorkflowRunTimeline } from './WorkflowRunTimeline.tsx'
import { useInksealWorkflowRuns } from './workflows.ts'

const tones: Record<string, Tone> = { completed: 'success', failed: 'destructive' }
const words: Record<string, string> = {
  completed: 'Completed',
  failed: 'Failed',
  running: 'Running',
}

/** How a workflow's latest runs went. */
export function WorkflowRuns(props: { workspaceId: string; workflowId: string }) {
  const { stats, query, updateRun } = useInksealWorkflowRuns(props.workspaceId, props.workflowId)
  const [openId, setOpenId] = useState<string>()
  const figures = [
    ['Runs', stats.totalRuns],
    ['Successful', `${stats.successRate} %`],
    ['Average', shortDuration(stats.avgDurationMs)],
    ['Failed', stats.failedRuns],
    ['Running', stats.runningRuns],
  ] as const
  return (
    <Section title="Runs">
      <dl className="grid grid-cols-5 gap-2 max-sm:grid-cols-2">
        {figures.map(([label, value]) => (
          <div key={label} className="rounded-md border bg-card px-3 py-2">
            <dt className="text-muted-foreground text-xs">{label}</dt>
            <dd className="font-semibold text-base tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <QueryView
        query={query}
        failure="The runs could not be loaded."
        empty={
          <EmptyHint icon={Square} title="No runs yet" hint="Each run shows here, step by step." />
        }
      >
        {(runs) => (
          <ul className="divide-y rounded-lg border bg-card">
            {runs.map((run) => {
              const isOpen = run.id === openId
              return (
                <li key={run.id}>
                  <div className="flex min-h-11 items-center gap-3 px-3">
                    <button
                      type="button"
                      aria-expanded={isOpen}
                      onClick={() => setOpenId(isOpen ? undefined : run.id)}
                      className="flex min-w-0 flex-1 items-center gap-3 py-2 text-left"
                    >
                      <ChevronDown
                        aria-hidden
                        className={cn(
                          'size-4 shrink-0 transition-transform',
                          !isOpen && '-rotate-90',
                        )}
                      />
                      <span className="min-w-0 flex-1 truncate">
                        {run.inkseal_documents?.title ?? 'A deleted agreement'}
                      </span>
                      <span className="text-muted-foreground text-xs tabular-nums">
                        {writeMoment(run.started_at)}
                      </span>
                      <StatusBadge tone={tones[run.status] ?? 'primary'} className="w-24">
                        {words[run.status] ?? run.status}
                      </StatusBadge>
                    </button>
                    {run.status === 'running' && (
                      <IconButton
                        icon={Square}
                        label="Stop this run"
                        size="icon-sm"
                        onClick={() => void updateRun({ id: run.id, status: 'failed' })}
                      />
                    )}
                  </div>
                  {isOpen && (
                    <div className="border-t px-4 pt-4">
                      <WorkflowRunTimeline runId={run.id} />
                    </div>
                  )}
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
    </Section>
  )
}
