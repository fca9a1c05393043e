import { useQuery } from '@tanstack/react-query'
import { Mail } from 'lucide-react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { lookOf } from '../parts/campaignLooks.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { campaignOf } from '../records/campaigns.ts'
import { CampaignEditor } from './CampaignEditor.tsx'
import { CampaignReport } from './CampaignReport.tsx'

/** A campaign: written while it is a draft, followed once it is on its way. */
export default function CampaignPage() {
  const { detail, open } = useFrame()
  const { canEdit } = useMarketing()
  const query = useQuery(campaignOf(detail))
  return (
    <QueryView
      query={query}
      isEmpty={(campaign) => campaign === null}
      failure="This campaign could not be loaded."
      empty={
        <EmptyState
          icon={Mail}
          title="This campaign no longer exists"
          actionLabel="All campaigns"
          onAction={() => open('campaigns')}
        />
      }
    >
      {(campaign) =>
        campaign && (
          <>
            <OwnTitle>
              {campaign.name}
              <StatusBadge tone={lookOf(campaign.status).tone} className="ml-3 font-normal text-xs">
                {lookOf(campaign.status).label}
              </StatusBadge>
            </OwnTitle>
            {canEdit && ['draft', 'scheduled'].includes(campaign.status) ? (
              <CampaignEditor key={campaign.id} campaign={campaign} />
            ) : (
              <CampaignReport key={campaign.id} campaign={campaign} />
            )}
          </>
        )
      }
    </QueryView>
  )
}
