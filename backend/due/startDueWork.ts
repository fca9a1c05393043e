import type { BackendContext } from '../context.ts'
import { isDiskFull } from '../engine/engine.ts'

type Run = NonNullable<BackendContext['runFunction']>

const longestSleep = 60_000

/** Calls the function `run-due-work` whenever something is due; gives how to stop. */
export async function startDueWork(
  context: BackendContext,
  run: Run,
): Promise<() => Promise<void>> {
  const { engine, url, serviceKey, env, log } = context
  let timer: NodeJS.Timeout | undefined
  let running: Promise<void> | undefined
  let again = false
  let stopped = false

  const sleepUntil = (time: number) => {
    clearTimeout(timer)
    if (!stopped) timer = setTimeout(wake, Math.min(Math.max(time - Date.now(), 0), longestSleep))
  }

  // Work that is scheduled while this runs may have come too late to be seen, so look again.
  const wake = () => {
    if (running) {
      again = true
      return
    }
    running = work().finally(() => {
      running = undefined
      if (again && !stopped) wake()
    })
    again = false
  }

  async function work(): Promise<void> {
    try {
      if ((await nextDue()) <= Date.now()) {
        const request = new Request(`${url}/functions/v1/run-due-work`, {
          method: 'POST',
          headers: { authorization: `Bearer ${serviceKey}` },
        })
        const response = await run('run-due-work', request)
        // It has ended, whatever became of its work, and everybody's letters may be among that.
        if (response?.status === 500) await tryAgainSoon()
        if (!response?.ok) throw new Error(`run-due-work answered ${response?.status}`)
        await response.body?.cancel()
      }
      sleepUntil(await nextDue())
    } catch (error) {
      if (!stopped) log('Due work could not be done', error)
      sleepUntil(Date.now() + longestSleep)
    }
  }

  const tryAgainSoon = () =>
    engine.asOwner((db) =>
      db.query(
        `select public.finish_work(id, 'It was stopped before it could finish.') from public.due_work where status = 'running'`,
      ),
    )

  async function nextDue(): Promise<number> {
    // As a number: a day long before our time, which somebody may have typed, is no date here.
    const { rows } = await engine.asOwner((db) =>
      db.query<{ due: number | null }>(
        `select extract(epoch from min(due_at))::float8 * 1000 as due from public.due_work
         where status in ('waiting', 'running')`,
      ),
    )
    return rows[0]?.due ?? Number.POSITIVE_INFINITY
  }

  // Nobody else works with this data: what was being done when the backend last stopped is taken up at once.
  await engine
    .asOwner(async (db) => {
      await db.query(`update public.due_work set due_at = now() where status = 'running'`)
      const peoplePerDay = Number(env('MAIL_PEOPLE_PER_DAY')) || null
      await db.query('select public.set_people_per_day($1)', [peoplePerDay])
    })
    .catch((error) => {
      // A full disk can still be read, so the backend starts.
      if (!isDiskFull(error)) throw error
    })
  const stopListening = await engine.listen('due_work', wake)
  wake()
  return async () => {
    stopped = true
    clearTimeout(timer)
    await stopListening()
    await running
  }
}
