import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useLiveRows } from '#core/data/liveRows.ts'
import { whenAnswered } from '#core/data/whenAnswered.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { useNotices } from '#core/frame/notices/useNotices.ts'
import { useAlertNotificationsRealtime } from './alerts/alerts.ts'
import { NewCampaignButton } from './campaigns/NewCampaignButton.tsx'
import { marketingNotices } from './parts/marketingNotices.ts'
import { useMarketing } from './parts/useMarketing.ts'
import { views } from './views.ts'

const listHealth = views
  .flatMap((group) => group.views)
  .find(({ key }) => key === 'list-health')
  ?.tabs?.find(({ key }) => key === 'overview')

/** The email-marketing app: its places around the readers and campaigns of one workspace. */
export default function HeraldoShell() {
  const { workspaceId } = useMarketing()
  useLiveRows(
    ['heraldo_campaigns', 'heraldo_send_jobs', 'heraldo_approvals'],
    'workspace_id',
    workspaceId,
  )
  useAlertNotificationsRealtime(workspaceId)
  useEffect(() => {
    // Its charts take longer to load than its figures to count: they come while the page is idle.
    whenAnswered(() => listHealth?.screen?.preload?.())
  }, [])
  const navigate = useNavigate()
  const open = (place: string) => navigate(`/heraldo/${place}`)
  // Some are only mailed.
  const notices = useNotices(marketingNotices, open, { is_shown: true })
  return <AppFrame app="heraldo" groups={views} notices={notices} buttons={<NewCampaignButton />} />
}
