import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { isObject } from '#lib/read.ts'
import type { Given, Paper } from './paper.ts'

interface Shared {
  title: string
  description: string | null
  company: string
  color: string | null
  logo?: string
  name: string
  now: string
  /** What is noted about people, by the names of the settings. */
  notes: Record<string, boolean>
  request: { status: string; accommodations: string[]; note: string | null } | null
  granted: string[]
}

/** Which window wrote an answer, and as its how manieth. */
export interface Place {
  writer: string
  step: number
}

/** An answer as a page has it, with the place of the last one that came from the server. */
export type Shown = Given & Partial<Place>

export type Visit =
  | { state: 'closed'; reason: string }
  | (Shared & {
      state: 'ready' | 'early'
      starts_at: string | null
      expires_at: string | null
      welcome: string
      minutes: number | null
      sections: { title: string; questions: number }[]
    })
  | (Shared & {
      state: 'running'
      ends_at: string | null
      paper: Paper
      answers: Record<string, Given & Place>
    })
  | (Shared & {
      state: 'done'
      completion: string | null
      ended_by: 'candidate' | 'time'
      result: { percentage: number; passed: boolean } | null
    })

export type Running = Extract<Visit, { state: 'running' }>

/** An answer on its way to the server. It names the one that it replaces, so that no forgotten window undoes a newer one. */
export interface SentAnswer extends Given, Place {
  question: string
  afterWriter?: string
  afterStep?: number
}

export interface SentSignal {
  kind: 'tab_switch' | 'copy_paste' | 'right_click' | 'fullscreen_exit'
  /** By this device's clock. */
  at: number
  seconds?: number
  detail?: string
}

/** What waits on this device: answers by their questions, signals, and that the test is over. */
export type Waiting = Record<string, SentAnswer | SentSignal | 'end'>

export interface Taken {
  state: 'running' | 'done'
  ends_at: string | null
  now: string
  late: number
  newer: Record<string, Given & Place>
}

/** The server's last word; anything else is tried again. */
export const isRefusal = (error: unknown) =>
  error instanceof PortalHttpError && error.status < 500 && error.status !== 429

export const callQuiz = <Answer>(body: object): Promise<Answer> =>
  callOutside<Answer>('examora-quiz', { body })

/** The server takes no longer times, and one refused signal would hold up the answers beside it. */
const withinDay = (seconds: number) => Math.min(86_400, Math.max(0, seconds))

export function sendWaiting(token: string, waiting: Readonly<Waiting>): Promise<Taken> {
  const entries = Object.values(waiting).filter((entry) => isObject(entry)) as unknown as (
    | SentAnswer
    | SentSignal
  )[]
  const signals = entries.filter((entry) => 'kind' in entry)
  return callQuiz({
    action: 'take',
    token,
    answers: entries.filter((entry) => 'question' in entry),
    signals: signals.slice(-100).map(({ at, seconds, ...signal }) => ({
      ...signal,
      ...(seconds !== undefined && { seconds: withinDay(seconds) }),
      ago: withinDay(Math.round((Date.now() - at) / 1000)),
    })),
    isFinal: Object.values(waiting).includes('end'),
  })
}

/** Under each window's own name, so that none takes another's. It outlives the window, until the server has it. */
const keyOf = (token: string, writer = '') => `examora ${token} ${writer}`

export function keepWaiting(token: string, writer: string, waiting: Waiting): void {
  try {
    if (Object.keys(waiting).length === 0) localStorage.removeItem(keyOf(token, writer))
    else localStorage.setItem(keyOf(token, writer), JSON.stringify(waiting))
  } catch {
    // Without storage the answers wait in the window alone.
  }
}

/** Sends what closed windows of this device have left behind. */
export async function sendLeftBehind(token: string): Promise<void> {
  const left: [key: string, waiting: Waiting][] = []
  try {
    for (const key of Object.keys(localStorage)) {
      if (key.startsWith(keyOf(token)))
        left.push([key, JSON.parse(localStorage.getItem(key) ?? '{}')])
    }
  } catch {
    return
  }
  for (const [key, waiting] of left) {
    // What the server refuses stays where it is: it keeps nobody from the test.
    const isTaken = await sendWaiting(token, waiting).then(
      () => true,
      (error) => {
        if (!isRefusal(error)) throw error
        return false
      },
    )
    if (isTaken) localStorage.removeItem(key)
  }
}
