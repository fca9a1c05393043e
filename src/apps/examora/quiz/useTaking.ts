import { useCallback, useEffect, useRef, useState } from 'react'
import { PortalHttpError } from '#core/outside/callOutside.ts'
import { openAnswerQueue, type QueueState } from '#core/questions/answerQueue.ts'
import type { Given } from './paper.ts'
import {
  callQuiz,
  keepWaiting,
  type Place,
  type Running,
  type SentSignal,
  sendWaiting,
  type Taken,
  type Visit,
  type Waiting,
} from './visit.ts'

const isRefusal = (error: unknown) =>
  error instanceof PortalHttpError && error.status < 500 && error.status !== 429

const readClock = ({ ends_at, now }: Pick<Running, 'ends_at' | 'now'>) => ({
  endsAt: ends_at,
  /** Between the server's clock and this device's. */
  ahead: Date.parse(now) - Date.now(),
  isUp: ends_at !== null && Date.parse(ends_at) <= Date.parse(now),
})

/** A test that somebody is taking: its answers reach the server whatever becomes of connection, window and device. */
export function useTaking(token: string, begun: Running, onEnd: () => void) {
  const [writer] = useState(() => crypto.randomUUID())
  const [answers, setAnswers] = useState<Record<string, Given>>(begun.answers)
  const [clock, setClock] = useState(() => readClock(begun))
  const [state, setState] = useState<QueueState>('idle')
  const [refusal, setRefusal] = useState<string>()
  const [replaced, setReplaced] = useState<string[]>([])
  const known = useRef<Record<string, Place>>({ ...begun.answers })
  const waiting = useRef<Waiting>({})
  const step = useRef(0)
  const end = useRef(onEnd)
  end.current = onEnd

  const learn = useCallback((newer: Record<string, Given & Place>) => {
    const fresh = Object.entries(newer).filter(
      ([question, { writer: by, step: at }]) =>
        !(question in waiting.current) &&
        (known.current[question]?.writer !== by || known.current[question]?.step !== at),
    )
    if (fresh.length === 0) return
    known.current = { ...known.current, ...Object.fromEntries(fresh) }
    setAnswers((held) => ({ ...held, ...Object.fromEntries(fresh) }))
    setReplaced(fresh.map(([question]) => question))
  }, [])

  const hear = (taken: Taken) => {
    setClock(readClock(taken))
    learn(taken.newer)
    if (taken.state === 'done') end.current()
  }
  const heard = useRef(hear)
  heard.current = hear

  const [queue] = useState(() => ({ current: undefined as ReturnType<typeof open> | undefined }))
  const open = () =>
    openAnswerQueue<Waiting[string], Taken>({
      kept: {
        read: () => ({}),
        write: (entries) => {
          waiting.current = entries
          keepWaiting(token, writer, entries)
        },
      },
      send: (entries) =>
        sendWaiting(token, entries).then((taken) => {
          for (const entry of Object.values(entries)) {
            if (typeof entry === 'object' && 'question' in entry)
              known.current[entry.question] = { writer, step: entry.step }
          }
          return taken
        }),
      onReply: (taken) => heard.current(taken),
      isFinal: isRefusal,
      onState: (next, error) => {
        setState(next)
        setRefusal(next === 'refused' ? (error as Error).message : undefined)
      },
    })
  // biome-ignore lint/correctness/useExhaustiveDependencies: one queue for the whole test.
  useEffect(() => {
    const opened = open()
    queue.current = opened
    return opened.close
  }, [])

  // Whoever comes back to this window may have gone on elsewhere.
  useEffect(() => {
    const look = async () => {
      if (document.visibilityState !== 'visible') return
      const visit = await callQuiz<Visit>({ action: 'open', token }).catch(() => undefined)
      if (visit?.state === 'running') {
        setClock(readClock(visit))
        learn(visit.answers)
      } else if (visit) end.current()
    }
    document.addEventListener('visibilitychange', look)
    return () => document.removeEventListener('visibilitychange', look)
  }, [token, learn])

  // Somebody may have been given more time. So it is the server that ends a test, and never this clock.
  const { isUp } = clock
  useEffect(() => {
    const ask = () =>
      sendWaiting(token, {}).then(
        (taken) => heard.current(taken),
        () => {},
      )
    const timer = setInterval(ask, isUp ? 2000 : 60_000)
    return () => clearInterval(timer)
  }, [token, isUp])

  return {
    answers,
    clock,
    /** The time is over, as far as this window knows. */
    endTime: () => setClock((held) => ({ ...held, isUp: true })),
    state,
    refusal,
    /** Questions whose answer came from another window a moment ago. */
    replaced,
    give(question: string, given: Given) {
      setAnswers((held) => ({ ...held, [question]: given }))
      setReplaced((held) => held.filter((each) => each !== question))
      step.current += 1
      const after = known.current[question]
      queue.current?.put(question, {
        question,
        ...given,
        writer,
        step: step.current,
        ...(after && { afterWriter: after.writer, afterStep: after.step }),
      })
    },
    note: useCallback(
      (signal: SentSignal) => queue.current?.put(`signal ${crypto.randomUUID()}`, signal),
      [queue],
    ),
    submit: useCallback(() => queue.current?.put('end', 'end'), [queue]),
    sendNow: useCallback(() => void queue.current?.flush(), [queue]),
  }
}
