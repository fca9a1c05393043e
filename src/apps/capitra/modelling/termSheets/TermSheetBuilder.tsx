/*
 * Sets up the shared OpenEntries view for the terms under negotiation, with counts per status, and
 * offers to fill the round with a set of usual terms. TermHead draws the line that sums up a term
 * and TermBody its details, both from the fields of the same row. Writing goes through
 * terms.records, with the active round's id on every term added.
 */
import { NotebookPen, ThumbsUp } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { NoteBox } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { type TermSheetTerm, termStatuses, terms, usualTerms } from './negotiation.ts'

/** The round's term sheet as the negotiation stands. */
export default function TermSheetBuilder() {
  const { activeRound } = useFundraiseState()
  return (
    <OpenEntries
      register={terms}
      keepsOpen
      offer={{
        label: 'Begin with the usual terms',
        // Starts all the adds at once and returns one promise for them. It rejects as soon as one
        // add fails, but the others aren't cancelled, so part of the terms may still be stored.
        // The spread comes last: the values above it are defaults that a usual term can replace,
        // such as an open status or a blank position.
        onClick: () =>
          Promise.all(
            usualTerms.map((term) =>
              terms.records.add({
                round_id: activeRound.id,
                status: 'open',
                currentPosition: '',
                investorPosition: '',
                founderFriendly: false,
                ...term,
              } as never),
            ),
          ),
      }}
      summary={(rows) => (
        <FigureRow>
          {Object.entries(termStatuses).map(([status, { label }]) => (
            <Figure
              key={status}
              label={label}
              value={rows.filter((row) => row.status === status).length}
            />
          ))}
        </FigureRow>
      )}
      head={(row) => <TermHead {...row} />}
      body={(row) => <TermBody {...row} />}
    />
  )
}

/**
 * Takes the row's fields as props. The current position is the detail beside the title, so it can
 * be read without the body. The thumb icon and the critical badge appear independently of each
 * other, and a priority other than critical gets no badge.
 */
function TermHead({ term, founderFriendly, priority, currentPosition, status }: TermSheetTerm) {
  return (
    <RowHead
      title={
        <span className="flex items-center gap-2">
          <span className="truncate">{term}</span>
          {founderFriendly && (
            <Tooltip content="Founder-friendly position" delay={100}>
              <ThumbsUp aria-label="Founder-friendly position" className="size-3.5 text-success" />
            </Tooltip>
          )}
          {priority === 'critical' && <Badge tone="destructive">CRITICAL</Badge>}
        </span>
      }
      detail={currentPosition}
    >
      <LookBadge look={lookOf(termStatuses, status)} />
    </RowHead>
  )
}

/**
 * The three positions keep their boxes even when blank, with a dash inside, so that they stay
 * comparable side by side. Notes and the market standard are left out when empty. Line breaks
 * typed into the notes are kept by whitespace-pre-line.
 */
const TermBody = (term: TermSheetTerm) => (
  <div className="flex flex-col gap-3">
    <div className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-3">
      <NoteBox title="Founder position" hue="emerald">
        {term.founderPosition || '—'}
      </NoteBox>
      <NoteBox title="Investor position" hue="blue">
        {term.investorPosition || '—'}
      </NoteBox>
      <NoteBox title="Current position" hue="violet">
        <strong className="font-semibold">{term.currentPosition || '—'}</strong>
      </NoteBox>
    </div>
    {term.notes && (
      <p className="flex gap-2 whitespace-pre-line">
        <NotebookPen aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
        {term.notes}
      </p>
    )}
    {term.marketStandard && (
      <p className="text-muted-foreground">Market Standard: {term.marketStandard}</p>
    )}
  </div>
)
