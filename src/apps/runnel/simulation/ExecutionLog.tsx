/*
 * Draws the log of a test run as a section that folds. The entries and the flags for running and
 * paused are passed in, and clearing is handed back through onClear; only the folding is kept
 * here. The header tells how the run stands and how many entries there are, and the list below
 * gives each entry its time, icon and words.
 */
import { ChevronDown, CircleCheck, CircleX, LoaderCircle, Pause } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeInWords } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import type { ExecLogEntry } from './useWorkflowSimulation.ts'

interface ExecutionLogProps {
  entries: readonly ExecLogEntry[]
  isRunning: boolean
  isPaused: boolean
  onClear: () => void
}

/**
 * One look for each status that an entry can have; the rows below pick theirs by it.
 */
const looks = {
  running: { icon: LoaderCircle, ink: 'text-primary' },
  paused: { icon: Pause, ink: 'text-warning' },
  success: { icon: CircleCheck, ink: 'text-success' },
  failed: { icon: CircleX, ink: 'text-destructive' },
}

/** What a test run has done so far. */
export function ExecutionLog({ entries, isRunning, isPaused, onClear }: ExecutionLogProps) {
  // Stands before the early return because hooks have to run at each rendering. The choice also
  // outlasts an empty log, as returning null doesn't unmount the component.
  const [isOpen, setOpen] = useState(true)
  // During a run an empty log still shows, so clearing it midway leaves the header and a line that
  // says it is waiting.
  if (entries.length === 0 && !isRunning) return null
  return (
    <section aria-label="Execution Log" className="border-t bg-card">
      <div className="flex items-center gap-2 px-3 py-1">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className="flex flex-1 items-center gap-2 text-left font-medium"
        >
          <ChevronDown
            aria-hidden
            className={cn('size-4 transition-transform', !isOpen && '-rotate-90')}
          />
          Execution Log
          {isRunning && (
            <span className="flex items-center gap-1 font-normal text-muted-foreground text-xs">
              {!isPaused && <Spinner className="size-3" />} {isPaused ? 'Paused' : 'Running'}
            </span>
          )}
          <span className="font-normal text-muted-foreground text-xs">
            {entries.length} entries
          </span>
        </button>
        {entries.length > 0 && (
          <Button variant="ghost" size="sm" onClick={onClear}>
            Clear
          </Button>
        )}
      </div>
      {isOpen && (
        <ol className="max-h-36 overflow-y-auto px-3 pb-2 text-xs">
          {entries.length === 0 && <li>Waiting for execution to start...</li>}
          {entries.map(({ id, timestamp, status, nodeIcon, nodeLabel, message }, i) => {
            // Entries keep the status they were written with, so "running" ones remain in the list
            // after their node is done. The icon turns just while such an entry is the last and
            // the run goes on: once "success" or "paused" follows, it stands still.
            const { icon: Icon, ink } = looks[status]
            // What has come to an end stands still.
            const isLatest = status === 'running' && isRunning && i === entries.length - 1
            return (
              <li key={id} className="flex items-center gap-2 py-0.5">
                <span className="text-muted-foreground tabular-nums">
                  {writeInWords(timestamp, { timeStyle: 'medium' })}
                </span>
                <Icon aria-hidden className={cn('size-3.5', ink, isLatest && 'animate-spin')} />
                <span className="text-muted-foreground">{nodeIcon}</span>
                <strong className="font-medium">{nodeLabel}</strong>
                {message}
              </li>
            )
          })}
        </ol>
      )}
    </section>
  )
}
