/*
 * Shows a bar that names the findings for one segment and leaves the choice between confirming
 * anyway and dismissing to the user. It keeps no state and decides nothing: the parent passes the
 * issues in, mounts the bar when it is wanted and acts on the two callbacks. Alt+Enter is shown
 * and announced on the button, but no key is bound here, so the handler elsewhere and this label
 * have to agree.
 */
import { TriangleAlert, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { plural } from '#lib/text.ts'
import { severityCounts } from '../qa/qaReport.ts'
import type { QaIssue } from '../qa/runQaChecks.ts'

interface ConfirmWarningProps {
  issues: readonly QaIssue[]
  segmentNumber: number
  onConfirmAnyway: () => void
  onDismiss: () => void
}

/** Asks before a translation is confirmed that the checks found something about. */
export function ConfirmWarning({
  issues,
  segmentNumber,
  onConfirmAnyway,
  onDismiss,
}: ConfirmWarningProps) {
  // The counts cover all issues, whereas the list below stops after three: with five issues it
  // shows three messages and "+2 more…". Issues appear in the order given, so a caller that wants
  // errors seen first has to sort them. Anything that is not an error is painted as a warning.
  const { errors, warnings } = severityCounts(issues)
  return (
    <div
      role="alert"
      className="flex shrink-0 animate-appear items-start gap-3 border-t bg-warning-tint px-4 py-2.5"
    >
      <TriangleAlert aria-hidden className="mt-0.5 size-4 shrink-0 text-warning" />
      <div className="min-w-0 flex-1">
        <p className="font-medium">
          Segment #{segmentNumber} has {plural(issues.length, 'QA issue')}
        </p>
        <p className="flex gap-3 text-xs">
          {errors > 0 && <span className="text-destructive">{plural(errors, 'error')}</span>}
          {warnings > 0 && <span className="text-warning">{plural(warnings, 'warning')}</span>}
        </p>
        <ul className="text-xs">
          {issues.slice(0, 3).map(({ id, message, severity }) => (
            <li
              key={id}
              className={cn('truncate', severity === 'error' ? 'text-destructive' : 'text-warning')}
            >
              {message}
            </li>
          ))}
          {issues.length > 3 && (
            <li className="text-muted-foreground">+{issues.length - 3} more…</li>
          )}
        </ul>
      </div>
      <Button size="sm" variant="outline" onClick={onConfirmAnyway} aria-keyshortcuts="Alt+Enter">
        Confirm anyway{' '}
        <kbd aria-hidden className="text-muted-foreground">
          Alt ↵
        </kbd>
      </Button>
      <IconButton icon={X} size="icon-sm" label="Dismiss" onClick={onDismiss} />
    </div>
  )
}
