/*
 * Shows the round's commitments as a row of sums above a list of rows that open. The rows come
 * from `useCommitments`, which derives them from the investors, while the sums come straight from
 * the round's state. Each row has a head with the progress of its wire, a body with the terms and
 * a menu that opens the dialog or the investor. The row being edited is the only state kept here.
 */
import { HandCoins, Pencil, UserRound } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { useDesk } from '../../frame/desk.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenRows } from '../../parts/OpenRows.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { CommitmentDialog } from './CommitmentDialog.tsx'
import { COMMITMENT_STATUSES, CONDITION_STATUSES, type InvestorCommitment } from './commitments.ts'
import { useCommitments } from './useCommitments.ts'

/** What each investor has promised and sent, with everything that was agreed. The sums are the round's own. */
export default function CommitmentLedger() {
  const { totalCommitted, totalWired, activeRound, canEdit, setSelectedInvestorId } =
    useFundraiseState()
  const { ask } = useDesk()
  const { money, short } = useMoney()
  // Has to run before the early return below, like the `useState` after it, because hooks must be
  // called in the same order on every render.
  const commitments = useCommitments()
  // Holds the commitment as it was when Edit was chosen; undefined means that the dialog is
  // closed.
  const [edited, setEdited] = useState<InvestorCommitment>()
  // Without the right to edit there is no label for the action, only the explanation.
  if (commitments.length === 0) {
    return (
      <EmptyState
        icon={HandCoins}
        title="Nothing committed yet"
        description="An investor appears here once an amount is committed."
        actionLabel={canEdit ? 'Log a commitment' : undefined}
        onAction={() => ask({ kind: 'activity', type: 'commitment' })}
        className="m-auto"
      />
    )
  }
  // Only pending and blocked conditions still stand in the way; met and waived ones are settled.
  // An investor with one met, one pending and one blocked condition adds 2 to the figure.
  const open = commitments.flatMap(({ conditions = [] }) =>
    conditions.filter(({ status }) => status === 'pending' || status === 'blocked'),
  )
  // What is to come stops at 0: with 3M committed and 3.2M wired it shows 0, not a negative sum.
  // The rows form one single group, hence the empty key.
  return (
    <>
      <FigureRow>
        <Figure
          label="Committed"
          value={short(totalCommitted)}
          exact={money(totalCommitted)}
          detail={`of ${short(activeRound.targetAmount)}`}
        />
        <Figure label="Wired" value={short(totalWired)} exact={money(totalWired)} />
        <Figure
          label="To come"
          value={short(Math.max(0, totalCommitted - totalWired))}
          exact={money(Math.max(0, totalCommitted - totalWired))}
        />
        <Figure label="Open conditions" value={open.length} />
      </FigureRow>
      <OpenRows
        groups={[{ key: '', rows: commitments }]}
        menu={(commitment) => (
          <CommandMenu
            label={`Actions for ${commitment.investor.name}`}
            commands={[
              {
                id: `commitment.edit.${commitment.id}`,
                label: 'Edit',
                icon: Pencil,
                available: canEdit,
                // Only sets the state; the dialog at the end of the view appears because of it and
                // clears it again on closing.
                run: () => setEdited(commitment),
              },
              {
                id: `commitment.open.${commitment.id}`,
                label: 'Open investor',
                icon: UserRound,
                // Works because a commitment carries the id of its investor.
                run: () => setSelectedInvestorId(commitment.id),
              },
            ]}
          />
        )}
        head={(commitment) => <CommitmentHead {...commitment} />}
        body={(commitment) => <CommitmentBody {...commitment} />}
      />
      {edited && <CommitmentDialog commitment={edited} onClose={() => setEdited(undefined)} />}
    </>
  )
}

/**
 * The closed row. The firm is the title if there is one, with the person as the detail; without a
 * firm the name is the title and isn't repeated. The bar shows wired over committed, so 500,000 of
 * 2,000,000 fill a quarter. With nothing committed the row exists only because of a wire, so the
 * bar is full rather than dividing by zero.
 */
function CommitmentHead({ investor, status, commitmentAmount, wiredAmount }: InvestorCommitment) {
  const { money } = useMoney()
  return (
    <RowHead title={investor.firm ?? investor.name} detail={investor.firm && investor.name}>
      <Bar
        fraction={commitmentAmount > 0 ? wiredAmount / commitmentAmount : 1}
        color="var(--success)"
        className="@max-2xl/view:hidden w-24"
      />
      <span className="@2xl/view:w-28">
        <LookBadge look={lookOf(COMMITMENT_STATUSES, status)} />
      </span>
      <span className="@2xl/view:w-32 text-right tabular-nums">{money(commitmentAmount)}</span>
    </RowHead>
  )
}

/**
 * The opened row. The grid always shows its eight figures, with a dash for what is unknown, while
 * rights, conditions, side letter and notes appear only if there is something to show.
 */
function CommitmentBody(commitment: InvestorCommitment) {
  const { money } = useMoney()
  const { day, figure } = useNotation()
  // Days are optional, and `day` is called only with one that is there.
  const dayText = (text: string | undefined) => (text ? day(text) : '—')
  // The lists may be missing from an investor's details, so they default to empty and their
  // lengths can be read below.
  const { conditions = [], sideLetterTerms = [], commitmentNotes } = commitment
  // Shares and ownership are computed only if a price or a valuation is known; otherwise `&&`
  // passes the undefined on and the dash takes its place. The labels double as React keys, so no
  // two may be the same.
  const figures = [
    ['Legal entity', commitment.legalEntity],
    ['Wired', money(commitment.wiredAmount)],
    ['Committed on', dayText(commitment.commitDate)],
    ['Wire expected', dayText(commitment.expectedWireDate)],
    ['Reference', commitment.wireRef],
    ['Share class', commitment.shareClass],
    ['Shares', commitment.shares && figure(commitment.shares)],
    ['Ownership', commitment.ownershipPct && `${figure(commitment.ownershipPct, 2)}%`],
  ]
  // A right that isn't granted leaves false or undefined in the list, which the filter removes, so
  // the paragraph vanishes when none is left.
  const rights = [
    commitment.boardSeat && 'Board seat',
    commitment.proRataRight && 'Pro-rata right',
    commitment.informationRights && 'Information rights',
  ].filter(Boolean)
  return (
    <div className="flex flex-col gap-3">
      <dl className="grid grid-cols-2 gap-3 @2xl/view:grid-cols-4">
        {figures.map(([label, value]) => (
          <div key={label} className="min-w-0">
            <dt className="text-muted-foreground text-xs">{label}</dt>
            <dd className="wrap-anywhere tabular-nums">{value || '—'}</dd>
          </div>
        ))}
      </dl>
      {rights.length > 0 && (
        <p className="flex flex-wrap gap-1.5">
          {rights.map((right) => (
            <Badge key={String(right)}>{right}</Badge>
          ))}
        </p>
      )}
      {conditions.length > 0 && (
        <ul className="flex flex-col gap-1">
          {conditions.map(({ id, name, status }) => (
            <li key={id} className="flex items-center gap-2">
              <LookBadge look={lookOf(CONDITION_STATUSES, status)} />
              {name}
            </li>
          ))}
        </ul>
      )}
      {sideLetterTerms.length > 0 && (
        <NoteBox title="Side letter" hue="violet">
          <Points items={sideLetterTerms} />
        </NoteBox>
      )}
      {commitmentNotes && <p className="whitespace-pre-line">{commitmentNotes}</p>}
    </div>
  )
}
