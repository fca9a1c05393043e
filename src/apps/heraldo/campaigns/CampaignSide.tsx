/*
 * Shows one of four panels beside a campaign, switched by local state that starts on the preview.
 * Only the chosen panel is mounted, so leaving one drops whatever state it held, such as the
 * device picked in the preview.
 */
import { useState } from 'react'
import { Discussion } from '#core/talk/Discussion.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { Campaign } from '../records/campaigns.ts'
import { useCampaignComments } from './campaignComments.ts'
import { EmailPreview } from './EmailPreview.tsx'
import { ReviewPipeline } from './ReviewPipeline.tsx'
import { VersionList } from './VersionList.tsx'

/**
 * "as const" keeps the values as literals, from which the panel state below takes its type. The
 * result is readonly, so the control is given a copy.
 */
const panels = [
  { value: 'preview', label: 'Preview' },
  { value: 'comments', label: 'Comments' },
  { value: 'versions', label: 'Versions' },
  { value: 'review', label: 'Review' },
] as const

/**
 * onKeep goes to the version list alone; the campaign report leaves it out.
 */
interface CampaignSideProps {
  campaign: Campaign
  /** Stores what is being written. */
  onKeep?: () => Promise<unknown>
}

/** Beside a campaign's text: how it looks, what colleagues say of it, and how it was before. */
export function CampaignSide({ campaign, onKeep }: CampaignSideProps) {
  const [panel, setPanel] = useState<(typeof panels)[number]['value']>('preview')
  // Called whichever panel is open, because a hook can't depend on a condition.
  const comments = useCampaignComments(campaign.id)
  return (
    <aside className="flex min-w-0 flex-col gap-3 lg:sticky lg:top-0">
      <SegmentedControl
        label="Beside the text"
        value={panel}
        onValueChange={setPanel}
        options={[...panels]}
      />
      {panel === 'preview' && <EmailPreview campaign={campaign} />}
      {panel === 'comments' && (
        <Discussion
          list={comments}
          hint="Ask a colleague what they think of it."
          isTitled={false}
        />
      )}
      {panel === 'versions' && <VersionList campaign={campaign} onKeep={onKeep} />}
      {panel === 'review' && <ReviewPipeline campaign={campaign} />}
    </aside>
  )
}
