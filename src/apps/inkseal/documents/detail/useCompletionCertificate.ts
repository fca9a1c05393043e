import { useCallback, useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { isObject } from '#lib/read.ts'

type FileState = 'unchanged' | 'file_changed' | 'file_missing' | 'unknown'

/** What `inkseal-complete` says of a signed agreement. */
export interface CompletionCertificate {
  documentId: string
  title: string
  sender: string
  sentAt: string | null
  completedAt: string | null
  /** SHA-256 of the file as it was sent, and of every signed file, the newest first. */
  originalSha256: string | null
  signedSha256: string[]
  verifyUrl: string
  files: { original: FileState; signed: FileState }
  signers: {
    name: string
    email: string
    signedAt: string | null
    consentedAt: string | null
    identity: string
    ipAddress: string | null
    signature: string | null
  }[]
}

interface State {
  certificate: CompletionCertificate | null
  loading: boolean
  error: string | null
}

export function useCompletionCertificate() {
  const [state, setState] = useState<State>({ certificate: null, loading: false, error: null })
  const fetchCertificate = useCallback(async (documentId: string) => {
    setState((now) => ({ ...now, loading: true, error: null }))
    try {
      const answer = await callFunction('inkseal-complete', {
        action: 'generate_certificate',
        payload: { documentId },
      })
      const certificate = isObject(answer) && answer.certificate
      if (!certificate) throw new Error('No certificate data returned')
      setState({ certificate: certificate as CompletionCertificate, loading: false, error: null })
    } catch (failure) {
      const error =
        failure instanceof Error
          ? failure.message || 'Failed to generate certificate'
          : 'An unexpected error occurred'
      // What was read before stays in view.
      setState((now) => ({ ...now, loading: false, error }))
    }
  }, [])
  return { ...state, fetchCertificate }
}
