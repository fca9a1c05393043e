/*
 * Draws findings of the checks in two shapes: a compact section for a single segment, and a fuller
 * row for a list that spans a whole file. Both share the severity icon and show a fix button only
 * if the finding can be fixed automatically and the caller passes a handler. Neither changes
 * anything itself; opening and fixing are left to the callbacks.
 */
import { CircleAlert, Info, TriangleAlert, WandSparkles } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { capitalize } from '#lib/text.ts'
import { severityCounts } from './qaReport.ts'
import type { QaIssue } from './runQaChecks.ts'

/**
 * Needs an entry for every severity, because the icon takes its parts straight from the lookup.
 * The three colours run from most to least urgent.
 */
const looks = {
  error: { icon: CircleAlert, color: 'text-destructive' },
  warning: { icon: TriangleAlert, color: 'text-warning' },
  info: { icon: Info, color: 'text-muted-foreground' },
}

/**
 * The severity is also given as the icon's label, so it reaches those who can't tell the colours
 * or don't see the icon.
 */
export function SeverityIcon({ severity }: Pick<QaIssue, 'severity'>) {
  const { icon: Icon, color } = looks[severity]
  return <Icon aria-label={severity} className={cn('size-3.5 shrink-0', color)} />
}

/** What the checks say of one segment. */
export function IssueList({
  issues,
  onFix,
}: {
  issues: readonly QaIssue[]
  /**
   * Receives the finding, since one handler serves the whole list. In `IssueRow` the handler takes
   * no argument, and the caller binds the finding beforehand.
   */
  onFix?: (issue: QaIssue) => void
}) {
  const { errors, warnings, infos } = severityCounts(issues)
  // Without findings the whole section goes, heading included, so no empty box is left behind.
  if (issues.length === 0) return null
  return (
    <section>
      <h2 className="mb-1.5 flex items-center gap-1.5 font-medium">
        QA Issues
        {errors > 0 && <Badge tone="destructive">{errors}</Badge>}
        {warnings > 0 && <Badge tone="warning">{warnings}</Badge>}
        {infos > 0 && <Badge>{infos}</Badge>}
      </h2>
      <ul className="flex flex-col gap-0.5">
        {issues.map((issue) => (
          <li key={issue.id} className="flex min-h-6 items-center gap-1.5">
            <SeverityIcon severity={issue.severity} />
            <span className="min-w-0 flex-1" title={issue.detail}>
              {issue.message}
            </span>
            {issue.autoFixable && onFix && (
              <IconButton
                icon={WandSparkles}
                size="icon-sm"
                label="Auto-fix"
                onClick={() => onFix(issue)}
              />
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * One row's finding with its handlers. `onOpen` is optional too; without it the text is still a
 * button, but a click does nothing.
 */
interface IssueRowProps {
  issue: QaIssue
  onOpen?: () => void
  onFix?: () => void
}

/** One finding in a list of many. */
export function IssueRow({ issue, onOpen, onFix }: IssueRowProps) {
  // Of these, detail and the two snippets may be missing, and each is rendered only if it has
  // text. When both snippets are absent, `empty:hidden` removes their line, so it takes up no
  // space.
  const { segmentNumber, message, detail, sourceSnippet, targetSnippet, category, autoFixable } =
    issue
  // The text and the fix are buttons side by side, not one inside the other, because HTML doesn't
  // allow nested buttons. A click on the fix therefore doesn't open the segment as well.
  return (
    <div className="flex w-full items-start gap-2 border-b px-3 py-2 hover:bg-muted">
      <span className="flex h-5 items-center">
        <SeverityIcon severity={issue.severity} />
      </span>
      <button type="button" onClick={onOpen} className="min-w-0 flex-1 text-left">
        <span className="mr-2 text-muted-foreground tabular-nums">#{segmentNumber}</span>
        {message}
        {detail && <span className="block text-muted-foreground text-xs">{detail}</span>}
        <span className="flex flex-wrap gap-1.5 text-muted-foreground text-xs empty:hidden">
          {sourceSnippet && <code>src: {sourceSnippet}</code>}
          {targetSnippet && <code>tgt: {targetSnippet}</code>}
        </span>
      </button>
      <Badge>{capitalize(category)}</Badge>
      {autoFixable && onFix && (
        <IconButton icon={WandSparkles} size="icon-sm" label="Auto-fix" onClick={onFix} />
      )}
    </div>
  )
}
