import { useCallback, useEffect, useRef, useState } from 'react'
import { openAnswerQueue, type QueueState } from '#core/questions/answerQueue.ts'
import {
  callQuiz,
  isRefusal,
  keepWaiting,
  type Place,
  type Running,
  type SentSignal,
  type Shown,
  sendWaiting,
  type Taken,
  type Visit,
  type Waiting,
} from './visit.ts'

const readClock = ({ ends_at, now }: Pick<Running, 'ends_at' | 'now'>) => ({
  endsAt: ends_at,
  /** Between the server's clock and this device's. */
  ahead: Date.parse(now) - Date.now(),
  isUp: ends_at !== null && Date.parse(ends_at) <= Date.parse(now),
})

const isSame = (one?: Partial<Place>, other?: Partial<Place>) =>
  one?.writer === other?.writer && one?.step === other?.step

/** A test that somebody is taking: its answers reach the server whatever becomes of connection, window and device. */
export function useTaking(token: string, begun: Running, onEnd: () => void) {
  const [writer] = useState(() => crypto.randomUUID())
  const [answers, setAnswers] = useState<Record<string, Shown>>(begun.answers)
  const [clock, setClock] = useState(() => readClock(begun))
  const [state, setState] = useState<QueueState>('idle')
  const [refusal, setRefusal] = useState<string>()
  const [replaced, setReplaced] = useState<string[]>([])
  const known = useRef<Record<string, Place>>({ ...begun.answers })
  const fromServer = useRef<Record<string, Place>>({ ...begun.answers })
  const waiting = useRef<Waiting>({})
  const step = useRef(0)
  const end = useRef(onEnd)
  end.current = onEnd

  const learn = useCallback((newer: Taken['newer']) => {
    const fresh = Object.entries(newer).filter(
      ([question, place]) =>
        !(question in waiting.current) && !isSame(known.current[question], place),
    )
    if (fresh.length === 0) return
    known.current = { ...known.current, ...Object.fromEntries(fresh) }
    fromServer.current = { ...fromServer.current, ...Object.fromEntries(fresh) }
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
      const [before, onTheirWay] = [{ ...known.current }, waiting.current]
      const visit = await callQuiz<Visit>({ action: 'open', token }).catch(() => undefined)
      if (visit?.state === 'running') {
        setClock(readClock(visit))
        // What was given here while the server answered is newer than what it says.
        const isOld = (question: string) =>
          question in onTheirWay || !isSame(before[question], known.current[question])
        learn(
          Object.fromEntries(
            Object.entries(visit.answers).filter(([question]) => !isOld(question)),
          ),
        )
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
    /** The time is over, as far as this window knows. What stands in a field goes out, and the server says whether it is. */
    endTime: () => {
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      sendWaiting(token, {}).then(
        (taken) => heard.current(taken),
        () => setClock((held) => ({ ...held, isUp: true })),
      )
    },
    state,
    refusal,
    /** Questions whose answer came from another window a moment ago. */
    replaced,
    give(question: string, { answer, isFlagged, ...place }: Shown) {
      // Typed before a newer answer came from another window: the server keeps it beside that one.
      const isOvertaken = !isSame(place, fromServer.current[question])
      if (!isOvertaken) {
        setAnswers((held) => ({ ...held, [question]: { ...held[question], answer, isFlagged } }))
        setReplaced((held) => held.filter((each) => each !== question))
      }
      step.current += 1
      const after = isOvertaken ? undefined : known.current[question]
      queue.current?.put(question, {
        question,
        answer,
        isFlagged,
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
