/*
 * Shows the deal that the desk has open in a side pane, with its title, actions and tabs.
 * DealPanel finds the deal and decides between showing it, showing it as deleted, showing nothing
 * while the deals load, and saying that it is gone. OpenDeal then picks the deal’s stages and
 * activities once and hands them to the tabs that need them. Changes go through useCrm, while
 * opening, closing and asking for details go through useDesk.
 */
import {
  CalendarPlus,
  CopyPlus,
  Mail,
  Share2,
  ThumbsDown,
  Trash2,
  Trophy,
  Undo2,
} from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { SidePane } from '#core/frame/SidePane.tsx'
import { DeletedNotice } from '#core/live/DeletedNotice.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { localToday } from '#lib/day.ts'
import { type Deal, daysFrom, isOverdue } from '#lib/deals/deal.ts'
import { latestOf } from '#lib/deals/health.ts'
import { useDesk } from '../parts/desk.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { DealFacts } from './DealFacts.tsx'
import { DealInsights } from './DealInsights.tsx'
import { DealLinks } from './DealLinks.tsx'
import { DealMail } from './DealMail.tsx'
import { DealPlaybook } from './DealPlaybook.tsx'
import { DealStageProgress } from './DealStageProgress.tsx'
import { DealStory } from './DealStory.tsx'
import { DealTalk } from './DealTalk.tsx'
import { ProposalDialog } from './ProposalDialog.tsx'

/** The deal that lies open beside the view: everything about it, and everything that can be done with it. */
export default function DealPanel() {
  const { dealOf, deletedDeals, restoreDeals, query } = useCrm()
  const { dealId, openDeal } = useDesk()
  const listed = dealOf(dealId)
  // A ref, because it has to outlast renders without causing one. Once a listed deal has been
  // shown it stays true until the panel is unmounted. A deal that was already deleted when the
  // panel first came up is therefore not looked for among the deleted ones.
  const wasOpen = useRef(false)
  if (listed) wasOpen.current = true
  // Somebody may be writing in it while a colleague deletes it: their words stay, and come back with the deal.
  const deal =
    listed ?? (wasOpen.current ? deletedDeals.find(({ id }) => id === dealId) : undefined)
  // A way to put the deal back is passed only when it came from the deleted ones, and OpenDeal
  // takes its presence as the sign to show the notice.
  if (deal) {
    return <OpenDeal deal={deal} onPutBack={listed ? undefined : () => restoreDeals([deal.id])} />
  }
  // No data yet does not mean no deal: without this the panel would say that the deal is gone
  // while the list is still loading.
  if (query.data === undefined) return null
  return (
    <SidePane label="Deal" head={<span className="flex-1" />} onClose={() => openDeal(undefined)}>
      <p className="text-muted-foreground">This deal is no longer there.</p>
    </SidePane>
  )
}

/**
 * Each value appears twice below, in the list of tabs and on its TabPanel. The Email button in the
 * foot also leads to one of them.
 */
type Tab = 'facts' | 'story' | 'talk' | 'mail'

interface OpenDealProps {
  deal: Deal
  /** For one that was deleted while it lay open. */
  onPutBack?: () => void
}

/**
 * Actions differ in how they take effect. Won, Lost and a new activity first ask through the desk,
 * whereas reopening, duplicating and deleting happen at once. What duplicateDeal returns goes
 * straight to openDeal, so the copy takes the place of the deal in the pane.
 */
function OpenDeal({ deal, onPutBack }: OpenDealProps) {
  const crm = useCrm()
  const { canEdit, isSample, allStages, updateDeal, closeDeal, duplicateDeal, deleteDeals } = crm
  const { openDeal, ask } = useDesk()
  const money = useMoney()
  const [tab, setTab] = useState<Tab>('facts')
  // The dialog is mounted only while this is true, so it starts anew each time it is opened.
  const [isSharing, setSharing] = useState(false)
  // Saves the title trimmed, so “ Roof ” becomes “Roof”. One that is empty or only spaces is not
  // written, and the deal keeps the title it had.
  const title = useDraft(deal.title, (text, seen) => {
    const before = seen === undefined ? undefined : { title: seen }
    if (text.trim()) updateDeal(deal.id, { title: text.trim() }, before)
  })
  // Taken from all stages by the deal’s own pipeline, so the progress and the history do not
  // depend on which pipeline the view beside it shows.
  const stages = allStages.filter(({ pipelineId }) => pipelineId === deal.pipelineId)
  // Undefined when the deal’s stage is not among them; the badge then says just “stage”.
  const stage = stages.find(({ id }) => id === deal.stageId)
  // Kept until the activities or the deal’s id change, so that typing a title or switching tabs
  // does not filter the whole list again.
  const activities = useMemo(
    () => crm.activities.filter(({ dealId }) => dealId === deal.id),
    [crm.activities, deal.id],
  )
  // When the deal last changed its stage. The badge counts days from then, or from its creation if
  // it never moved: a change three days ago reads “3d in” and the stage’s name. A moment slightly
  // ahead of this clock could give -1, which is raised to 0.
  const moved = latestOf(activities.filter(({ type }) => type === 'stage_change'))
  // Decides whether the foot offers Won and Lost or Reopen, and whether the days in the stage and
  // the playbook are shown.
  const isOpen = deal.outcome === 'open'

  return (
    <SidePane
      label={deal.title}
      onClose={() => openDeal(undefined)}
      head={
        <>
          <input
            {...title}
            aria-label="Title"
            readOnly={!canEdit}
            className="h-7 min-w-0 flex-1 truncate rounded-sm bg-transparent font-semibold outline-none focus-visible:ring-2 focus-visible:ring-ring"
          />
          {canEdit && !isSample && (
            <IconButton icon={Share2} label="Share Deal" onClick={() => setSharing(true)} />
          )}
        </>
      }
      foot={
        canEdit && (
          <>
            {isOpen ? (
              <>
                <Button
                  size="sm"
                  onClick={() => ask({ kind: 'outcome', dealId: deal.id, outcome: 'won' })}
                >
                  <Trophy aria-hidden /> Won
                </Button>
                <Button
                  size="sm"
                  variant="outline"
                  onClick={() => ask({ kind: 'outcome', dealId: deal.id, outcome: 'lost' })}
                >
                  <ThumbsDown aria-hidden /> Lost
                </Button>
              </>
            ) : (
              <Button size="sm" variant="outline" onClick={() => closeDeal(deal.id, 'open')}>
                <Undo2 aria-hidden /> Reopen
              </Button>
            )}
            <Button size="sm" variant="outline" onClick={() => setTab('mail')}>
              <Mail aria-hidden /> Email
            </Button>
            <IconButton
              icon={CalendarPlus}
              size="icon-sm"
              label="Log activity"
              onClick={() => ask({ kind: 'activity', dealId: deal.id })}
            />
            <IconButton
              icon={CopyPlus}
              size="icon-sm"
              label="Duplicate"
              onClick={() => openDeal(duplicateDeal(deal))}
            />
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label="Delete"
              className="ml-auto text-destructive"
              onClick={() => {
                // Closed before it is deleted. While the panel still had its id, the deal would be
                // found among the deleted ones and stay on view with the notice meant for
                // deletions by others.
                openDeal(undefined)
                deleteDeals([deal.id])
              }}
            />
          </>
        )
      }
    >
      {onPutBack && (
        <DeletedNotice noun="deal" keptFor="30 days" onPutBack={canEdit ? onPutBack : undefined} />
      )}
      <div className="flex flex-col gap-3">
        <p className="flex flex-wrap items-center gap-2">
          <span className="font-semibold text-xl tabular-nums">
            {money(deal.value, deal.currency)}
          </span>
          {deal.outcome === 'won' && <Badge tone="success">Won</Badge>}
          {deal.outcome === 'lost' && <Badge tone="destructive">Lost</Badge>}
          {isOverdue(deal, localToday()) && <Badge tone="destructive">Overdue</Badge>}
          {isOpen && (
            <Badge>
              {Math.max(0, daysFrom(moved ?? deal.createdAt, Date.now()))}d in{' '}
              {stage?.name ?? 'stage'}
            </Badge>
          )}
        </p>
        {deal.outcomeReason && <p className="text-muted-foreground">{deal.outcomeReason}</p>}
        <DealStageProgress deal={deal} stages={stages} />
        {isOpen && <DealPlaybook stageId={deal.stageId} />}
      </div>
      <Tabs
        label="About the deal"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'facts', label: 'Facts' },
          { value: 'story', label: 'History' },
          { value: 'talk', label: 'Comments' },
          { value: 'mail', label: 'E-mail' },
        ]}
      >
        <TabPanel value="facts">
          <DealFacts deal={deal} />
          <DealLinks dealId={deal.id} />
          {canEdit && !isSample && (
            <DealInsights deal={deal} stages={stages} activities={activities} />
          )}
        </TabPanel>
        <TabPanel value="story">
          <DealStory deal={deal} stages={stages} activities={activities} />
        </TabPanel>
        <TabPanel value="talk">
          <DealTalk deal={deal} />
        </TabPanel>
        <TabPanel value="mail">
          <DealMail deal={deal} stages={stages} activities={activities} />
        </TabPanel>
      </Tabs>
      {isSharing && <ProposalDialog deal={deal} onClose={() => setSharing(false)} />}
    </SidePane>
  )
}
