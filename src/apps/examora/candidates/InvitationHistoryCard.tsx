/*
 * Shows one invitation with its state, score and dates, and keeps no state of its own. The entry
 * mixes fields of the invitation with those of its result, and whatever is absent simply drops
 * out: the badge at 0 tab switches, the score line without a number, the points without a total.
 */
import { EyeOff } from 'lucide-react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { InvitationChip } from '../parts/chips.tsx'
import type { AssessmentHistoryEntry } from './activity.ts'

interface InvitationHistoryCardProps {
  entry: AssessmentHistoryEntry
  /**
   * Left out when there is no result to open; the title is then plain text instead of a button.
   */
  onOpen?: () => void
}

export function InvitationHistoryCard({ entry, onOpen }: InvitationHistoryCardProps) {
  // A score of 0 still gets its line, because the test is for a number and not for a truthy value.
  // With score 80, totalScore 40 and maxScore 50, the bar is filled to 0.8, with 80% and 40/50 pts
  // beside it.
  const { assessmentTitle, status, tabSwitches, score, passed, totalScore, maxScore } = entry
  const { figure } = useNotation()
  // A passed that is null or undefined takes the same colour as false. It shows on the score line
  // alone.
  const color = passed ? 'var(--success)' : 'var(--destructive)'
  // Taken once, so that both ages below are measured from the same moment.
  const now = new Date()
  return (
    <Card className="flex flex-col gap-2">
      <span className="flex items-center gap-2">
        {onOpen ? (
          <button type="button" onClick={onOpen} className="truncate font-medium hover:underline">
            {assessmentTitle}
          </button>
        ) : (
          <span className="truncate font-medium">{assessmentTitle}</span>
        )}
        {tabSwitches > 0 && (
          <span
            title={`${tabSwitches} tab switches`}
            className="inline-flex items-center gap-1 text-muted-foreground text-xs"
          >
            <EyeOff aria-hidden className="size-3.5" />
            {tabSwitches}
          </span>
        )}
        <span className="ml-auto">
          <InvitationChip value={status} sentAt={entry.sentAt} />
        </span>
      </span>
      {typeof score === 'number' && (
        <span className="flex items-center gap-3">
          <Bar fraction={score / 100} color={color} className="flex-1" />
          <span className="font-medium tabular-nums" style={{ color }}>
            {figure(score)}%
          </span>
          {totalScore !== undefined && (
            <span className="text-muted-foreground text-xs tabular-nums">
              {figure(totalScore)}/{figure(maxScore ?? 0)} pts
            </span>
          )}
        </span>
      )}
      {status === 'completed' && totalScore === undefined && (
        <p className="text-muted-foreground">No result yet: some answers wait to be graded.</p>
      )}
      <p className="text-muted-foreground text-xs">
        {[
          entry.sentAt && `Sent ${timeAgo(entry.sentAt, now)}`,
          entry.completedAt && `Completed ${timeAgo(entry.completedAt, now)}`,
        ]
          .filter(Boolean)
          .join(' • ')}
      </p>
    </Card>
  )
}
