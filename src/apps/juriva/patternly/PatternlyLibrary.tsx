/*
 * Reads the address behind `templates/` and shows either the composer for one template or a tab of
 * the library. The first segment decides between them; what follows is handed to the tab's screen,
 * or names the composer's panel. Screens move on through `onShow` and `onOpen`, which change the
 * address, and the new address then picks the view. Only the tab to return to from the composer is
 * kept in state.
 */
import { useQuery } from '@tanstack/react-query'
import { Suspense, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { Composer } from './composer/Composer.tsx'
import type { LibraryTabProps } from './parts/libraryTabs.ts'
import { usePatternly } from './parts/usePatternly.ts'
import { isCurator } from './records/market.ts'
import { waitingReviews } from './records/reviews.ts'

/** Every part of the library, under an address of its own. */
const tabs = [
  { key: 'library', label: 'Template library', load: () => import('./library/TemplateList.tsx') },
  { key: 'discover', label: 'Discover', load: () => import('./market/Discover.tsx') },
  { key: 'marketplace', label: 'Marketplace', load: () => import('./market/Marketplace.tsx') },
  { key: 'approvals', label: 'Approvals', load: () => import('./review/ReviewInbox.tsx') },
  {
    key: 'generated',
    label: 'Generated documents',
    load: () => import('./documents/DocumentList.tsx'),
  },
  { key: 'runs', label: 'Bulk runs', load: () => import('./runs/RunList.tsx') },
  { key: 'insights', label: 'Insights', load: () => import('./insights/InsightsView.tsx') },
  { key: 'changelog', label: 'Changelog', load: () => import('./library/TemplateChangelog.tsx') },
  {
    key: 'moderation',
    label: 'Moderation',
    load: () => import('./moderation/ModerationConsole.tsx'),
  },
  { key: 'settings', label: 'Settings', load: () => import('./settings/PatternlySettings.tsx') },
].map(({ load, ...tab }) => ({ ...tab, Screen: lazyView<LibraryTabProps>(load) }))

/**
 * Tests length and alphabet alone, 36 hex digits or hyphens, not where the hyphens stand. No tab
 * key has that form, so ids and tabs can share the first segment without a clash.
 */
const isId = (part: string) => /^[\da-f-]{36}$/i.test(part)

/** A workspace's templates, what is made of them, and the marketplace. */
export default function PatternlyLibrary() {
  const { detail, open } = useFrame()
  const { workspaceId, userId } = usePatternly()
  useLiveRows(['patternly_template_approvals'], 'approver_id', userId)
  const { data: waiting = [] } = useQuery(waitingReviews(workspaceId, userId))
  const { data: curates = false } = useQuery(isCurator(userId))
  // `approvals/x/y` gives `approvals` as first and `['x', 'y']` as rest; an empty address gives an
  // empty first and so ends on the first tab.
  const [first = '', ...rest] = detail.split('/')
  // Stays `library` when the composer was reached by its address and not through a tab's `onOpen`.
  const [lastTab, setLastTab] = useState('library')
  const show = (place: string) => open(`templates/${place}`)

  // The key gives another template a fresh Composer, without the state of the one before.
  if (isId(first)) {
    return (
      <Composer
        key={first}
        id={first}
        panel={rest[0] ?? ''}
        onBack={() => show(lastTab)}
        onOpen={show}
      />
    )
  }
  // An unknown segment falls back to the template library instead of an empty view.
  const tab = tabs.find(({ key }) => key === first) ?? tabs[0]!
  const { Screen } = tab
  return (
    <div className="flex h-full min-h-0 flex-col">
      <Tabs
        label="Parts of the library"
        className="shrink-0 [&>:first-child]:px-6"
        value={tab.key}
        onValueChange={show}
        tabs={tabs
          .filter(({ key }) => key !== 'moderation' || curates)
          .map(({ key, label }) => ({
            value: key,
            label:
              key === 'approvals' && waiting.length > 0 ? (
                <>
                  {label} <Badge>{String(waiting.length)}</Badge>
                </>
              ) : (
                label
              ),
          }))}
      />
      <div className="@container/view flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-6 py-4 [&>*]:shrink-0">
        <AppErrorBoundary key={tab.key}>
          <Suspense fallback={<ListSkeleton items={6} showAvatar={false} />}>
            <Screen
              detail={rest.join('/')}
              onShow={(place) => show([tab.key, place].filter(Boolean).join('/'))}
              onOpen={(id, panel) => {
                // Survives the switch to the composer, because this component stays mounted while
                // the tabs make way; `onBack` then reads it.
                setLastTab(tab.key)
                show(panel ? `${id}/${panel}` : id)
              }}
            />
          </Suspense>
        </AppErrorBoundary>
      </div>
    </div>
  )
}
