import { useCallback, useEffect, useRef, useState } from 'react'

interface CallState<Asked, Result> {
  isRunning: boolean
  /** The last answer. A later try that fails or is stopped leaves it. */
  result?: Result
  /** The question that `result` answers: what a text said when the model read it, say. */
  asked?: Asked
  error?: Error
}

/** What `AiButton` and `AiNotice` need of a call. */
export interface StoppableCall {
  isRunning: boolean
  error?: Error
  stop: () => void
  /** Asks the last question once more. */
  again: () => void
}

/**
 * Work that a model does for a screen: it can be stopped, a new run ends the one before, and leaving the
 * screen stops it, too. `ask` hands its signal on to `callFunction`. `onAnswer` is told each answer, whichever try
 * brings it, and sees the screen as it is by then: people write on while a model works.
 */
export function useAiCall<Asked, Result>(
  ask: (asked: Asked, signal: AbortSignal) => Promise<Result>,
  onAnswer?: (result: Result, asked: Asked) => void,
) {
  const [call, setCall] = useState<CallState<Asked, Result>>({ isRunning: false })
  const running = useRef<AbortController>(undefined)
  const question = useRef<{ asked: Asked }>(undefined)
  const latest = useRef({ ask, onAnswer })
  latest.current = { ask, onAnswer }

  const stop = useCallback(() => {
    running.current?.abort()
    running.current = undefined
    setCall(({ result, asked }) => ({ isRunning: false, result, asked }))
  }, [])
  useEffect(() => () => running.current?.abort(), [])

  const run = useCallback((asked: Asked): void => {
    running.current?.abort()
    const own = new AbortController()
    running.current = own
    question.current = { asked }
    setCall((last) => ({ isRunning: true, result: last.result, asked: last.asked }))
    const work = async () => {
      const result = await latest.current.ask(asked, own.signal)
      if (own.signal.aborted) return
      setCall({ isRunning: false, result, asked })
      latest.current.onAnswer?.(result, asked)
    }
    work().catch((error: Error) => {
      if (!own.signal.aborted) setCall((last) => ({ ...last, isRunning: false, error }))
    })
  }, [])
  const again = useCallback(() => {
    if (question.current) run(question.current.asked)
  }, [run])
  /** Forgets the answer, and stops one that is on its way. */
  const discard = useCallback(() => {
    stop()
    setCall({ isRunning: false })
  }, [stop])
  return { ...call, run, again, stop, discard }
}
