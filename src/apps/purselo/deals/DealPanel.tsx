/*
 * Shows one deal in a side pane and lets editors change it. The deal comes in as a prop, while the
 * raw database row is looked up by id for what the deal does not carry, such as the draft, the
 * score's details and who decided. Changes to fields go through `changeDeal` and a new stage
 * through `moveDeals`; whatever needs a dialog is asked for through the desk. The parts below read
 * the shared state themselves, and only the running draft is handed down.
 */
import { Ban, CalendarPlus, PartyPopper, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { ActivityTimeline } from '../activities/ActivityTimeline.tsx'
import { AiScoreBadge, type ScoreBreakdown } from '../ai/AiScoreBadge.tsx'
import { InvestmentMemoPanel } from '../ai/InvestmentMemoPanel.tsx'
import { useDealMemo, useDealScore } from '../ai/useDealFlowAi.ts'
import { useDesk } from '../frame/desk.ts'
import { Facts } from '../parts/Facts.tsx'
import { Millions } from '../parts/money.tsx'
import { RecordPane } from '../parts/RecordPane.tsx'
import { committeeStatuses, labelled } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundDeal } from '../records/records.ts'

/** A deal beside the view: its stage, the committee's decision, the memo, and what happened. */
export function DealPanel({ deal }: { deal: FundDeal }) {
  const { canEdit, stages, activities, companyOf, open, moveDeals, reopenDeal, removeDeals } =
    useDealFlowState()
  const { ask } = useDesk()
  const { id, title, companyId, companyName, outcome } = deal
  // Feeds both the timeline and the number on its tab, so the two agree.
  const own = activities.filter(({ dealId }) => dealId === id)
  // Goes on while people look at another tab.
  const draft = useDealMemo(deal)
  // Invested and passed deals are treated alike here: either can be taken up again, and neither
  // offers the two closing buttons.
  const isOpen = outcome === 'active'
  return (
    <RecordPane
      title={title}
      subtitle={
        <>
          {companyOf(companyId) ? (
            <button
              type="button"
              className="rounded-sm hover:underline"
              onClick={() => open({ kind: 'company', id: companyId })}
            >
              {companyName}
            </button>
          ) : (
            companyName
          )}{' '}
          · {deal.roundType}
        </>
      }
      onEdit={() => ask({ kind: 'edit-deal', id })}
      onDelete={() => {
        // The pane is closed first, so that it does not go on showing a deal that is being
        // removed.
        open(undefined)
        removeDeals([id])
      }}
      actions={
        <>
          {isOpen ? (
            <>
              <Button size="sm" onClick={() => ask({ kind: 'close', id, type: 'invested' })}>
                <PartyPopper aria-hidden /> Invest
              </Button>
              <Button
                size="sm"
                variant="outline"
                onClick={() => ask({ kind: 'close', id, type: 'passed' })}
              >
                <Ban aria-hidden /> Pass
              </Button>
            </>
          ) : (
            <Button size="sm" variant="outline" onClick={() => reopenDeal(id)}>
              <Undo2 aria-hidden /> Take up again
            </Button>
          )}
          <Button size="sm" variant="outline" onClick={() => ask({ kind: 'activity', dealId: id })}>
            <CalendarPlus aria-hidden /> Log
          </Button>
        </>
      }
    >
      <OutcomeNotice deal={deal} />
      <div className="grid grid-cols-2 gap-3">
        <Field label="Stage" disabled={!canEdit}>
          <Select
            value={deal.stageId}
            disabled={!canEdit}
            onValueChange={(stageId) => moveDeals([id], stageId)}
            options={stages.map(({ id: value, name }) => ({ value, label: name }))}
          />
        </Field>
        <CommitteeDecision deal={deal} />
      </div>
      <Tabs
        label="About the deal"
        tabs={[
          { value: 'facts', label: 'Facts' },
          { value: 'memo', label: 'Memo' },
          { value: 'activities', label: `Activities (${own.length})` },
        ]}
      >
        <TabPanel value="facts">
          <DealFacts deal={deal} />
        </TabPanel>
        <TabPanel value="memo">
          <DealMemo deal={deal} draft={draft} />
        </TabPanel>
        <TabPanel value="activities">
          <ActivityTimeline activities={own} />
        </TabPanel>
      </Tabs>
    </RecordPane>
  )
}

/**
 * Tells how a deal ended, and warns when a holding is left over from an investment that no longer
 * stands.
 */
function OutcomeNotice({ deal }: { deal: FundDeal }) {
  const { holdings, holdingRowOf, open } = useDealFlowState()
  const { date } = useNotation()
  // A holding does not name its deal itself; the link is the `deal_id` of its database row. The
  // first match is used.
  const holding = holdings.find((one) => holdingRowOf(one.id)?.deal_id === deal.id)
  const isInvested = deal.outcome === 'invested'
  // Somebody wrote in the holding before the investment was taken back.
  const isLeft = !isInvested && holding !== undefined
  // An open deal without a holding needs no notice. With a holding, an open or passed deal gets
  // the warning, while an invested one keeps the success tone.
  if (deal.outcome === 'active' && !isLeft) return null
  // For an open deal this would read "Passed", so the title has to check the outcome before using
  // it. The date is left out when `closedAt` is missing.
  const ended = `${isInvested ? 'Invested' : 'Passed'}${deal.closedAt ? ` on ${date(deal.closedAt)}` : ''}`
  return (
    <Notice
      tone={isInvested ? 'success' : isLeft ? 'warning' : undefined}
      title={deal.outcome === 'active' ? 'Its holding still counts' : ended}
    >
      {deal.outcomeReason}
      {isLeft && (
        <p>
          Somebody has written in the holding, so it stayed in the portfolio. Delete it there if
          nothing was invested.
        </p>
      )}
      {holding && (
        <Button
          size="sm"
          variant="outline"
          className="mt-2 flex"
          onClick={() => open({ kind: 'holding', id: holding.id })}
        >
          Open the holding
        </Button>
      )}
    </Notice>
  )
}

/** The database notes who took the decision, and when. */
function CommitteeDecision({ deal: { id, icStatus } }: { deal: FundDeal }) {
  const { canEdit, changeDeal, dealRowOf } = useDealFlowState()
  const { date } = useNotation()
  // A deal whose row is not found gives two undefined values instead of an error. The help text
  // depends on the time: without it nothing is shown, and without a name the date stands alone.
  const { ic_decided_by: by, ic_decided_at: at } = dealRowOf(id) ?? {}
  // Also of a partner who has left since.
  const { name } = usePeople([by])(by)
  return (
    <Field
      label="Committee"
      disabled={!canEdit}
      help={at ? [name, date(at)].filter(Boolean).join(', ') : undefined}
    >
      <Select
        value={icStatus}
        disabled={!canEdit}
        onValueChange={(ic_status) => changeDeal(id, { ic_status })}
        options={labelled(committeeStatuses).map(({ value, label }) => ({ value, label }))}
      />
    </Field>
  )
}

function DealFacts({ deal }: { deal: FundDeal }) {
  const { canEdit, dealRowOf } = useDealFlowState()
  const { day } = useNotation()
  // Held by this tab, unlike the draft, which the panel above holds. The answer is not read from
  // the call: it is written to the deal and comes back through `deal.aiScore` and the row.
  const score = useDealScore(deal)
  // This has the shape that `useDealScore` writes. The cast checks nothing at run time, so both
  // fields are optional, and a deal without details shows neither.
  const details = (dealRowOf(deal.id)?.ai_details ?? {}) as {
    breakdown?: ScoreBreakdown
    reasoning?: string
  }
  return (
    <div className="flex flex-col gap-4">
      <Facts
        facts={[
          ['Check size', <Millions key="check" amount={deal.checkSize} />],
          ['Valuation', <Millions key="valuation" amount={deal.valuation} places={0} />],
          ['Probability', `${deal.probability}%`],
          [
            'In this stage',
            deal.daysInStage > 0 ? counted(deal.daysInStage, 'day') : 'Since today',
          ],
          ['Lead investor', deal.leadInvestor ? 'Yes' : 'No'],
          ['Sector', deal.sector],
          ['Contact', deal.contactName],
          ['Expected to close', deal.expectedCloseDate && day(deal.expectedCloseDate)],
          ['Thesis', deal.thesisTags.join(', ')],
        ]}
      />
      <div className="flex flex-wrap items-center gap-2">
        <AiScoreBadge
          size="md"
          score={deal.aiScore}
          isLoading={score.isRunning}
          breakdown={details.breakdown}
          reasoning={details.reasoning}
        />
        {canEdit && (
          <AiButton size="sm" variant="outline" call={score} onClick={() => score.run(undefined)}>
            {deal.aiScore === undefined ? 'Score this deal' : 'Score again'}
          </AiButton>
        )}
      </div>
      {details.reasoning && <p className="text-muted-foreground">{details.reasoning}</p>}
      <AiNotice call={score} />
    </div>
  )
}

interface DealMemoProps {
  deal: FundDeal
  /**
   * Taken from the hook's return type, so the two cannot drift apart.
   */
  draft: ReturnType<typeof useDealMemo>
}

/**
 * Keeps two texts apart: the memo that people write, and the draft that a model made. A new draft
 * replaces only the earlier draft, never the memo.
 */
function DealMemo({ deal, draft }: DealMemoProps) {
  const { canEdit, changeDeal, dealRowOf } = useDealFlowState()
  // `closed` below remembers the text of the draft that was put away, and not just that one was.
  // If draft A is closed and draft B arrives, the two differ and B shows by itself; the button to
  // show a draft again appears only while they are equal.
  const drafted = dealRowOf(deal.id)?.drafted_memo
  // Closed, it is still there for colleagues and for later.
  const [closed, setClosed] = useState<string | null>()
  // An emptied memo is stored as null. When `useDraft` passes the text that was seen before, it
  // goes along as the third argument; the test is for undefined, so an empty earlier text is
  // passed on as well.
  const memo = useDraft(deal.memo ?? '', (text, seen) =>
    changeDeal(deal.id, { memo: text || null }, seen === undefined ? undefined : { memo: seen }),
  )
  return (
    <div className="flex flex-col items-start gap-4">
      <Field label="Our memo" className="w-full">
        <Textarea
          {...memo}
          readOnly={!canEdit}
          className="min-h-40"
          placeholder="Why, or why not?"
        />
      </Field>
      <div className="flex flex-wrap gap-2 empty:hidden">
        {canEdit && (
          <AiButton size="sm" variant="outline" call={draft} onClick={() => draft.run(undefined)}>
            {drafted ? 'Draft it anew' : 'Draft a memo'}
          </AiButton>
        )}
        {drafted && closed === drafted && (
          <Button size="sm" variant="outline" onClick={() => setClosed(undefined)}>
            Show the draft
          </Button>
        )}
      </div>
      {canEdit && <AiNotice />}
      <AiNotice call={draft} />
      <div className="w-full">
        <InvestmentMemoPanel
          memo={closed === drafted ? undefined : drafted}
          isLoading={draft.isRunning}
          companyName={deal.companyName}
          onClose={() => setClosed(drafted)}
        />
      </div>
    </div>
  )
}
