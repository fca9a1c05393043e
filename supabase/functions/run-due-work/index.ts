import { readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { dueHandlers } from '../_shared/due/handlers.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { isThrottled } from '../_shared/mail/countLetter.ts'
import { reply } from '../_shared/reply.ts'
import { requireService } from '../_shared/rights/caller.ts'

/** After this long no further work is begun; what is left waits for the next call. */
const budget = 60_000
const places = 8
/** No kind of work fills all places, so that a slow mail server never holds up everybody's invoices. */
const placesPerKind = 3
/**
 * What names its account waits for addresses that people there chose, and costs next to nothing meanwhile. So it takes none
 * of the places, and an account has as many at once as a kind of work: whose receivers are slow delays nobody else.
 */
const placesBeside = 60
/** Where calls are brief, so much is begun in one; the timer's next call goes on. */
const briefly = { pieces: 5, budget: 4000 }
/** While some of it takes long, what has become due meanwhile is begun beside it. */
const nextLook = 250

interface Work {
  id: string
  kind: string
  payload: unknown
  lane: string | null
}

const accountOf = ({ payload }: Work) => readText(readObject(payload).account, '')

/** Those that stand there so often. */
const repeated = (names: readonly string[], times: number) =>
  [...new Set(names)].filter((name) => names.filter((other) => other === name).length >= times)

/** Does what is due, several things at once, but never two of the same lane. Called by the host's timer. */
export default async function runDueWork(request: Request, host: FunctionHost) {
  requireService(request, host)
  const db = asService(host)
  const limits = host.isBrief ? briefly : { pieces: Number.POSITIVE_INFINITY, budget }
  const end = Date.now() + limits.budget
  const counts: Record<string, number> = {}
  const running = new Map<Work, Promise<void>>()
  let begun = 0
  let ended = 0
  let failure: unknown

  const peoplePerDay = Number(host.env('MAIL_PEOPLE_PER_DAY')) || undefined
  dataOf(await db.rpc('set_people_per_day', { p_most: peoplePerDay }))
  while (!failure && Date.now() < end && begun < limits.pieces) {
    const endedBefore = ended
    const work = await claim()
    if (work) {
      begun += 1
      running.set(work, perform(work))
    }
    // What ended while the queue was being asked may have left more to do.
    else if (ended > endedBefore) continue
    else if (running.size === 0) break
    else await Promise.race([...running.values(), pause(nextLook)])
  }
  await Promise.all(running.values())
  if (failure) throw failure
  return reply(counts)

  async function claim(): Promise<Work | undefined> {
    const busy = [...running.keys()]
    const beside = busy.filter(accountOf)
    const placed = busy.filter((work) => !accountOf(work))
    if (placed.length >= places) return undefined
    const kindsOf = (works: Work[]) => works.map(({ kind }) => kind)
    const data = dataOf(
      await db.rpc('claim_work', {
        p_lanes: busy.flatMap(({ lane }) => lane ?? []),
        p_kinds: [
          ...repeated(kindsOf(placed), placesPerKind),
          ...(beside.length >= placesBeside ? kindsOf(beside) : []),
        ],
        p_accounts: repeated(beside.map(accountOf), placesPerKind),
      }),
    )
    return data[0]
  }

  /** Never rejects: the others go on, and the first failure of the queue itself is told at the end. */
  async function perform(work: Work): Promise<void> {
    try {
      const { reason, waits } = await attempt(work)
      const finished = dataOf(
        await db.rpc('finish_work', {
          p_id: work.id,
          p_error: reason,
          p_waits: waits,
        }),
      )
      const status = String(finished)
      counts[status] = (counts[status] ?? 0) + 1
      if (status === 'failed') console.error(`Gave up on "${work.kind}" (${work.id}): ${reason}`)
    } catch (error) {
      failure ??= error
    } finally {
      running.delete(work)
      ended += 1
    }
  }

  /** Gives the reason when the work could not be done, and whether it was only told to wait. */
  async function attempt({ kind, payload }: Work): Promise<{ reason?: string; waits?: boolean }> {
    const handler = dueHandlers[kind]
    if (!handler) return { reason: `Nothing here does "${kind}".` }
    try {
      await handler(payload, host)
      return {}
    } catch (error) {
      // The database's errors are plain objects.
      return {
        reason: readText(readObject(error).message, String(error)),
        waits: isThrottled(error) || readObject(error).code === 'PT429',
      }
    }
  }
}

const pause = (time: number) => new Promise<void>((done) => setTimeout(done, time))
