/*
 * Shows where the money of the active round stands and lets an editor end or reopen that round.
 * The investors and totals come from the fundraise state; from them each render works out who has
 * promised or paid, who still owes, and which term sheets are open. Recording a wire and beginning
 * a round go out as requests through ask, while closing and reopening are written straight to the
 * round with updateRound. The round's status decides which of the two is offered: the closed
 * notice, or the panel that ends the round.
 */
import { Banknote, CircleCheck, Handshake, Rocket } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { useDesk } from '../frame/desk.ts'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { useMoney } from '../parts/money.ts'
import { useFirst } from '../parts/useFirst.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/** From promises to money: who has still to wire, and the end of the round. */
export default function ClosingOverview() {
  // The whole state is kept besides the fields taken from it below, because updateRound and today
  // are read from it later.
  const state = useFundraiseState()
  const { activeRound, investors, openInvestors, totalCommitted, totalWired, canEdit, isSample } =
    state
  const { ask } = useDesk()
  const { open } = useFrame()
  const { short, money } = useMoney()
  const { day } = useNotation()
  // Someone who wired without a recorded commitment is kept too, so that arrived money has a row.
  // The filter returns a new array, so the sort does not reorder the shared investors list. A
  // missing commitment sorts as 0, after the larger promises.
  const committed = investors
    .filter((one) => one.committedAmount || one.wiredAmount)
    .sort((a, b) => (b.committedAmount ?? 0) - (a.committedAmount ?? 0))
  // Compared investor by investor, so one who sent too much does not hide another who is short.
  // With 100 committed, 40 wired is waiting and 100 wired is not; a wire without a commitment
  // never waits, as nothing is below 0.
  const waiting = committed.filter((one) => (one.wiredAmount ?? 0) < (one.committedAmount ?? 0))
  // Taken from openInvestors rather than from all investors, so the stage alone is not enough to
  // stand in this list.
  const terms = openInvestors.filter(({ stage }) => stage === 'term_sheet')
  // Both lists go through useFirst up here, even when they are empty, because hooks have to run in
  // the same order on each render. The JSX draws the first rows and then more beneath them.
  const wires = useFirst(committed)
  const offers = useFirst(terms)
  const isClosed = activeRound.status === 'closed'
  // Nothing is written until the question is answered. Missing wires change the wording but do not
  // prevent closing: with two investors waiting the text names two, with none it says that
  // everything has arrived.
  const close = async () => {
    const agreed = await confirm({
      title: `Close “${activeRound.name}”?`,
      description:
        waiting.length > 0
          ? `${counted(waiting.length, 'investor')} ${waiting.length === 1 ? 'hasn’t' : 'haven’t'} wired everything. You can go on recording wires afterwards.`
          : 'Everything has arrived.',
      confirmLabel: 'Close the round',
    })
    if (agreed) {
      // Status and date are set together, since the notice prints the date behind the word Closed.
      // Reopening clears the date again, so an active round does not keep an old one.
      state.updateRound(activeRound.id, { status: 'closed', closedDate: state.today })
    }
  }
  // The amount to come stops at 0: with 500 committed and 600 wired it shows 0 rather than -100.
  // The notice offers its two buttons only to someone who can edit, and not on sample data.
  return (
    <>
      <FigureRow>
        <Figure label="Committed" value={short(totalCommitted)} exact={money(totalCommitted)} />
        <Figure label="Wired" value={short(totalWired)} exact={money(totalWired)} />
        <Figure
          label="To come"
          value={short(Math.max(0, totalCommitted - totalWired))}
          exact={money(Math.max(0, totalCommitted - totalWired))}
          detail={waiting.length > 0 ? `from ${counted(waiting.length, 'investor')}` : undefined}
        />
      </FigureRow>
      {isClosed && (
        <Notice
          tone="success"
          title={`Closed${activeRound.closedDate ? ` on ${day(activeRound.closedDate)}` : ''}`}
          actions={
            canEdit &&
            !isSample && (
              <>
                <Button size="sm" onClick={() => ask({ kind: 'round' })}>
                  <Rocket aria-hidden /> Begin the next round
                </Button>
                <Button
                  size="sm"
                  variant="outline"
                  onClick={() =>
                    state.updateRound(activeRound.id, { status: 'active', closedDate: undefined })
                  }
                >
                  Reopen
                </Button>
              </>
            )
          }
        >
          {money(totalWired)} arrived. The next round begins at nothing, and can take investors
          along.
        </Notice>
      )}
      <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-[3fr_2fr]">
        <Panel title="Wire Tracker">
          {committed.length === 0 ? (
            <EmptyHint
              icon={Banknote}
              title="Nobody has committed yet"
              hint="Commitments stand here, each with what has arrived."
            />
          ) : (
            <ul className="flex flex-col">
              {wires.first.map((investor) => {
                // Missing amounts count as 0 here, as they do in the waiting filter, so a row and
                // the number of waiting investors agree.
                const { id, committedAmount = 0, wiredAmount = 0 } = investor
                // With 50 of 200 wired the bar stands at 0.25 and the button is offered; at 200
                // the check mark replaces it. An investor with no commitment counts as done, and
                // the bar is set to 1 to avoid dividing by zero. The button does not look at the
                // round's status, which is why wires can still be recorded after the close.
                const isDone = wiredAmount >= committedAmount
                return (
                  <InvestorRow
                    key={id}
                    investor={investor}
                    detail={
                      <span className="flex items-center gap-2">
                        <Bar
                          className="max-w-24"
                          fraction={committedAmount ? wiredAmount / committedAmount : 1}
                          color="var(--success)"
                        />
                        {money(wiredAmount)} of {money(committedAmount)}
                      </span>
                    }
                  >
                    {isDone ? (
                      <CircleCheck
                        aria-label="Everything arrived"
                        className="size-4 text-success"
                      />
                    ) : (
                      canEdit && (
                        <Button
                          size="sm"
                          variant="outline"
                          className="relative"
                          onClick={() =>
                            ask({ kind: 'activity', investorId: id, type: 'wire_received' })
                          }
                        >
                          Record a wire
                        </Button>
                      )
                    )}
                  </InvestorRow>
                )
              })}
            </ul>
          )}
          {wires.more}
        </Panel>
        <div className="flex flex-col gap-4">
          <Panel title="Term Sheets" action="Compare terms" onAction={() => open('termsheet')}>
            {terms.length === 0 ? (
              <EmptyHint
                icon={Handshake}
                title="None open"
                hint="Investors in the stage “Term Sheet” stand here."
              />
            ) : (
              <ul className="flex flex-col">
                {offers.first.map((investor) => (
                  <InvestorRow key={investor.id} investor={investor} />
                ))}
              </ul>
            )}
            {offers.more}
          </Panel>
          {canEdit && !isClosed && (
            <Panel title="The end of the round">
              <p className="text-muted-foreground">
                Closing dates the round and leaves everything readable. Wires can still be recorded.
              </p>
              <Button variant="outline" className="w-fit" onClick={close}>
                Close the round
              </Button>
            </Panel>
          )}
        </div>
      </div>
    </>
  )
}
