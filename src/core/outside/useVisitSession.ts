import { useCallback, useLayoutEffect, useMemo, useState } from 'react'
import type { EdgeFunctions } from '#lib/functions.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { awaitedCode, codeMinutes, forgetAwaitedCode, keepAwaitedCode } from './awaitedCode.ts'
import { callOutside } from './callOutside.ts'
import { readEntry, removeEntries, writeEntry } from './visitStorage.ts'

interface SessionState {
  sessionToken?: string
  /** The address that is being verified, or was. */
  email?: string
  maskedEmail?: string
  /** How long the mailed code works. */
  minutes: number
  ready: boolean
  step: 'loading' | 'request-email' | 'enter-code' | 'authenticated'
  error?: string
  busy: boolean
}

const start: SessionState = { ready: false, step: 'loading', busy: false, minutes: codeMinutes }

/** The stored session of a link. One that has run out is not worth a request. */
function storedSession(urlToken: string) {
  const stored = readObject(readEntry(urlToken, 'session'))
  const sessionToken = readText(stored.sessionToken, '')
  if (!sessionToken || Date.parse(readText(stored.expiresAt, '')) <= Date.now()) return undefined
  return { sessionToken, email: readText(stored.email, '') }
}

/** The functions of a portal that mail a code, and trade it for a session. */
export interface VisitFunctions {
  requestCode: keyof EdgeFunctions
  verifyCode: keyof EdgeFunctions
}

/**
 * The way into a portal: an address, the code that was mailed to it, and the session that it opens.
 * `functions` is the same object each time.
 */
export function useVisitSession(urlToken: string | undefined, functions: VisitFunctions) {
  const [state, setState] = useState(start)
  const change = useCallback(
    (values: Partial<SessionState>) => setState((before) => ({ ...before, ...values })),
    [],
  )

  useLayoutEffect(() => {
    if (!urlToken) return setState(start)
    const stored = storedSession(urlToken)
    const code = awaitedCode(urlToken)
    setState({
      ...start,
      ...(stored ?? code),
      ready: true,
      step: stored ? 'authenticated' : code ? 'enter-code' : 'request-email',
    })
  }, [urlToken])

  const { email } = state
  const steps = useMemo(() => {
    /** One request at a time; what goes wrong stands on the screen, and the step stays. */
    const ask = async (request: () => Promise<Partial<SessionState>>) => {
      change({ busy: true, error: undefined })
      try {
        change(await request())
      } catch (error) {
        change({ error: (error instanceof Error && error.message) || 'Network error' })
      } finally {
        change({ busy: false })
      }
    }
    return {
      requestCode: async (typed: string) => {
        if (!urlToken) return
        const address = typed.trim().toLowerCase()
        if (!address.includes('@')) return change({ error: 'Enter a valid email address' })
        await ask(async () => {
          const { masked, minutes = codeMinutes } = await callOutside<{
            masked?: string
            minutes?: number
          }>(functions.requestCode, {
            body: { token: urlToken, email: address },
            failure: 'Could not send code',
          })
          const maskedEmail = masked || address
          const awaited = { email: address, maskedEmail, minutes }
          keepAwaitedCode(urlToken, awaited)
          return { ...awaited, step: 'enter-code' }
        })
      },
      verifyCode: async (typed: string) => {
        if (!urlToken || !email) return
        const code = typed.trim()
        if (!/^[0-9]{6}$/.test(code)) return change({ error: 'Enter the 6-digit code' })
        await ask(async () => {
          const { sessionToken, expiresAt } = await callOutside<{
            sessionToken: string
            expiresAt: string
          }>(functions.verifyCode, {
            body: { token: urlToken, email, code },
            failure: 'Invalid code',
          })
          forgetAwaitedCode(urlToken)
          writeEntry(urlToken, 'session', { sessionToken, expiresAt, email })
          return { sessionToken, step: 'authenticated' }
        })
      },
      signOut: () => {
        if (urlToken) {
          // With everything that it showed.
          removeEntries(urlToken, '')
        }
        change({
          sessionToken: undefined,
          email: undefined,
          maskedEmail: undefined,
          step: 'request-email',
        })
      },
      restart: () => {
        if (urlToken) forgetAwaitedCode(urlToken)
        change({ error: undefined, step: 'request-email' })
      },
    }
  }, [urlToken, email, change, functions])

  return { ...state, ...steps, urlToken }
}

export type VisitSession = ReturnType<typeof useVisitSession>
