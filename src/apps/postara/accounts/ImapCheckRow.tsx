/*
 * Shows the outcome of one server check as a line with a sign, or nothing while there is no
 * result.
 */
import { CircleCheck, CircleX } from 'lucide-react'
import type { ImapCheck } from './imapConfig.ts'

/** Whether one of the two servers opens, and why not. */
export function ImapCheckRow({ label, result }: { label: string; result: ImapCheck | undefined }) {
  if (!result) return null
  // The sign is hidden from screen readers, so the detail below the label is what tells them of a
  // failure.
  const Sign = result.ok ? CircleCheck : CircleX
  return (
    <p className="flex items-start gap-2">
      <Sign
        aria-hidden
        className={`mt-0.5 size-4 shrink-0 ${result.ok ? 'text-success' : 'text-destructive'}`}
      />
      <span>
        {label}
        {!result.ok && result.detail && (
          <span className="block text-muted-foreground">{result.detail}</span>
        )}
      </span>
    </p>
  )
}
