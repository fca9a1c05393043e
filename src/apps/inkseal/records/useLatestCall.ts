import { useCallback, useRef, useState } from 'react'
import { useStoppableWork } from '#core/ai/useStoppableWork.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { reportBackendError } from './reportBackendError.ts'

interface CallState {
  isLoading: boolean
  error: string | null
  result: unknown
}

/**
 * Calls one of the app's functions by action and payload. Calls may overlap; the latest alone decides
 * what is shown. A failure is told to the user and passed on.
 */
function useLatestCall(
  context: string,
  call: (action: string, payload: object, signal: AbortSignal) => Promise<unknown>,
) {
  const latest = useRef(0)
  const { beginWork } = useStoppableWork()
  const [state, setState] = useState<CallState>({ isLoading: false, error: null, result: null })
  const invoke = useCallback(
    async (action: string, payload: object) => {
      latest.current += 1
      const own = latest.current
      const show = (next: Partial<CallState>) => {
        if (own === latest.current) setState((now) => ({ ...now, ...next }))
      }
      show({ isLoading: true, error: null })
      try {
        const result = await call(action, payload, beginWork())
        show({ isLoading: false, result })
        return result
      } catch (error) {
        show({ isLoading: false, error: reportBackendError(error, context) })
        throw error
      }
    },
    [context, call, beginWork],
  )
  return { invoke, ...state }
}

async function deliverReminders(action: string, payload: object): Promise<unknown> {
  const answer = await callFunction('inkseal-reminders', {
    action,
    payload,
  } as BodyOf<'inkseal-reminders'>)
  if (!answer.success) throw new Error(answer.error ?? 'Reminder delivery failed')
  return answer
}

async function askInksealAi(action: string, payload: object, signal: AbortSignal) {
  const body = { action, payload } as BodyOf<'inkseal-ai'>
  const answer = await callFunction('inkseal-ai', body, signal)
  return answer.result ?? answer
}

export const useReminderDelivery = () => {
  const { invoke, isLoading } = useLatestCall('Reminders', deliverReminders)
  return { invoke, isLoading }
}

export const useInksealAi = () => useLatestCall('AI', askInksealAi)
