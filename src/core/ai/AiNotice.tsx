import type { ReactNode } from 'react'
import { BackendError, type FailureKind } from '../data/errors.ts'
import { Button } from '../ui/Button.tsx'
import { Notice } from '../ui/Notice.tsx'
import { useAiReady } from './useAiReady.ts'

interface AiNoticeProps {
  /** Why a call failed. Without one, the notice shows only where no model is set up. */
  error?: Error | null
  onRetry?: () => unknown
  /** What people can do instead. */
  children?: ReactNode
  className?: string
}

const titles: Partial<Record<FailureKind, string>> = {
  cap_exceeded: 'Monthly AI cap reached',
  throttled: 'Too many requests',
  content_filtered: 'The AI refused this text',
  service_refused: "The AI can't be used now",
}

/** Says why AI can't help now: it is not set up, the month's cap is reached, or it is asked too often. */
export function AiNotice({ error, onRetry, children, className }: AiNoticeProps) {
  const isReady = useAiReady()
  const kind = error instanceof BackendError ? error.kind : 'unknown'
  if (!isReady || kind === 'model_unavailable') {
    return (
      <Notice title="No AI model is set up" className={className}>
        {children} An administrator can add a model in the backend's settings.
      </Notice>
    )
  }
  if (!error) return null
  const isFinal = ['cap_exceeded', 'content_filtered', 'service_refused'].includes(kind)
  return (
    <Notice
      tone="warning"
      title={titles[kind] ?? 'The AI gave no answer'}
      className={className}
      actions={
        !isFinal &&
        onRetry && (
          <Button size="sm" variant="outline" onClick={onRetry}>
            Try again
          </Button>
        )
      }
    >
      {error.message} {children}
    </Notice>
  )
}
