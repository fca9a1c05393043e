/*
 * Lets one campaign record choose between two views. OneRecord hands the loaded row to the render
 * function, which puts name and status badge in the title and then mounts the editor or the
 * report.
 */
import { Mail } from 'lucide-react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { lookOf } from '../parts/campaignLooks.ts'
import { OneRecord } from '../parts/OneRecord.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { CampaignEditor } from './CampaignEditor.tsx'
import { CampaignReport } from './CampaignReport.tsx'

/** A campaign: written while it is a draft, followed once it is on its way. */
export default function CampaignPage() {
  const { canEdit } = useMarketing()
  // The editor needs both edit rights and a status of draft or scheduled, so someone who may only
  // read gets the report even for a draft. The key on the campaign id remounts the view when
  // another campaign is opened, so no local state carries over.
  return (
    <OneRecord table="heraldo_campaigns" icon={Mail} noun="campaign" list="campaigns">
      {(campaign) => (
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
      )}
    </OneRecord>
  )
}
