import { readObject, readText } from '#lib/read.ts'
import { follow, type Step, stepsFrom } from './route.ts'

/**
 * Takes subjects through the steps of a flow: an agreement through a workflow, contacts through an automation or a
 * series of mails, a deal, task or ticket through a rule.
 *
 * An app keeps where each subject stands in a table of its own: the step's id, `due_at`, the tries so far, and what
 * it is paused for. `signing/workflow/` is the model for one subject at a time. To stand on this runner, an app
 *
 * - gives it a `Flow`, the three functions below;
 * - schedules due work for the flow whenever somebody enters it, or when what a subject waits for has happened. The
 *   work's handler calls `runSteps`, its payload names the flow as its `lane`, and when `runSteps` says that more is
 *   left, it schedules itself again;
 * - writes `settle` as one database function: what the step did (mail for the sender's queue too), where everyone
 *   stands next, the work that wakes them, and a notice to somebody for each who ended with "failed". It changes only
 *   those who still stand where they were taken from. So nothing is done twice or forgotten when the backend stops,
 *   except a call to another service, which is made again;
 * - moves those who stand at a step that an edit removes to the next one, in the transaction of the edit;
 * - counts rounds where one flow can set off another: `settle` puts the acting subject's round into the setting
 *   `app.round` of its transaction, the trigger that lets subjects in notes one more, and lets none in after the
 *   fifth. So rules that set each other off come to rest. (What happens to an agreement happens once.)
 */
export async function runSteps<P extends Standing, S extends Step>(
  flow: Flow<P, S>,
  most = 60_000,
): Promise<'all done' | 'more is left'> {
  const end = Date.now() + most
  while (Date.now() < end) {
    const { steps, standing } = await flow.take()
    const [one] = standing
    if (!one) return 'all done'
    const id = one.step ?? steps[0]?.id
    const step = id === undefined ? undefined : stepsFrom(steps, id)[0]
    const outcomes = step ? await act(flow, step, standing) : []
    await flow.settle(
      standing.map((subject, i) => settled(steps, step, subject, outcomes[i])),
      step,
    )
  }
  return 'more is left'
}

export interface Flow<P extends Standing, S extends Step> {
  /** Up to a thousand who stand at the same step and whose time has come, by the database's clock. */
  take(): Promise<{ steps: readonly S[]; standing: readonly P[] }>
  /** Does a step for all of them, and says in the same order what became of each. */
  act(step: S, standing: readonly P[]): Promise<readonly Outcome<S>[]>
  /** Writes down what was done and where each stands now, in one transaction. */
  settle(moves: readonly Move<P, S>[], step: S | undefined): Promise<void>
}

export interface Standing {
  /** None for one who has just come in. */
  step: string | null
  /** How often this step has failed already. */
  tries: number
  /** What ended the pause that the step asked for. It is then done again, to say how it goes on. */
  woken?: 'happened' | 'refused' | 'time'
}

/** What became of one subject at a step. One that pauses says what it waits for, until when, or both. */
export interface Outcome<S extends Step = Step> {
  output?: string
  /** Which way a condition takes. */
  way?: 'yes' | 'no'
  /** How many steps "no" passes over, where it holds none of its own. */
  skip?: number
  waitsFor?: string
  until?: Date
  failure?: string
  /** The flow as it is from here on, for a subject that has steps of its own. */
  steps?: readonly S[]
}

export interface Move<P, S extends Step> {
  subject: P
  outcome: Outcome<S>
  state: 'completed' | 'failed' | 'paused' | 'retrying'
  /** Where the subject stands now; none when its way has ended. */
  next?: S
  /** The steps that it passed over. */
  passed: readonly S[]
  /** When one that is paused or tries again is taken next; none while only an event can wake it. Others are due at once. */
  dueAt?: Date
  /** How its way ended. */
  end?: 'completed' | 'failed'
}

/** After a minute, then after ever longer pauses: the last of eight tries comes some 18 hours after the first. */
const mostTries = 8
const pause = (tries: number) => 60_000 * 3 ** tries

async function act<P extends Standing, S extends Step>(
  flow: Flow<P, S>,
  step: S,
  standing: readonly P[],
): Promise<readonly Outcome<S>[]> {
  try {
    return await flow.act(step, standing)
  } catch (error) {
    return standing.map(() => ({ failure: reasonOf(error) }))
  }
}

/** What people are told of an error. The database's are plain objects. */
export const reasonOf = (error: unknown): string =>
  readText(readObject(error).message, '') || 'That did not work.'

function settled<P extends Standing, S extends Step>(
  steps: readonly S[],
  step: S | undefined,
  subject: P,
  outcome: Outcome<S> = {},
): Move<P, S> {
  const move = { subject, outcome, passed: [] }
  if (!step) {
    if (subject.step === null) return { ...move, state: 'completed', end: 'completed' }
    const failure = 'The step where it stood is gone.'
    return { ...move, outcome: { failure }, state: 'failed', end: 'failed' }
  }
  const hasFailed = outcome.failure !== undefined
  // An answer is no outage: nobody is asked again after a "no".
  if (hasFailed && step.errorHandling === 'retry' && !subject.woken) {
    if (subject.tries + 1 < mostTries) {
      const dueAt = new Date(Date.now() + pause(subject.tries))
      return { ...move, state: 'retrying', next: step, dueAt }
    }
  }
  if (hasFailed && step.errorHandling !== 'continue') {
    return { ...move, state: 'failed', end: 'failed' }
  }
  if (!hasFailed && (outcome.waitsFor || outcome.until)) {
    return { ...move, state: 'paused', next: step, dueAt: outcome.until }
  }
  const { next, passed } = follow(outcome.steps ?? steps, step.id, outcome.way, outcome.skip)
  return {
    ...move,
    state: hasFailed ? 'failed' : 'completed',
    passed,
    ...(next ? { next } : { end: 'completed' }),
  }
}
