/*
 * Shows the steps of a campaign as a row of marks, with the approvals of that campaign as cards
 * below.
 */
import { Check } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { approvals } from '../records/approvals.ts'
import type { Campaign } from '../records/campaigns.ts'
import { ApprovalCard } from './ApprovalCard.tsx'
import { pipelineStep, pipelineSteps } from './pipeline.ts'

/** How far a campaign is on its way from draft to sent, and what reviewers said. */
export function ReviewPipeline({ campaign }: { campaign: Campaign }) {
  const { rows } = approvals.useList(campaign.workspace_id)
  // Approvals are listed by workspace, so those of other campaigns have to be dropped before the
  // step is worked out or cards are drawn.
  const own = rows.filter(({ campaign_id }) => campaign_id === campaign.id)
  // This is a position in pipelineSteps, compared with each step's place. At 2, places 0 and 1 get
  // a check mark, place 2 is marked as current and later ones are muted.
  const current = pipelineStep(campaign.status, own)
  return (
    <section aria-label="Review" className="flex flex-col gap-3">
      <ol className="flex flex-wrap gap-2">
        {pipelineSteps.map((step, place) => (
          <li
            key={step}
            aria-current={place === current ? 'step' : undefined}
            className={cn(
              'flex items-center gap-1 rounded-md border px-2 py-1 text-xs',
              place < current && 'text-success',
              place === current && 'border-primary font-medium text-primary',
              place > current && 'text-muted-foreground',
            )}
          >
            {place < current && <Check aria-hidden className="size-3" />}
            {step}
          </li>
        ))}
      </ol>
      {own.map((approval) => (
        <ApprovalCard key={approval.id} approval={approval} seen={campaign.updated_at} />
      ))}
    </section>
  )
}
