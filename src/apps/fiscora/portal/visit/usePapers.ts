import { useCallback, useEffect, useState } from 'react'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import type { VisitSession } from '#core/outside/useVisitSession.ts'

interface Loaded<Data> {
  data?: Data
  error?: string
}

/** An answer of the portal for whoever is signed in; without a query, that of its first page. */
export function usePapers<Data>(
  { sessionToken, signOut }: Pick<VisitSession, 'sessionToken' | 'signOut'>,
  query?: string,
) {
  const [state, setState] = useState<Loaded<Data> & { of?: string }>({})
  const key = `${sessionToken} ${query ?? ''}`
  const load = useCallback(async () => {
    if (!sessionToken) return
    try {
      const data = await callOutside<Data>('fiscora-portal', { query, session: sessionToken })
      setState({ data, of: key })
    } catch (error) {
      // The session ran out, or the company ended it.
      if (error instanceof PortalHttpError && error.status === 401) return signOut()
      const reason = (error instanceof Error && error.message) || 'Check your connection.'
      // What is on the screen stays there.
      setState((now) => (now.of === key && now.data ? now : { error: reason, of: key }))
    }
  }, [sessionToken, query, key, signOut])

  useEffect(() => {
    void load()
    const seen = () => {
      if (document.visibilityState === 'visible') void load()
    }
    document.addEventListener('visibilitychange', seen)
    return () => document.removeEventListener('visibilitychange', seen)
  }, [load])

  const { data, error } = state.of === key ? state : ({} as Loaded<Data>)
  return { data, error, reload: load }
}
