import { type ReactNode, useEffect } from 'react'
import { OutsideButton } from './OutsideButton.tsx'
import { takeLostFocus } from './takeLostFocus.ts'

interface OutsideMessageProps {
  icon?: ReactNode
  title: string
  children?: ReactNode
  onRetry?: () => void
}

/** All that a page has to say: the link has ended, the offer is accepted, nothing could be loaded. */
export function OutsideMessage({ icon, title, children, onRetry }: OutsideMessageProps) {
  useEffect(() => {
    document.title ||= title
  }, [title])
  // What failed without a connection works once it is back.
  useEffect(() => {
    if (!onRetry) return
    const retry = () => onRetry()
    addEventListener('online', retry)
    return () => removeEventListener('online', retry)
  }, [onRetry])
  return (
    <main className="wrap-anywhere mx-auto flex min-h-dvh max-w-sm flex-col items-center justify-center px-6 py-12 text-center">
      {icon}
      <h1
        ref={takeLostFocus}
        tabIndex={-1}
        className="text-balance font-semibold text-xl outline-none"
      >
        {title}
      </h1>
      <div className="mt-2 max-w-full text-pretty text-lg text-muted-foreground">{children}</div>
      {onRetry && (
        <OutsideButton variant="secondary" className="mt-6" onClick={onRetry}>
          Try again
        </OutsideButton>
      )}
    </main>
  )
}
