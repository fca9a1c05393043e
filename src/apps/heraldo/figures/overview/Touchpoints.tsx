/*
 * Lists what happened between the workspace and its readers, filtered by kind and growing by a
 * page at a time. The same component serves two screens: the stream masks the addresses and adds
 * advice, the timeline shows them in full. The chosen kind and the number of pages are part of the
 * query's key, so changing either asks the database again.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useMarketing } from '../../parts/useMarketing.ts'
import { buildStreamInsights, maskEmail } from '../delivery/deliveryRules.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { type TouchKind, TouchList, touchKinds } from '../parts/TouchList.tsx'

/** A mail that was sent stands in the list once, unless only those that arrived are asked for. */
const all = (Object.keys(touchKinds) as TouchKind[]).filter((kind) => kind !== 'delivered')

/**
 * The size of a page. The button stops at ten pages, so the list ends at 1000 rows.
 */
const most = 100

const touchpointsOf = (workspaceId: string | undefined, chosen: TouchKind[], pages: number) =>
  tableQuery({
    key: ['heraldo-touchpoints', workspaceId ?? null, chosen, pages],
    tables: [
      'heraldo_sends',
      'heraldo_open_events',
      'heraldo_link_clicks',
      'heraldo_activity_feed',
      'heraldo_events',
      'heraldo_audience_subscribers',
    ],
    enabled: Boolean(workspaceId),
    // Asks for the whole list from its start, not for the next page alone: with three pages that
    // is 300 rows.
    read: () =>
      callDatabase('heraldo_touchpoints', {
        p_workspace_id: workspaceId ?? '',
        p_kinds: chosen,
        p_most: pages * most,
      }),
  })

interface TouchpointsProps {
  /** For a screen that others may see over a shoulder. */
  isMasked?: boolean
}

/**
 * isMasked changes only how the rows are drawn and isn't in the query's key, so both screens use
 * the same cached rows.
 */
function Touchpoints({ isMasked }: TouchpointsProps) {
  const { workspaceId } = useMarketing()
  const [kind, setKind] = useState<'' | TouchKind>('')
  const [pages, setPages] = useState(1)
  // The former rows stay until the new ones arrive, so the list doesn't vanish on each click.
  // After "Show more" there are still 100 rows against the 200 asked for, which hides the button
  // until the answer is in.
  const query = useQuery({
    ...touchpointsOf(workspaceId, kind ? [kind] : all, pages),
    placeholderData: (before) => before,
  })
  useLiveRows(['heraldo_activity_feed'], 'workspace_id', workspaceId)
  return (
    <>
      <SegmentedControl
        label="Kind"
        value={kind}
        onValueChange={(next) => {
          setKind(next)
          // Without this, a new kind would start with as many pages as the last one had been
          // opened to.
          setPages(1)
        }}
        options={[
          { value: '' as '' | TouchKind, label: 'All' },
          ...(Object.keys(touchKinds) as TouchKind[]).map((value) => ({
            value,
            label: touchKinds[value].many,
          })),
        ]}
      />
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={Activity}
            title="Nothing happened yet"
            description="What readers do with your mail appears here as it happens."
          />
        }
      >
        {(events) => (
          <>
            {isMasked && <AdviceList advice={buildStreamInsights(events)} />}
            <Card className="divide-y p-0">
              <TouchList
                events={events}
                nameOf={({ email }) => (isMasked ? maskEmail(email ?? '') : email || '—')}
              />
            </Card>
            {events.length >= pages * most && pages < 10 && (
              <Button
                variant="outline"
                size="sm"
                className="self-center"
                onClick={() => setPages(pages + 1)}
              >
                Show more
              </Button>
            )}
          </>
        )}
      </QueryView>
    </>
  )
}

/** What happens right now, without telling who. */
export default function ActivityStream() {
  return <Touchpoints isMasked />
}

/** Everything that readers got and did, each by name. */
export function ContactTimeline() {
  return <Touchpoints />
}
