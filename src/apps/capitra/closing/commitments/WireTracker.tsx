/*
 * Lists the round's wires, each with its status, its days and a bar for how much has come. The
 * commitments come from `useCommitments`, and `wireStatusOf` judges each one against the day held
 * in the fundraise state. Whoever may edit can click a row, which puts its commitment into state
 * and opens the same dialog as in the ledger.
 */
import { Landmark } from 'lucide-react'
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { percentOfWhole } from '#lib/number.ts'
import { looksOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { useFirst } from '../../parts/useFirst.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { CommitmentDialog } from './CommitmentDialog.tsx'
import { type InvestorCommitment, type WireStatus, wireStatusOf } from './commitments.ts'
import { useCommitments } from './useCommitments.ts'

/**
 * Typed by `WireStatus`, unlike a table with plain string keys, so the lookup by status further
 * down needs no fallback.
 */
const statuses = looksOf<WireStatus>({
  received: { label: '✓ Received', hue: 'emerald' },
  partial: { label: 'Partly received', hue: 'teal' },
  initiated: { label: 'Initiated', hue: 'blue' },
  overdue: { label: 'Overdue', hue: 'red' },
  expected: { label: 'Expected', hue: 'muted' },
})

/**
 * Only the two final or alarming states have a colour; the others take the muted one where the bar
 * is drawn.
 */
const barColors: Partial<Record<WireStatus, string>> = {
  received: 'var(--success)',
  overdue: 'var(--destructive)',
}

/** Whose money is there, and whose isn't. */
export function WireTracker() {
  const { today, activeRound, canEdit } = useFundraiseState()
  const { money } = useMoney()
  const { day, figure } = useNotation()
  const commitments = useCommitments()
  // `first` is the part of the list that is shown, and `more` is rendered below it for the rest.
  const { first, more } = useFirst(commitments)
  // The commitment whose dialog is open, or undefined for none.
  const [edited, setEdited] = useState<InvestorCommitment>()
  return (
    <Section title="Wires">
      {commitments.length === 0 ? (
        <EmptyHint
          icon={Landmark}
          title="No wires to wait for"
          hint="Investors stand here once they have committed an amount."
        />
      ) : (
        <ul className="divide-y rounded-lg border bg-card">
          {first.map((commitment) => {
            const { id, investor, commitmentAmount, wiredAmount } = commitment
            const { expectedWireDate, wireDate, wireRef } = commitment
            // The status also takes the expected day into account, so it can't be read off the
            // amounts alone. With 1M of 2M there and the day gone by, the row is overdue and still
            // says how much came so far.
            const status = wireStatusOf(commitment, today)
            // With nothing committed but something wired the part counts as whole, which avoids a
            // division by zero and hides the 'so far' text.
            const part = commitmentAmount > 0 ? wiredAmount / commitmentAmount : 1
            // The button's `after` layer is stretched over the whole row, so a click anywhere in
            // it opens the dialog; `relative` on the row is what keeps that layer inside it. A
            // wire that is initiated has brought no money yet, so its bar is set to half by hand
            // instead of staying empty.
            return (
              <li key={id} className="relative flex flex-col gap-1.5 px-4 py-3 hover:bg-accent/40">
                <p className="flex items-center gap-3">
                  {canEdit ? (
                    <button
                      type="button"
                      className="min-w-0 flex-1 truncate text-left font-medium after:absolute after:inset-0"
                      onClick={() => setEdited(commitment)}
                    >
                      {investor.firm ?? investor.name}
                    </button>
                  ) : (
                    <span className="min-w-0 flex-1 truncate font-medium">
                      {investor.firm ?? investor.name}
                    </span>
                  )}
                  <span className="tabular-nums">{money(commitmentAmount)}</span>
                  <LookBadge look={statuses[status]} />
                </p>
                <p className="flex flex-wrap gap-x-4 text-muted-foreground text-xs">
                  <span>
                    Expected: {expectedWireDate ? day(expectedWireDate) : 'No day agreed'}
                  </span>
                  {wireDate && <span className="text-success">Received: {day(wireDate)}</span>}
                  {wiredAmount > 0 && part < 1 && <span>{money(wiredAmount)} so far</span>}
                  {wireRef && (
                    <span>
                      Ref: <code>{wireRef}</code>
                    </span>
                  )}
                  <span className="ml-auto tabular-nums">
                    {figure(percentOfWhole(commitmentAmount, activeRound.targetAmount), 1)}% of
                    round
                  </span>
                </p>
                <Bar
                  fraction={status === 'initiated' ? 0.5 : part}
                  color={barColors[status] ?? 'var(--muted-foreground)'}
                />
              </li>
            )
          })}
        </ul>
      )}
      {more}
      {edited && <CommitmentDialog commitment={edited} onClose={() => setEdited(undefined)} />}
    </Section>
  )
}
