import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleX, History, PenLine } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { StatCard } from '#core/ui/StatCard.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { periodOf } from '#lib/signing/periods.ts'
import { useInksealAudit } from '../records/audit.ts'
import { useInksealDocuments } from '../records/documents.ts'
import { figuresQuery } from '../records/figures.ts'
import { AuditTimeline } from './AuditTimeline.tsx'

const AuditGeoMap = lazyView(() => import('./AuditGeoMap.tsx'))
const AuditChainOfCustody = lazyView(() => import('./AuditChainOfCustody.tsx'))
const AuditExportPanel = lazyView(() => import('./AuditExportPanel.tsx'))
const SessionReplay = lazyView(() => import('./SessionReplay.tsx'))

const tabs = [
  { value: 'timeline', label: 'Timeline' },
  { value: 'geo', label: 'Geography' },
  { value: 'custody', label: 'Chain of Custody' },
  { value: 'export', label: 'Export' },
  { value: 'replay', label: 'Session Replay' },
] as const

type Tab = (typeof tabs)[number]['value']

/** How many entries are read at first. */
const latest = 500

/** What has happened to the workspace's agreements, and the proof of it. */
export default function InksealAuditTrail() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  const [tab, setTab] = useState<Tab>('timeline')
  const [limit, setLimit] = useState(latest)
  const [now] = useState(() => new Date())
  const { documents } = useInksealDocuments(workspaceId)
  const audit = useInksealAudit(workspaceId, limit)
  const { data: figures } = useQuery(figuresQuery(workspaceId, periodOf('all', now)))
  const shown = audit.entries.length
  const total = figures?.events ?? 0
  const count = (...actions: string[]) =>
    figures
      ? writeFigure(actions.reduce((sum, action) => sum + (figures.actions[action] ?? 0), 0))
      : '…'

  return (
    <>
      <div className="grid grid-cols-4 gap-3 max-md:grid-cols-2">
        <StatCard
          icon={History}
          label="Events"
          value={figures ? writeFigure(figures.events) : '…'}
          ink="text-primary"
        />
        <StatCard
          icon={PenLine}
          label="Signatures"
          value={count('signed', 'signed_in_person')}
          ink="text-green-600 dark:text-green-400"
        />
        <StatCard
          icon={CircleCheck}
          label="Agreements completed"
          value={count('completed', 'completed_in_person')}
          ink="text-green-800 dark:text-green-500"
        />
        <StatCard
          icon={CircleX}
          label="Declined"
          value={count('declined')}
          ink="text-rose-600 dark:text-rose-400"
        />
      </div>
      <Tabs label="Audit trail" tabs={[...tabs]} value={tab} onValueChange={setTab}>
        <TabPanel value={tab}>
          <Suspense fallback={<ListSkeleton items={5} />}>
            {tab === 'timeline' && workspaceId && <AuditTimeline workspaceId={workspaceId} />}
            {tab === 'geo' && <AuditGeoMap entries={audit.entries} isLoading={audit.isLoading} />}
            {tab === 'custody' && <AuditChainOfCustody documents={documents} />}
            {tab === 'export' && currentWorkspace && (
              <AuditExportPanel workspace={currentWorkspace} />
            )}
            {tab === 'replay' && <SessionReplay documents={documents} />}
          </Suspense>
          {tab === 'geo' && shown > 0 && total > shown && (
            <p className="mt-5 flex items-center gap-3 text-muted-foreground">
              The latest {writeFigure(shown)} of {writeFigure(total)} events.
              <Button
                variant="outline"
                size="sm"
                busy={audit.isLoading}
                onClick={() => setLimit(limit * 2)}
              >
                Show older ones
              </Button>
            </p>
          )}
        </TabPanel>
      </Tabs>
    </>
  )
}
