import type { ReactNode } from 'react'
import { BackendError, type FailureKind } from '../data/errors.ts'
import { Button } from '../ui/Button.tsx'
import { Notice } from '../ui/Notice.tsx'
import type { StoppableCall } from './useAiCall.ts'
import { useAiReady } from './useAiReady.ts'

interface AiNoticeProps {
  /** Whose failure is told, with a way to try again. Nothing shows before it has failed. */
  call?: Pick<StoppableCall, 'error' | 'again'>
  /** Why a call failed. Without one, the notice shows only where no model is set up. */
  error?: Error | null
  onRetry?: () => unknown
  /** What people can do instead. */
  children?: ReactNode
  className?: string
}

/** By a failure's code or kind. */
const titles: Partial<Record<FailureKind | (string & {}), string>> = {
  answer_cut: 'The answer was cut off',
  text_too_long: 'This text is too long',
  budget_too_low: 'Too little of the AI budget is left',
  cap_exceeded: 'Monthly AI cap reached',
  throttled: 'Too many requests',
  content_filtered: 'The AI refused this text',
  service_refused: "The AI can't be used now",
}

/** Says why AI can't help now: it is not set up, the month's cap is reached, or it is asked too often. */
export function AiNotice({ call, children, className, ...own }: AiNoticeProps) {
  const { error, onRetry } = call ? { error: call.error, onRetry: call.again } : own
  const isReady = useAiReady()
  const { kind = 'unknown', code = '' } = error instanceof BackendError ? error : {}
  if (call && !error) return null
  if (!isReady || kind === 'model_unavailable') {
    return (
      <Notice title="No AI model is set up" className={className}>
        {children} An administrator can add a model in the backend's settings.
      </Notice>
    )
  }
  if (!error) return null
  // Asked again, these would only cost again, or end in the same way.
  const isFinal =
    ['cap_exceeded', 'content_filtered', 'service_refused'].includes(kind) ||
    ['answer_cut', 'text_too_long'].includes(code)
  return (
    <Notice
      tone="warning"
      title={titles[code] ?? titles[kind] ?? 'The AI gave no answer'}
      className={className}
    >
      {error.message} {children}
      {!isFinal && onRetry && (
        // Below the words: in a narrow panel they would have no room beside it.
        <Button size="sm" variant="outline" onClick={onRetry} className="mt-2 flex">
          Try again
        </Button>
      )}
    </Notice>
  )
}
