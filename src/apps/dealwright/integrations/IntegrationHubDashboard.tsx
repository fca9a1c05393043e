/*
 * Chooses between the front screen of the hub and the panel of a single integration. The detail of
 * the frame's address is looked up in two tables of sections, and whatever matches neither leads
 * to the front screen. The cards there open addresses built from the same keys, and take their
 * texts and icons from the same entries. Admin rights are checked in both places: cards are left
 * out, and a panel opened by its address is refused.
 */
import {
  Activity,
  BookOpen,
  CalendarSync,
  FileInput,
  Import,
  KeyRound,
  type LucideIcon,
  Send,
  TriangleAlert,
  Webhook,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { readObject, readText } from '#lib/read.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useCrm } from '../records/crm.ts'
import { ApiKeysPanel } from './ApiKeysPanel.tsx'
import { ApiLogPanel } from './ApiLogPanel.tsx'
import { ApiReferencePanel } from './ApiReferencePanel.tsx'
import { type ConnectionStatus, HubStatCard, IntegrationCard, ToolCard } from './cards.tsx'
import { FormsPanel } from './FormsPanel.tsx'
import { OutgoingWebhooksPanel } from './OutgoingWebhooksPanel.tsx'
import { OutlookPanel } from './outlook/OutlookPanel.tsx'
import { useOutlookLink } from './outlook/useOutlookSync.ts'
import { PipedrivePanel } from './PipedrivePanel.tsx'
import {
  type IntegrationHealthStats,
  useDealwrightIntegrations,
} from './useDealwrightIntegrations.ts'

/**
 * One entry feeds both the card on the front screen and the panel behind it. Panels are drawn
 * without props, so each has to find its workspace itself.
 */
interface Section {
  title: string
  description: string
  icon: LucideIcon
  panel: ComponentType
  /** Whether it is in use. */
  isActive?: (health: IntegrationHealthStats) => boolean
  /** Keys and logs open the workspace to others. */
  forAdmins?: boolean
}

/**
 * The key is the last part of the address, so renaming one breaks links to it. The cards appear in
 * the order of the entries. A section without isActive, such as the forms or the reference, is not
 * marked as in use.
 */
const tools: Record<string, Section> = {
  webhooks: {
    title: 'Outgoing Webhooks',
    description: 'Other systems hear at once what happens to deals',
    icon: Webhook,
    panel: OutgoingWebhooksPanel,
    isActive: ({ activeWebhooks }) => activeWebhooks > 0,
    forAdmins: true,
  },
  forms: {
    title: 'Website forms',
    description: 'Requests on your website become deals',
    icon: FileInput,
    panel: FormsPanel,
    forAdmins: true,
  },
  keys: {
    title: 'API keys',
    description: 'Programs add and change deals',
    icon: KeyRound,
    panel: ApiKeysPanel,
    isActive: ({ activeApiKeys }) => activeApiKeys > 0,
    forAdmins: true,
  },
  log: {
    title: 'API log',
    description: 'The latest requests, and how they went',
    icon: Activity,
    panel: ApiLogPanel,
    // One counted request is enough to mark the log as in use.
    isActive: ({ totalApiRequests }) => totalApiRequests > 0,
    forAdmins: true,
  },
  reference: {
    title: 'API reference',
    description: 'What programs can ask for',
    icon: BookOpen,
    panel: ApiReferencePanel,
  },
}

/**
 * Kept apart from the tools because the front screen draws these cards one by one, with the state
 * of their connection. A new entry here can be reached by its address at once, but has no card
 * until FrontScreen gets one.
 */
const others: Record<string, Section> = {
  pipedrive: {
    title: 'Pipedrive',
    description: 'Bring over your pipeline with its history',
    icon: Import,
    panel: PipedrivePanel,
    forAdmins: true,
  },
  outlook: {
    title: 'Outlook',
    description: 'Your appointments with customers beside their deals',
    icon: CalendarSync,
    panel: OutlookPanel,
  },
}

export default function IntegrationHubDashboard() {
  const { detail } = useFrame()
  const { canManage, isSample } = useCrm()
  // Comes before the lookup, so no panel opens on sample data, whatever the address says.
  if (isSample) {
    return <Notice>With an account, other systems can read and feed your pipeline.</Notice>
  }
  // With "keys" this finds an entry of the first table, with "outlook" one of the second. Were a
  // key in both, the second table would win.
  const section = { ...tools, ...others }[detail]
  if (!section) return <FrontScreen />
  // Needed although the cards are filtered, since an address can be opened without pressing a
  // card.
  if (section.forAdmins && !canManage) {
    return <Notice>Only admins of the workspace connect it with other systems.</Notice>
  }
  // JSX treats a dotted name as a component, so the small first letter does no harm.
  return <section.panel />
}

/**
 * Three queries fill this screen separately: the figures, the connections and the Outlook link.
 * The cards don't wait for the figures; until those arrive, no tool is marked as in use.
 */
function FrontScreen() {
  const { workspaceId, canManage, canEdit } = useCrm()
  const { open } = useFrame()
  const { connections, isLoading, health } = useDealwrightIntegrations(workspaceId)
  // No link reads as disconnected, a link with an error as an error, and any other link as
  // connected.
  const { data: outlook, isLoading: isAsking } = useOutlookLink(workspaceId)
  // Undefined when there is no such connection, and the card then says disconnected. Otherwise its
  // small print joins the company and the age of the last import, leaving out whichever is
  // missing.
  const pipedrive = connections.find(({ provider }) => provider === 'pipedrive')
  // Without admin rights, the API reference is the one tool left, as the others are marked
  // forAdmins.
  const isOpen = ({ forAdmins }: Section) => canManage || !forAdmins
  const now = new Date()
  // The error rate is taken as a percentage and rounded to one decimal: 3.14159 becomes 31.4159,
  // then 31, then 3.1%. A whole 4 stays 4%.
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-6">
      <QueryView query={health} failure="The figures could not be loaded.">
        {(stats) => (
          <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
            <HubStatCard
              icon={Send}
              color="#0ea5e9"
              label="API requests"
              value={writeFigure(stats.totalApiRequests)}
            />
            <HubStatCard
              icon={TriangleAlert}
              color="#f59e0b"
              label="API errors"
              value={`${Math.round(stats.apiErrorRate * 10) / 10}%`}
            />
            <HubStatCard
              icon={Webhook}
              color="#8b5cf6"
              label="Webhook messages"
              value={writeFigure(stats.webhookDeliveries)}
            />
            <HubStatCard
              icon={TriangleAlert}
              color="#ef4444"
              label="Webhook failures"
              value={writeFigure(stats.webhookFailures)}
            />
          </div>
        )}
      </QueryView>
      {canEdit && (
        <section className="flex flex-col gap-3">
          <h2 className="font-semibold text-base">Connections</h2>
          <IntegrationCard
            {...others.outlook!}
            color="#0ea5e9"
            loading={isAsking}
            status={outlook ? (outlook.error ? 'error' : 'connected') : 'disconnected'}
            meta={outlook?.address}
            onClick={() => open('integrations/outlook')}
          />
          {canManage && (
            <IntegrationCard
              {...others.pipedrive!}
              color="#10b981"
              loading={isLoading}
              status={(pipedrive?.status as ConnectionStatus | undefined) ?? 'disconnected'}
              meta={
                pipedrive &&
                [
                  readText(readObject(pipedrive.config).company, ''),
                  pipedrive.last_sync_at && `imported ${timeAgo(pipedrive.last_sync_at, now)}`,
                ]
                  .filter(Boolean)
                  .join(' · ')
              }
              onClick={() => open('integrations/pipedrive')}
            />
          )}
        </section>
      )}
      <section className="flex flex-col gap-3">
        <h2 className="font-semibold text-base">For programs</h2>
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
          {Object.entries(tools)
            .filter(([, tool]) => isOpen(tool))
            .map(([key, tool]) => (
              <ToolCard
                key={key}
                {...tool}
                isActive={(health.data && tool.isActive?.(health.data)) ?? false}
                onClick={() => open(`integrations/${key}`)}
              />
            ))}
        </div>
      </section>
    </div>
  )
}
