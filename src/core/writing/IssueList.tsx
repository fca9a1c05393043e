import { Check, EyeOff } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { type CheckIssue, checkTypes } from '#lib/writing/issues.ts'
import { issueLooks } from './issueLooks.ts'

export interface IssueActions {
  selectedIssueId?: string
  onSelectIssue: (id: string) => void
  /** With another correction than the first where the writer prefers that. */
  onApplyFix: (issue: CheckIssue, correction?: string) => void
  onIgnoreIssue: (issue: CheckIssue) => void
}

interface IssueListProps extends IssueActions {
  issues: readonly CheckIssue[]
  /** By "type", or in the order of the text. */
  grouping: string
  isCompact: boolean
}

/** What was found in a text, each with its reason, and mended or ignored with a click. */
export function IssueList({ issues, grouping, ...props }: IssueListProps) {
  const groups =
    grouping === 'type'
      ? checkTypes
          .map((type) => ({ type, issues: issues.filter((issue) => issue.type === type) }))
          .filter((group) => group.issues.length > 0)
      : [{ type: undefined, issues }]
  return groups.map(({ type, issues: shown }) => (
    <section key={type ?? 'all'} className="not-first:mt-4">
      {type && (
        <h3 className="mb-1.5 flex items-center gap-1.5 font-medium text-muted-foreground text-xs">
          {issueLooks[type].label}
          <span className="tabular-nums">{shown.length}</span>
        </h3>
      )}
      <ul className="flex flex-col gap-1.5">
        {shown.map((issue) => (
          <IssueRow key={issue.id} issue={issue} hasType={!type} {...props} />
        ))}
      </ul>
    </section>
  ))
}

interface IssueRowProps extends IssueActions {
  issue: CheckIssue
  hasType: boolean
  isCompact: boolean
}

function IssueRow({
  issue,
  hasType,
  isCompact,
  selectedIssueId,
  onSelectIssue,
  onApplyFix,
  onIgnoreIssue,
}: IssueRowProps) {
  const { id, type, original, correction, reason, others = [] } = issue
  const isSelected = id === selectedIssueId
  const row = useRef<HTMLLIElement>(null)
  useEffect(() => {
    if (isSelected) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isSelected])
  const { icon: Icon, label, tone } = issueLooks[type]
  const hasDetails = !isCompact || isSelected
  return (
    <li
      ref={row}
      aria-current={isSelected || undefined}
      className={cn(
        'rounded-lg border bg-card transition-colors',
        isSelected ? 'border-primary' : 'hover:border-input',
      )}
    >
      <div className="flex items-start gap-1 py-1.5 pr-1.5 pl-1">
        <button
          type="button"
          onClick={() => onSelectIssue(id)}
          className="min-w-0 flex-1 rounded-md px-2 py-1 text-start"
        >
          {hasType && (
            <Badge tone={tone} className="mb-1">
              <Icon aria-hidden className="size-3" /> {label}
            </Badge>
          )}
          <span className="wrap-anywhere block">
            <del className="text-muted-foreground decoration-destructive/70">
              {original.trim() ? original : '␣'}
            </del>{' '}
            <ins className="font-medium no-underline">{correction || 'Remove'}</ins>
          </span>
          {hasDetails && (
            <span className="mt-0.5 block text-muted-foreground text-xs">{reason}</span>
          )}
        </button>
        <IconButton
          icon={Check}
          size="icon-sm"
          label={`Fix “${original}”`}
          onClick={() => onApplyFix(issue)}
          className="text-success"
        />
        <IconButton
          icon={EyeOff}
          size="icon-sm"
          label={`Ignore “${original}”`}
          onClick={() => onIgnoreIssue(issue)}
          className="text-muted-foreground"
        />
      </div>
      {isSelected && others.length > 0 && (
        <div className="flex flex-wrap items-center gap-1 px-3 pb-2.5">
          <span className="text-muted-foreground text-xs">Or</span>
          {others.map((other) => (
            <Button
              key={other}
              size="sm"
              variant="outline"
              onClick={() => onApplyFix(issue, other)}
            >
              {other || 'Remove'}
            </Button>
          ))}
        </div>
      )}
    </li>
  )
}
