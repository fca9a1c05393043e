import { useCallback, useEffect, useState } from 'react'
import type { EdgeFunctions } from '#lib/functions.generated.ts'
import { callOutside, PortalHttpError } from './callOutside.ts'
import type { VisitSession } from './useVisitSession.ts'

interface Loaded<Data> {
  data?: Data
  error?: string
}

/**
 * What a portal's function answers to whoever is signed in; without a query, that of its first page. It is read again
 * whenever the page comes back to the front.
 */
export function useVisitAnswer<Data>(
  name: keyof EdgeFunctions,
  { sessionToken, signOut }: Pick<VisitSession, 'sessionToken' | 'signOut'>,
  query?: string,
) {
  const [state, setState] = useState<Loaded<Data> & { of?: string }>({})
  const key = `${sessionToken} ${query ?? ''}`
  const load = useCallback(async () => {
    if (!sessionToken) return
    try {
      const data = await callOutside<Data>(name, { query, session: sessionToken })
      setState({ data, of: key })
    } catch (error) {
      // The session ran out, or the company ended it.
      if (error instanceof PortalHttpError && error.status === 401) return signOut()
      const reason = (error instanceof Error && error.message) || 'Check your connection.'
      // What is on the screen stays there.
      setState((now) => (now.of === key && now.data ? now : { error: reason, of: key }))
    }
  }, [name, sessionToken, query, key, signOut])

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
