import { useCallback, useEffect, useRef, useState } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { toast } from '#core/ui/toast.tsx'
import { readFilled } from '#lib/read.ts'
import type { SigningDocument } from '../records/documents.ts'
import { type Findings, noFindings, takeAnswers } from './agreementAnalysis.ts'
import { askAboutAgreement } from './answers.ts'

export interface AgreementAnalysis extends Findings {
  status: 'idle' | 'analyzing' | 'complete'
  /** From 0 to 100. */
  progress: number
  /** Which pages of a long agreement were not read. */
  unread?: string
}

const fresh: AgreementAnalysis = { status: 'idle', progress: 0, ...noFindings }

/** Has the AI read an agreement. What it finds is kept until the view is left, or another run replaces it. */
export function useAgreementAnalysis(agreement: SigningDocument | undefined) {
  const [analysis, setAnalysis] = useState(fresh)
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])

  const stopAnalysis = useCallback(() => {
    running.current?.abort()
    setAnalysis((now) => ({ ...now, status: 'idle', progress: 0 }))
  }, [])

  /** Before another agreement is read. */
  const clearAnalysis = useCallback(() => {
    running.current?.abort()
    setAnalysis(fresh)
  }, [])

  const runAgreementAnalysis = async () => {
    if (!agreement) {
      toast.info('Select an agreement before running analysis')
      return
    }
    running.current?.abort()
    const own = new AbortController()
    const { signal } = own
    running.current = own
    setAnalysis((now) => ({ ...now, status: 'analyzing', progress: 0 }))
    const timer = setInterval(
      () =>
        setAnalysis((now) => ({
          ...now,
          progress: Math.min(90, now.progress + Math.random() * 8),
        })),
      300,
    )
    let failure: unknown
    const ask = (action: 'summarize' | 'analyze_risk') =>
      askAboutAgreement(action, { documentId: agreement.id }, signal).catch((error) => {
        failure = error
        return undefined
      })
    const [summary, risk] = await Promise.all([ask('summarize'), ask('analyze_risk')])
    clearInterval(timer)
    if (signal.aborted) return
    const type = agreement.document_type || 'contract'
    const { isProduced } = takeAnswers(noFindings, type, summary, risk)
    setAnalysis((now) => ({
      ...takeAnswers(now, type, summary, risk).findings,
      status: isProduced ? 'complete' : 'idle',
      progress: isProduced ? 100 : 0,
      unread: isProduced ? readFilled((summary ?? risk)?.unread) : now.unread,
    }))
    if (isProduced) toast.success('Document analysis complete')
    else {
      toast.error('Document analysis failed', {
        description: failure
          ? messageOf(failure)
          : 'No generated analysis was saved. Please try again.',
      })
    }
  }
  return { analysis, runAgreementAnalysis, stopAnalysis, clearAnalysis }
}
