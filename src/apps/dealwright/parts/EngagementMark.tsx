/*
 * Shows a deal's engagement score as a small coloured figure, with the counts behind it in the
 * tooltip.
 */
import { Mail } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import type { DealEngagement } from '#lib/deals/engagement.ts'

/**
 * Both limits belong to the better colour: 70 is success, 69 and 40 are warning, 39 is
 * destructive.
 */
const inkOf = (score: number) =>
  score >= 70 ? 'text-success' : score >= 40 ? 'text-warning' : 'text-destructive'

/** How a deal's customer responds to mails, at a glance. Nothing where opens can't be counted. */
export function EngagementMark({ engagement }: { engagement: DealEngagement | undefined }) {
  // Null opens differ from 0 here: a deal with mails sent and none opened still gets its mark.
  // Without any mail sent there is nothing to show either.
  if (!engagement?.emailsSent || engagement.emailsOpened === null) return null
  const { score, emailsSent, emailsOpened, emailsClicked, emailsReplied } = engagement
  // The line on replies is empty text when there are none, and the filter below drops it so that
  // the tooltip has no blank last line.
  const told = [
    `Engagement Score: ${score}/100`,
    `${emailsSent} sent · ${emailsOpened} opened · ${emailsClicked ?? 0} clicked`,
    emailsReplied ? `${emailsReplied} replied` : '',
  ]
  return (
    <span
      title={told.filter(Boolean).join('\n')}
      className={cn('flex items-center gap-0.5 tabular-nums', inkOf(score))}
    >
      <Mail aria-label="Engagement" className="size-3" />
      {score}
    </span>
  )
}
