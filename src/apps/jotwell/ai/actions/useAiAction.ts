import { useCallback, useEffect, useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { readObject, readText } from '#lib/read.ts'

interface ActionState {
  loading: boolean
  /** Why the last one failed. */
  error?: string
  /** The last answer. */
  result?: string
  /** Whether the answer ends before its end. */
  isCut?: boolean
}

async function messageOf(error: unknown): Promise<string> {
  const { message, context } = error as { message?: string; context?: unknown }
  const usual = message || 'AI action failed'
  if (!(context instanceof Response)) return usual
  const body = readObject(await context.json().catch(() => undefined))
  const detail = readText(body.detail, '')
  if (body.error === 'spend_cap_exceeded') {
    const cap = Number(body.cap ?? 0).toFixed(2)
    return `Monthly AI spend cap reached ($${cap}). Ask your workspace admin to raise the limit.`
  }
  // Beside a mere code stands what it means.
  return detail || readText(body.error, '') || usual
}

/** One action at a time on a passage. A new one, and closing what asked for it, stops the one before. */
export function useAiAction() {
  const [state, setState] = useState<ActionState>({ loading: false })
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])

  const reset = useCallback(() => {
    running.current?.abort()
    running.current = undefined
    setState({ loading: false })
  }, [])

  /** Gives the answer, or nothing when there is none. */
  const run = useCallback(async (body: Record<string, unknown>): Promise<string | undefined> => {
    running.current?.abort()
    const own = new AbortController()
    running.current = own
    setState({ loading: true })
    const { signal } = own
    const { data, error } = await supabase.functions
      .invoke('jotwell-ai-action', { body, signal })
      .catch((thrown: unknown) => ({ data: null, error: thrown }))
    const message = error ? await messageOf(error) : undefined
    if (signal.aborted) return undefined
    const result = message ? undefined : readText(readObject(data).text, '')
    const isCut = readObject(data).isCut === true
    setState({ loading: false, error: message, result, isCut })
    return result
  }, [])
  return { ...state, run, reset }
}
