import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { localToday } from '#lib/day.ts'
import { timeTables } from './timeEntries.ts'

/** The one timer that a user has running, in whichever company. */
const timerOf = (userId: string | undefined) =>
  tableQuery({
    key: ['fiscora-active-timer', userId ?? null],
    tables: [...timeTables],
    enabled: userId !== undefined,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_time_entries')
          .select('*, ledgra_projects (name)')
          .eq('user_id', userId!)
          .not('timer_started_at', 'is', null)
          .limit(1)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

const secondsSince = (started: string | null | undefined, now: number) =>
  started ? Math.max(Math.floor((now - Date.parse(started)) / 1000), 0) : 0

interface TimerStart {
  project_id: string | null
  task_id?: string | null
  description?: string
  rate?: number
  is_billable?: boolean
}

/** Without `isTicking`, for a screen that doesn't show the seconds, it renders nothing anew each second. */
export function useActiveTimer(isTicking = true) {
  const { user } = useAuth()
  const { data, isLoading } = useQuery({
    ...timerOf(user?.id),
    // It may have been started or stopped elsewhere.
    refetchOnWindowFocus: 'always',
  })
  const active = data ?? null
  const started = active?.timer_started_at
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!started || !isTicking) return
    setNow(Date.now())
    const ticking = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(ticking)
  }, [started, isTicking])

  return {
    active,
    isLoading,
    elapsedSeconds: secondsSince(started, now),
    start: ({ project_id, task_id, description, rate, is_billable }: TimerStart) =>
      write({
        run: async () => {
          if (!user) throw new Error('Not authenticated')
          if (active) throw new Error('A timer is already running. Stop it first.')
          if (!project_id) throw new Error('Project is required')
          return callDatabase('ledgra_start_timer', {
            p_project_id: project_id,
            ...(task_id && { p_task_id: task_id }),
            ...(description && { p_description: description }),
            p_rate: rate ?? 0,
            p_is_billable: is_billable ?? true,
            p_date: localToday(),
          })
        },
        changes: timeTables,
      }),
    /** Hours are given only for a timer that ran for more than a day. */
    stop: async (hours?: number) => {
      if (!active) return
      await write({
        run: () =>
          callDatabase('ledgra_stop_timer', {
            p_id: active.id,
            ...(hours !== undefined && { p_hours: hours }),
          }),
        changes: timeTables,
        success: 'Timer stopped & logged',
      })
    },
    cancel: async () => {
      if (!active) return
      await write({
        run: () => callDatabase('ledgra_cancel_timer', { p_id: active.id }),
        changes: timeTables,
        failure: false,
      }).catch(() => {})
    },
  }
}
