/*
 * Shows the sample runs as rows that open to reveal their steps. The runs are fixed and come from
 * the samples, so the only state is the id of the open row. Opening one row therefore closes the
 * other. A click changes that id, and the next rendering draws the details under the row that
 * matches.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeExactMoment } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { sampleRuns } from '../model/samples.ts'

/**
 * Statuses of runs and of steps are both looked up here, so each of them needs an entry. The
 * literal types kept by "as const" let the values serve as tones.
 */
const tones = { success: 'success', failed: 'destructive', running: 'primary' } as const

/** What a history of runs would look like. */
export default function RunList() {
  // Undefined means that each row is closed, as at the beginning.
  const [open, setOpen] = useState<string>()
  return (
    <Section
      title={
        <span className="flex items-center gap-2">
          Runs <Badge tone="outline">Sample</Badge>
        </span>
      }
      description="Workflows don’t run yet, so these runs are made up."
    >
      <Card className="divide-y p-0">
        {sampleRuns.map((run) => {
          // A click on the open row sets undefined and closes it; a click on another replaces the
          // id, so run-1 closes as run-2 opens.
          const isOpen = open === run.id
          // In the details, the badge of a step shows its error in place of the status where there
          // is one: "Invalid recipient" at the last step of run-3, "success" at the others.
          return (
            <div key={run.id}>
              <button
                type="button"
                aria-expanded={isOpen}
                onClick={() => setOpen(isOpen ? undefined : run.id)}
                className="flex w-full items-center gap-3 px-4 py-2.5 text-left hover:bg-muted"
              >
                <ChevronRight
                  aria-hidden
                  className={cn('size-4 transition-transform', isOpen && 'rotate-90')}
                />
                <span className="min-w-0 flex-1 truncate font-medium">{run.workflow_name}</span>
                <StatusBadge tone={tones[run.status]}>{run.status}</StatusBadge>
                <span className="w-16 text-right tabular-nums">{run.duration_ms / 1000} s</span>
                <span className="text-muted-foreground text-xs max-sm:hidden">
                  {writeExactMoment(run.started_at)}
                </span>
              </button>
              {isOpen && (
                <div className="px-11 pb-3">
                  {run.error_message && (
                    <p className="mb-2 text-destructive">{run.error_message}</p>
                  )}
                  <ol className="flex flex-col gap-1">
                    {run.steps.map((step) => (
                      <li key={step.node_id} className="flex gap-3">
                        <span className="w-44 truncate">{step.node_label}</span>
                        <StatusBadge tone={tones[step.status]}>
                          {step.error ?? step.status}
                        </StatusBadge>
                      </li>
                    ))}
                  </ol>
                </div>
              )}
            </div>
          )
        })}
      </Card>
    </Section>
  )
}
