import { ArrowDownLeft, ArrowUpRight, CheckCircle2, Circle, Link2, ListTree } from 'lucide-react'
import { type KeyboardEvent, memo, type ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { writeDay } from '#core/ui/notation.ts'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { rem } from '#core/ui/useTextScale.ts'
import type { BankLine } from './bankLines.ts'
import { LineStatus } from './lineStatus.tsx'

/** At the usual size of text. */
export const rowHeight = 52

/**
 * The columns of the list's head and rows. In a narrow list the balance stands below the amount, and in the
 * narrowest the day below the description.
 */
export const rowClass =
  'grid grid-cols-[2.25rem_1.25rem_6.25rem_minmax(0,1fr)_7.5rem_1.75rem] items-center gap-x-2 px-2 group-data-slim/lines:grid-cols-[2.25rem_minmax(0,1fr)_8.5rem] group-data-wide/lines:grid-cols-[2.25rem_1.25rem_6.5rem_minmax(0,1fr)_4rem_8.5rem_8.5rem_1.75rem]'
/** Of a cell that the narrowest list has no room for. */
export const roomyClass = 'group-data-slim/lines:hidden'

/** Rows stand where they belong, whichever of the others are drawn. */
const rowPlace = 'absolute inset-x-0 top-0 contain-strict'
const placeOf = (index: number) => ({
  height: rem(rowHeight),
  transform: `translateY(${rem(index * rowHeight)})`,
})

const Detail = ({ children }: { children: ReactNode }) => (
  <span className="min-w-0 truncate before:mr-1.5 before:content-['·']">{children}</span>
)

/** Which rule decided about a line, and why. */
export function RuleMark({ rule }: { rule: NonNullable<BankLine['rule']> }) {
  const name = rule.name ?? '(deleted rule)'
  return (
    <span
      className="inline-flex min-w-0 items-center gap-1"
      title={`By the rule “${name}”${rule.reason ? `, since ${rule.reason}` : ''}`}
    >
      <ListTree aria-hidden className="size-3.5 shrink-0" />
      <span className="truncate">{name}</span>
    </span>
  )
}

interface TransactionRowProps {
  index: number
  line: BankLine
  accountName?: string
  money: (amount: number) => string
  selected: boolean
  /** The one row that Tab reaches. */
  isCurrent: boolean
  onToggle: (index: number, range: boolean) => void
  onOpen: (index: number) => void
}

/** While the list scrolls, the rows that stay are left as they are. */
export const TransactionRow = memo(function TransactionRow({
  index,
  line,
  accountName,
  money,
  selected,
  isCurrent,
  onToggle,
  onOpen,
}: TransactionRowProps) {
  const isIn = line.txn_type === 'credit'
  const held = line.held === undefined ? '—' : money(line.held)
  const day = writeDay(line.date)
  const Direction = isIn ? ArrowDownLeft : ArrowUpRight
  const openByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    onOpen(index)
  }
  return (
    <tr
      data-index={index}
      aria-selected={selected}
      tabIndex={isCurrent ? 0 : -1}
      onClick={() => onOpen(index)}
      onKeyDown={openByKey}
      className={cn(
        rowClass,
        rowPlace,
        'cursor-default border-b outline-none hover:bg-muted focus-visible:bg-muted focus-visible:shadow-[inset_2px_0_0_var(--color-ring)]',
        selected && 'bg-primary-tint hover:bg-primary-tint',
        line.status === 'excluded' && 'text-muted-foreground',
      )}
      style={placeOf(index)}
    >
      <td
        className="grid h-full place-items-center"
        onClick={(event) => {
          event.stopPropagation()
          onToggle(index, event.shiftKey)
        }}
        onKeyDown={(event) => event.stopPropagation()}
      >
        <input
          type="checkbox"
          aria-label={`Select transaction ${line.description || line.id}`}
          checked={selected}
          readOnly
          tabIndex={isCurrent ? 0 : -1}
          className="tick-box"
        />
      </td>
      <td className={roomyClass}>
        <Direction
          aria-hidden
          className={cn('size-4', isIn ? 'text-success' : 'text-muted-foreground')}
        />
      </td>
      <td className={cn('tabular-nums', roomyClass)}>{day}</td>
      <td className="min-w-0">
        <p className="truncate font-medium" title={line.description}>
          {line.description || '—'}
        </p>
        <p className="flex min-w-0 items-center gap-1.5 overflow-clip text-muted-foreground text-xs">
          <span className="hidden shrink-0 tabular-nums group-data-slim/lines:inline">{day}</span>
          <LineStatus status={line.status} />
          {line.is_matched && (
            <span title="Matched: the books had this movement already, and it counts once.">
              <Link2 aria-label="Matched" className="size-3.5 shrink-0 text-success" />
            </span>
          )}
          {line.rule && <RuleMark rule={line.rule} />}
          {accountName && <Detail>{accountName}</Detail>}
          {line.category && <Detail>{line.category}</Detail>}
          {line.reference && <Detail>#{line.reference}</Detail>}
        </p>
      </td>
      <td className="group-data-wide/lines:block hidden text-muted-foreground capitalize">
        {line.txn_type}
      </td>
      <td className="min-w-0 text-right tabular-nums">
        <span
          className={cn('block truncate font-medium', isIn && 'text-success')}
          title={money(line.amount)}
        >
          {isIn ? '+' : '-'}
          {money(line.amount)}
        </span>
        <span className="block truncate text-muted-foreground text-xs group-data-wide/lines:hidden">
          {held}
        </span>
      </td>
      <td className="hidden truncate text-right text-muted-foreground tabular-nums group-data-wide/lines:block">
        {held}
      </td>
      <td className={cn('grid place-items-center', roomyClass)}>
        {line.is_reconciled ? (
          <CheckCircle2 aria-label="Reconciled" className="size-4 text-success" />
        ) : (
          <Circle aria-label="Not reconciled" className="size-4 text-muted-foreground/40" />
        )}
      </td>
    </tr>
  )
})

/** A row that is still being read. */
export const PendingRow = ({ index }: { index: number }) => (
  <tr aria-hidden className={cn(rowClass, rowPlace, 'border-b')} style={placeOf(index)}>
    <td />
    <td className={roomyClass} />
    <td className={roomyClass}>
      <Skeleton className="w-20" />
    </td>
    <td className="flex flex-col gap-1.5">
      <Skeleton className="w-2/3" />
      <Skeleton className="w-1/3" />
    </td>
  </tr>
)
