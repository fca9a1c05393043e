/*
 * Reports on a machine translation run: a progress bar while it is running, and afterwards a
 * notice if it failed or left segments out. The run comes from the parent as a record, and
 * stopping goes to stopMachine with its id.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { type MachineRun as Run, stopMachine } from '../records/machineRuns.ts'

/** How far the model is with the file, and what became of it. */
export function MachineRun({ run, canEdit }: { run: Run | null | undefined; canEdit: boolean }) {
  const { figure } = useNotation()
  // Holds the id of the run whose notice was closed, not a yes or no, so the notice of a later run
  // still appears.
  const [read, setRead] = useState<string>()
  if (!run) return null
  // Segments left out count as dealt with: 40 done and 2 left out of 100 stand at 42. The maximum
  // is at least 1, so a run with a total of 0 does not give an empty scale.
  if (run.status === 'running') {
    return (
      <div className="flex shrink-0 items-center gap-3 border-b px-4 py-2">
        <Progress
          className="flex-1"
          label="Machine translation. It goes on when you leave."
          value={run.done + run.left_out}
          max={Math.max(1, run.total)}
          valueText={`${figure(run.done + run.left_out)} of ${figure(run.total)}`}
        />
        {canEdit && (
          <Button size="sm" variant="outline" onClick={() => stopMachine(run.id)}>
            Stop
          </Button>
        )}
      </div>
    )
  }
  // An hour in milliseconds, counted from the start of the run and not its end. The clock is read
  // during render, so an open notice goes away at the next render after that.
  const isOld = Date.now() - Date.parse(run.created_at) > 3_600_000
  if (read === run.id || isOld || (!run.failure && run.left_out === 0)) return null
  return (
    <Notice
      tone={run.failure ? 'destructive' : 'warning'}
      title={run.failure ? 'Batch translation failed' : 'Some segments were left out'}
      className="rounded-none"
      actions={
        <Button size="sm" variant="ghost" onClick={() => setRead(run.id)}>
          Close
        </Button>
      }
    >
      {run.failure ?? `${counted(run.left_out, 'translation')} had lost a tag or placeholder.`}
      {run.done > 0 && ` ${counted(run.done, 'segment')} are stored as drafts.`}
    </Notice>
  )
}
