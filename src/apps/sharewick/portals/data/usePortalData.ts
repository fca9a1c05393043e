import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import type { EdgeFunctions } from '#lib/functions.generated.ts'
import type { PortalSessionAccess } from '../signIn/usePortalSession.ts'
import { readPortalCache, writePortalCache } from './portalCache.ts'
import { useRefreshCadence } from './useRefreshCadence.ts'

interface PortalDataOptions {
  /** The function's name. */
  endpoint: keyof EdgeFunctions
  /** Without the question mark. */
  query?: string
  /** Comes before the device's own cadence. */
  intervalMs?: number
}

interface LoadState<Data> {
  data?: Data
  error?: string
  isFetching: boolean
  lastUpdated?: string
  lastRefreshStatus: 'idle' | 'success' | 'error'
  lastAttemptAt?: string
  retryAttempt: number
  nextRetryAt?: string
  isFromCache: boolean
  cacheStoredAt?: string
}

const retryDelays = [2_000, 6_000, 20_000]

/** A refusal stays one; only a lost connection or a busy server is worth another try. */
const isRetryable = (error: unknown) =>
  !(error instanceof PortalHttpError) || error.status >= 500 || error.status === 429

/** Someone who is typing should not have the page change under their hands. */
const isTyping = () => document.activeElement?.matches('input, textarea, select') ?? false

const isVisible = () => document.visibilityState === 'visible'

/** One function's answer: the stored copy at once, then a fresh one, kept fresh while the page is seen. */
export function usePortalData<Data>(
  session: Pick<PortalSessionAccess, 'sessionToken' | 'signOut' | 'urlToken'>,
  { endpoint, query, intervalMs }: PortalDataOptions,
) {
  const cadence = useRefreshCadence()
  const interval = intervalMs ?? cadence.intervalMs
  const [state, setState] = useState<LoadState<Data>>({
    isFetching: false,
    lastRefreshStatus: 'idle',
    retryAttempt: 0,
    isFromCache: false,
  })
  const change = useCallback(
    (values: Partial<LoadState<Data>>) => setState((before) => ({ ...before, ...values })),
    [],
  )

  // Timers and listeners live longer than a session: they always read the latest one.
  const latest = useRef({ ...session, endpoint, query })
  useLayoutEffect(() => {
    latest.current = { ...session, endpoint, query }
  })
  const inFlight = useRef(false)
  const retries = useRef(0)
  const retryTimer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const load = useCallback(
    async (keepsRetries = false): Promise<void> => {
      const asked = latest.current
      if (!asked.sessionToken || inFlight.current) return
      clearTimeout(retryTimer.current)
      if (!keepsRetries) retries.current = 0
      inFlight.current = true
      change({
        isFetching: true,
        error: undefined,
        nextRetryAt: undefined,
        retryAttempt: retries.current,
      })
      try {
        const data = await callOutside<Data>(asked.endpoint, {
          query: asked.query,
          session: asked.sessionToken,
        })
        // Whoever has signed out meanwhile left nothing behind.
        if (latest.current.sessionToken !== asked.sessionToken) return
        const now = new Date().toISOString()
        retries.current = 0
        if (asked.urlToken) writePortalCache(asked.urlToken, asked.endpoint, asked.query, data)
        change({
          data,
          lastUpdated: now,
          lastAttemptAt: now,
          lastRefreshStatus: 'success',
          isFromCache: false,
          cacheStoredAt: undefined,
          retryAttempt: 0,
        })
      } catch (error) {
        if (error instanceof PortalHttpError && error.status === 401) {
          latest.current.signOut()
          return
        }
        change({
          error: (error instanceof Error && error.message) || 'Network error',
          lastAttemptAt: new Date().toISOString(),
          lastRefreshStatus: 'error',
        })
        const delay = retryDelays[retries.current]
        if (!delay || !isRetryable(error) || !latest.current.sessionToken) return
        retries.current += 1
        change({
          retryAttempt: retries.current,
          nextRetryAt: new Date(Date.now() + delay).toISOString(),
        })
        retryTimer.current = setTimeout(() => {
          change({ nextRetryAt: undefined })
          void load(true)
        }, delay)
      } finally {
        inFlight.current = false
        change({ isFetching: false })
        // Someone else signed in meanwhile, whose own load was held back by this one.
        const next = latest.current.sessionToken
        if (next && next !== asked.sessionToken) void load()
      }
    },
    [change],
  )

  const { sessionToken, urlToken } = session
  useLayoutEffect(() => {
    if (!sessionToken) {
      clearTimeout(retryTimer.current)
      retries.current = 0
      change({ nextRetryAt: undefined, retryAttempt: 0 })
      return
    }
    const cached = readPortalCache(urlToken, endpoint, query)
    if (cached) {
      change({ data: cached.data as Data, isFromCache: true, cacheStoredAt: cached.storedAt })
    }
    void load()
  }, [sessionToken, urlToken, endpoint, query, load, change])

  useEffect(() => {
    const seen = () => {
      if (isVisible()) void load()
    }
    const online = () => void load()
    window.addEventListener('focus', seen)
    document.addEventListener('visibilitychange', seen)
    window.addEventListener('online', online)
    return () => {
      window.removeEventListener('focus', seen)
      document.removeEventListener('visibilitychange', seen)
      window.removeEventListener('online', online)
      clearTimeout(retryTimer.current)
    }
  }, [load])

  useEffect(() => {
    if (interval <= 0) return
    let deferred: ReturnType<typeof setTimeout>
    const next = () => {
      if (isVisible()) void load(true)
    }
    const timer = setInterval(() => {
      if (!isVisible()) return
      clearTimeout(deferred)
      if (isTyping()) deferred = setTimeout(next, Math.min(interval, 5_000))
      else next()
    }, interval)
    return () => {
      clearInterval(timer)
      clearTimeout(deferred)
    }
  }, [interval, load])

  return {
    ...state,
    isInitialLoading: state.isFetching && state.data === undefined,
    isRetrying: state.nextRetryAt !== undefined,
    refresh: useCallback(() => load(), [load]),
  }
}

export type PortalData<Data> = ReturnType<typeof usePortalData<Data>>
