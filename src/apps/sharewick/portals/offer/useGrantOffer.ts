import { useCallback, useEffect, useState } from 'react'
import {
  awaitedCode,
  codeMinutes,
  forgetAwaitedCode,
  keepAwaitedCode,
} from '#core/outside/awaitedCode.ts'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import type { GrantOffer } from '#lib/grants/offer.ts'
import { isObject } from '#lib/read.ts'

export type Outcome = 'accepted' | 'declined' | 'expired'

const networkError = 'Network error — please check your connection and try again.'

const messageOf = (error: unknown) =>
  error instanceof PortalHttpError && typeof error.body.error === 'string'
    ? error.message
    : networkError

/** How the offer ended, where an error tells that it has. */
function outcomeOf({ code, current_status: status }: Record<string, unknown>): Outcome | undefined {
  if (code === 'expired') return 'expired'
  if (code !== 'invalid_status') return undefined
  return status === 'accepted' ? 'accepted' : status === 'cancelled' ? 'declined' : undefined
}

const closed = {
  offered: undefined,
  accepted: 'accepted',
  cancelled: 'declined',
  expired: 'expired',
} as const

/** An offered grant and the recipient's decision on it. */
export function useGrantOffer(token: string | undefined) {
  const [offer, setOffer] = useState<GrantOffer>()
  const [outcome, setOutcome] = useState<Outcome>()
  const [error, setError] = useState<string>()
  const [submitting, setSubmitting] = useState<'accept' | 'decline'>()

  /** The decision was made on this page, and not before or by the company. */
  const [isOwn, setOwn] = useState(false)
  const [isGone, setGone] = useState(false)
  /** A code is on its way to the recipient's mailbox. */
  const [needsCode, setNeedsCode] = useState(() => Boolean(awaitedCode(token ?? '')))

  const load = useCallback(async () => {
    setError(undefined)
    try {
      const loaded = await callOutside<GrantOffer>('sharewick-grant-offer', { body: { token } })
      setOffer(loaded)
      setOutcome(closed[loaded.status])
    } catch (failure) {
      if (failure instanceof PortalHttpError) {
        setOutcome(outcomeOf(failure.body))
        setGone(failure.status === 404)
      }
      setError(messageOf(failure))
    }
  }, [token])
  useEffect(() => void load(), [load])

  const submitGrantDecision = async (
    action: 'accept' | 'decline',
    { email, reason, code }: { email: string; reason?: string; code?: string },
  ) => {
    if (!token || submitting) return
    setSubmitting(action)
    setError(undefined)
    try {
      await callOutside('sharewick-grant-accept', {
        body: {
          token,
          action,
          email,
          reason: reason || undefined,
          code: code || undefined,
          termsId: offer?.termsId,
        },
      })
      forgetAwaitedCode(token)
      setOwn(true)
      setOutcome(action === 'accept' ? 'accepted' : 'declined')
    } catch (failure) {
      if (failure instanceof PortalHttpError && failure.body.code === 'code_needed') {
        keepAwaitedCode(token, { email, maskedEmail: email, minutes: codeMinutes })
        return setNeedsCode(true)
      }
      setError(messageOf(failure))
      if (!(failure instanceof PortalHttpError)) return
      setOutcome(outcomeOf(failure.body))
      // Terms that have changed are shown, to be read before anything is decided.
      if (isObject(failure.body.offer)) {
        setOffer(failure.body.offer as unknown as GrantOffer)
        window.scrollTo({ top: 0 })
      }
    } finally {
      setSubmitting(undefined)
    }
  }

  return { offer, outcome, error, isOwn, isGone, needsCode, submitting, load, submitGrantDecision }
}
