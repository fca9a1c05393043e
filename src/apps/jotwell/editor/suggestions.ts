import { useQuery } from '@tanstack/react-query'
import { BackendError, type FailureKind } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import type { RequestSuggestion } from '#core/richText/ghost/ghostCompletion.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { preferencesOf, setPreference } from '#core/session/preferences.ts'
import { toast } from '#core/ui/toast.tsx'

const longest = 240
const preference = 'jotwellSuggestions'

/** These stay as they are for a while, however often one asks. */
const refusals: FailureKind[] = [
  'cap_exceeded',
  'model_unavailable',
  'service_refused',
  'refused',
  'unauthorized',
]
const quietTime = 60 * 60_000
/** Until when a workspace isn't asked again. */
const quietUntil = new Map<string, number>()

/** Asks how a page goes on. Whatever keeps an answer away, the writer is not bothered with it. */
export function suggestionsFor(page: { id: string; workspace_id: string }): RequestSuggestion {
  let running: AbortController | undefined
  return async (text, signal) => {
    running?.abort()
    if ((quietUntil.get(page.workspace_id) ?? 0) > Date.now()) return undefined
    const own = new AbortController()
    running = own
    const stop = () => own.abort()
    signal.addEventListener('abort', stop)
    try {
      const answer = await callFunction(
        'jotwell-ai-action',
        { action: 'continue_writing', text, pageId: page.id },
        own.signal,
      )
      const found = typeof answer?.text === 'string' ? answer.text.trim() : ''
      return found ? found.slice(0, longest) : undefined
    } catch (error) {
      if (error instanceof BackendError && refusals.includes(error.kind)) {
        quietUntil.set(page.workspace_id, Date.now() + quietTime)
      }
      return undefined
    } finally {
      signal.removeEventListener('abort', stop)
      if (running === own) running = undefined
    }
  }
}

/** Whether someone wants their sentences finished. Nothing is sent before that is known. */
export function useSuggestions() {
  const { user } = useAuth()
  const { data, isSuccess } = useQuery(preferencesOf(user?.id))
  return {
    isOn: isSuccess && data[preference] !== false,
    isKnown: isSuccess,
    async setOn(isOn: boolean) {
      if (!user) return
      quietUntil.clear()
      try {
        await setPreference(user.id, preference, isOn)
      } catch {
        toast.error('Failed to save the setting')
      }
    },
  }
}
