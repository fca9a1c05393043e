/*
 * Drives `runSteps` with a flow kept in memory instead of a database. `walk` supplies `take`,
 * `act` and `settle` over a list of contacts and, whenever the runner has nothing left to do, sets
 * a fake clock to the next due time, so hours of pauses pass at once. The tests then look at what
 * each contact did, how many were handled together and how much time went by.
 */
import { expect, it, vi } from 'vitest'
import type { Step } from './route.ts'
import { type Outcome, runSteps, type Standing } from './runSteps.ts'

/**
 * “wait” pauses for a second and completes when woken; “fail” throws each time it is done.
 */
interface Did extends Step {
  does?: 'wait' | 'fail'
}
interface Contact extends Standing {
  name: string
  /**
   * 0 is due at once, a later time is a pause or a retry, and null would leave the contact to an
   * event.
   */
  dueAt: number | null
  end?: string
  did: string[]
}

/** Runs contacts through the steps, moving the clock on until nobody is left who waits for a time. */
async function walk(steps: Did[], names: string[], answers: Record<string, Outcome[]> = {}) {
  vi.useFakeTimers()
  const began = Date.now()
  const contacts: Contact[] = names.map((name) => ({
    name,
    step: null,
    tries: 0,
    dueAt: 0,
    did: [],
  }))
  const groups: number[] = []
  const flow = {
    take: async () => {
      const due = contacts.filter(
        (one) => !one.end && one.dueAt !== null && one.dueAt <= Date.now(),
      )
      // The runner does one step for everyone it is handed, so those who stand elsewhere are left
      // for a later call.
      const standing = due.filter(({ step }) => step === due[0]?.step)
      return { steps, standing }
    },
    act: async (step: Did, standing: readonly Contact[]) => {
      groups.push(standing.length)
      // A step done again after its pause is noted with the reason, as in `hello:time`.
      for (const one of standing) one.did.push(one.woken ? `${step.id}:${one.woken}` : step.id)
      if (step.does === 'fail') throw new Error('Down')
      return standing.map((one): Outcome<Did> => {
        if (step.does === 'wait') {
          return one.woken ? {} : { until: new Date(Date.now() + 1000) }
        }
        // Answers are used up in order by steps that neither wait nor fail. Once there are none
        // left, the step succeeds and leads on by “yes”.
        return (answers[one.name]?.shift() ?? {}) as Outcome<Did>
      })
    },
    settle: async (
      moves: readonly {
        subject: Contact
        state: string
        next?: Did
        dueAt?: Date
        end?: string
      }[],
    ) => {
      for (const { subject, state, next, dueAt, end } of moves) {
        // Only a retry raises the tries; every other move sets them back to 0. One whose way has
        // ended keeps its last step.
        Object.assign(subject, {
          step: next?.id ?? subject.step,
          end,
          tries: state === 'retrying' ? subject.tries + 1 : 0,
          woken: state === 'paused' ? 'time' : undefined,
          dueAt: state === 'paused' || state === 'retrying' ? (dueAt?.getTime() ?? null) : 0,
        })
      }
    },
  }
  for (;;) {
    expect(await runSteps(flow)).toBe('all done')
    const next = contacts.flatMap(({ dueAt, end }) => (end || !dueAt ? [] : dueAt))
    if (next.length === 0) break
    vi.setSystemTime(Math.min(...next))
  }
  const hours = (Date.now() - began) / 3_600_000
  vi.useRealTimers()
  return { contacts, groups, hours }
}

it('takes all who stand at a step at once, each on the way of their own answer', async () => {
  const steps: Did[] = [
    { id: 'hello', does: 'wait' },
    { id: 'bought?', yes: [{ id: 'thanks' }, { id: 'gift' }], no: [{ id: 'offer' }] },
    { id: 'opened?' },
    { id: 'case' },
    { id: 'bye' },
  ]
  const no = { way: 'no' } as const
  // Ann says “no” at her fourth answer, `opened?`, which holds no steps of its own, so just `case`
  // is passed over. Ben says it at `bought?` and gets `offer`.
  const { contacts, groups } = await walk(steps, ['ann', 'ben', 'cat'], {
    ann: [{}, {}, {}, no],
    ben: [no],
  })
  // The first two entries are `hello` and `hello:time`, the same for all three.
  expect(contacts.map(({ did, end }) => [did.slice(2).join(' '), end])).toEqual([
    ['bought? thanks gift opened? bye', 'completed'],
    ['bought? offer opened? case bye', 'completed'],
    ['bought? thanks gift opened? case bye', 'completed'],
  ])
  expect(groups.slice(0, 3)).toEqual([3, 3, 3])
})

it('tries again for as long as an outage may last, then ends or goes on as the step says', async () => {
  const failing = (errorHandling?: string): Did[] => [
    { id: 'call', does: 'fail', errorHandling },
    { id: 'after' },
  ]
  const tried = await walk(failing('retry'), ['ann'])
  expect(tried.contacts[0]).toMatchObject({ end: 'failed', did: Array(8).fill('call') })
  // Seven pauses lie between eight tries: 1 + 3 + 9 + 27 + 81 + 243 + 729 = 1093 minutes, a little
  // over 18 hours.
  expect(tried.hours).toBeGreaterThan(17)
  expect((await walk(failing(), ['ann'])).contacts[0]).toMatchObject({
    end: 'failed',
    did: ['call'],
  })
  expect((await walk(failing('continue'), ['ann'])).contacts[0]?.did).toEqual(['call', 'after'])
})
