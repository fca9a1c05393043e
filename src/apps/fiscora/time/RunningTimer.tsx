import { useLiveRows } from '#core/data/liveRows.ts'
import { useAppPlace } from '#core/frame/useAppPlace.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { writeClock } from '#lib/projects/hours.ts'
import { useActiveTimer } from './activeTimer.ts'
import { StopTimerButton } from './StopTimerButton.tsx'
import { timeTables } from './timeEntries.ts'

/** The user's running timer, in view wherever they are; nothing while none runs. */
export function RunningTimer() {
  const { user } = useAuth()
  const timer = useActiveTimer()
  const { open } = useAppPlace('/fiscora', undefined)
  useLiveRows(timeTables, 'user_id', user?.id)
  if (!timer.active) return null
  const { ledgra_projects: project, description } = timer.active
  return (
    <section
      aria-label="Running timer"
      className="fiscora-timer flex h-8 min-w-0 items-center gap-1.5 rounded-md border bg-card pr-0.5 pl-2.5"
    >
      <span aria-hidden className="size-2 shrink-0 animate-pulse rounded-full bg-destructive" />
      <button
        type="button"
        title={[project?.name, description].filter(Boolean).join(': ')}
        onClick={() => void open('time-tracking')}
        className="flex min-w-0 items-center gap-2 hover:underline"
      >
        <span className="font-medium tabular-nums">{writeClock(timer.elapsedSeconds, true)}</span>
        <span className="max-w-36 truncate text-muted-foreground max-2xl:hidden">
          {project?.name}
        </span>
      </button>
      <StopTimerButton timer={timer} isSmall />
    </section>
  )
}
