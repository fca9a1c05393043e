import { memo, type ReactNode } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeShortDay } from '#core/ui/notation.ts'
import { rem } from '#core/ui/useTextScale.ts'
import type { MatchKind, MatchSuggestion } from '#lib/banking/reconcile/scoreBankMatch.ts'
import type { Posting } from './reconciliationDesk.ts'
import { TxnStatusChip } from './TxnStatusChip.tsx'

/** At the usual size of text. */
export const rowHeight = 52

const Detail = ({ children }: { children: ReactNode }) => (
  <span className="min-w-0 truncate before:mr-1.5 before:content-['·']">{children}</span>
)

/** A line with its day, reference and signed amount, as both sides of the panel show it. */
export function LineFacts({
  line,
  money,
  mark,
}: {
  line: Posting
  money: (amount: number) => string
  /** Below the amount. */
  mark?: ReactNode
}) {
  const isIn = line.txn_type === 'credit'
  return (
    <>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium" title={line.description}>
          {line.description || '—'}
        </span>
        <span className="flex min-w-0 items-center gap-1.5 overflow-clip text-muted-foreground text-xs">
          <span className="shrink-0 tabular-nums">{writeShortDay(line.date)}</span>
          {line.reference && <Detail>#{line.reference}</Detail>}
          {line.category && <Detail>{line.category}</Detail>}
          <TxnStatusChip status={line.status} journalEntryId={line.journal_entry_id} />
        </span>
      </span>
      <span className="flex shrink-0 flex-col items-end gap-0.5">
        <span className={cn('font-medium tabular-nums', isIn && 'text-success')}>
          {isIn ? '+' : '−'}
          {money(line.amount)}
        </span>
        {mark}
      </span>
    </>
  )
}

const kinds: Record<MatchKind, { label: string; tone: Tone }> = {
  exact: { label: 'exact', tone: 'success' },
  strong: { label: 'strong', tone: 'success' },
  possible: { label: 'possible', tone: 'primary' },
  weak: { label: 'weak', tone: 'neutral' },
  none: { label: 'no match', tone: 'outline' },
}

function MatchBadge({ match }: { match: MatchSuggestion | null }) {
  const { label, tone } = kinds[match?.kind ?? 'none']
  return (
    <span title={match?.reasons.join(' · ')}>
      <Badge tone={tone} className="h-4.5 px-1 font-normal">
        {label}
      </Badge>
    </span>
  )
}

interface MatchLineRowProps {
  index: number
  line: Posting
  money: (amount: number) => string
  isSelected: boolean
  /** The one row that Tab reaches. */
  isCurrent: boolean
  /** How well the books know it; null where they don't. */
  match?: MatchSuggestion | null
  /** With a box to tick, whether it is. */
  isTicked?: boolean
}

/** While the list scrolls, the rows that stay are left as they are. */
export const MatchLineRow = memo(function MatchLineRow({
  index,
  line,
  money,
  isSelected,
  isCurrent,
  match,
  isTicked,
}: MatchLineRowProps) {
  return (
    <div
      role="option"
      aria-selected={isTicked ?? isSelected}
      data-index={index}
      tabIndex={isCurrent ? 0 : -1}
      className={cn(
        'absolute inset-x-0 top-0 flex cursor-default items-center gap-3 border-b px-3 outline-none hover:bg-muted focus-visible:shadow-[inset_2px_0_0_var(--color-ring)]',
        isSelected && 'bg-primary-tint hover:bg-primary-tint',
      )}
      style={{ height: rem(rowHeight), transform: `translateY(${rem(index * rowHeight)})` }}
    >
      {isTicked !== undefined && (
        <input
          type="checkbox"
          tabIndex={-1}
          aria-hidden
          checked={isTicked}
          readOnly
          className="tick-box pointer-events-none"
        />
      )}
      <LineFacts
        line={line}
        money={money}
        mark={match !== undefined && <MatchBadge match={match} />}
      />
    </div>
  )
})
