import { Play } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { writeClock } from '#lib/projects/hours.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { useActiveTimer } from './activeTimer.ts'
import { ProjectSelect } from './ProjectSelect.tsx'
import { StopTimerButton } from './StopTimerButton.tsx'
import { TaskSelect } from './TaskSelect.tsx'
import { useUsualRate } from './usualRates.ts'

/** Starts the timer, or shows what it runs for. */
export function TimerBar() {
  const timer = useActiveTimer()
  const usual = useUsualRate()
  const confirm = useConfirm()
  const [busy, run] = useBusy()
  const [projectId, setProjectId] = useState<string | null>(null)
  const [taskId, setTaskId] = useState<string | null>(null)
  const [description, setDescription] = useState('')
  const { active, elapsedSeconds } = timer

  if (active) {
    const discard = async () => {
      const isLong = elapsedSeconds > 60
      const question = {
        title: 'Discard this timer?',
        description: `${writeClock(elapsedSeconds)} hours won't be logged.`,
        confirmLabel: 'Discard',
      }
      if (!isLong || (await confirm(question))) await timer.cancel()
    }
    return (
      <section
        aria-label="Timer"
        className="flex shrink-0 items-center gap-3 rounded-lg border bg-card py-2 pr-2 pl-4"
      >
        <span aria-hidden className="size-2 shrink-0 animate-pulse rounded-full bg-destructive" />
        <span className="font-semibold text-lg tabular-nums">
          {writeClock(elapsedSeconds, true)}
        </span>
        <span className="min-w-0 flex-1 truncate">
          {active.ledgra_projects?.name}
          {active.description && (
            <span className="text-muted-foreground"> · {active.description}</span>
          )}
        </span>
        <Button size="sm" variant="ghost" onClick={() => run(discard)}>
          Discard
        </Button>
        <StopTimerButton timer={timer} />
      </section>
    )
  }
  const start = async () => {
    await timer.start({
      project_id: projectId,
      task_id: taskId,
      description: description.trim(),
      ...usual(projectId),
    })
    setDescription('')
  }
  return (
    <form
      aria-label="Timer"
      onSubmit={(event) => {
        event.preventDefault()
        run(start)
      }}
      className="flex shrink-0 items-center gap-2 rounded-lg border bg-card p-2"
    >
      <Input
        aria-label="What are you working on?"
        placeholder="What are you working on?"
        className="min-w-0 flex-1"
        autoComplete="off"
        maxLength={1000}
        value={description}
        onValueChange={setDescription}
      />
      <ProjectSelect
        className="w-48"
        value={projectId}
        onValueChange={(id) => {
          setProjectId(id)
          setTaskId(null)
        }}
      />
      <TaskSelect
        className="w-36 max-lg:hidden"
        projectId={projectId}
        value={taskId}
        onValueChange={setTaskId}
      />
      <Button type="submit" size="sm" busy={busy} disabled={!projectId || timer.isLoading}>
        <Play aria-hidden className="fill-current" /> Start
      </Button>
    </form>
  )
}
