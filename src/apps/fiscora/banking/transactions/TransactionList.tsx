import { keepPreviousData, useQueries, useQuery } from '@tanstack/react-query'
import { useVirtualizer } from '@tanstack/react-virtual'
import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { useTextScale } from '#core/ui/useTextScale.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { type BankLine, bankLinePage, type LineFilter, linesPerPage } from './bankLines.ts'
import {
  PendingRow,
  roomyClass,
  rowClass,
  TransactionRow,
  rowHeight as usualHeight,
} from './TransactionRow.tsx'

/** Rows that are drawn beyond either end of the view. */
const overscan = 8

interface TransactionListProps {
  companyId: string | null
  filter: LineFilter
  accounts: ReadonlyMap<string, { account_name: string; currency: string }>
  selected: ReadonlyMap<string, BankLine>
  onSelect: (selected: ReadonlyMap<string, BankLine>) => void
  onSelectAll: () => void
  onOpen: (line: BankLine) => void
  empty: ReactNode
}

/** Any number of lines, of which those in view are read and drawn. */
export function TransactionList({
  companyId,
  filter,
  accounts,
  selected,
  onSelect,
  onSelectAll,
  onOpen,
  empty,
}: TransactionListProps) {
  const formats = useFinanceFormats()
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const scale = useTextScale()
  const width = useWidth(scroller) / scale
  const rowHeight = usualHeight * scale
  const first = useQuery({
    ...bankLinePage(companyId, filter, 0),
    placeholderData: keepPreviousData,
  })
  const count = first.data?.count ?? 0
  const virtualizer = useVirtualizer({
    count,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    overscan,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it asks for the height of a row only then.
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, rowHeight])
  const items = virtualizer.getVirtualItems()
  // A row that leaves at one end comes back at the other with another line: new ones cost a frame each.
  const height = virtualizer.scrollRect?.height ?? 0
  const slots = Math.ceil(height / rowHeight) + 2 * overscan + 2
  // Those in view and just beyond. Who races past thousands of lines asks for none of them.
  const pageOf = (index: number) =>
    Math.floor(Math.min(Math.max(index, 0), Math.max(count - 1, 0)) / linesPerPage)
  const [top, end] = [pageOf((items[0]?.index ?? 0) - 20), pageOf((items.at(-1)?.index ?? 0) + 20)]
  const pages = Array.from({ length: end - top + 1 }, (_, i) => top + i)
  const [settled, setSettled] = useState([0, 0])
  useEffect(() => {
    const timer = setTimeout(() => setSettled([top, end]), 80)
    return () => clearTimeout(timer)
  }, [top, end])
  const read = useQueries({
    queries: pages.map((page) => ({
      ...bankLinePage(companyId, filter, page),
      enabled: companyId !== null && page >= settled[0]! && page <= settled[1]!,
    })),
  })
  const lineAt = (index: number): BankLine | undefined => {
    const page = Math.floor(index / linesPerPage)
    const rows = page === 0 ? first.data?.rows : read[pages.indexOf(page)]?.data?.rows
    return rows?.[index % linesPerPage]
  }

  // A new question begins at its first answer.
  const question = JSON.stringify(filter)
  const [current, setCurrent] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another filter scrolls back.
  useEffect(() => {
    scroller?.scrollTo({ top: 0 })
    setCurrent(0)
  }, [question])

  const anchor = useRef(0)
  const toggle = (index: number, range: boolean) => {
    const line = lineAt(index)
    if (!line) return
    const next = new Map(selected)
    const isChosen = !selected.has(line.id)
    const [from, to] = range ? [anchor.current, index].toSorted((a, b) => a - b) : [index, index]
    for (let i = from!; i <= to!; i += 1) {
      const each = lineAt(i)
      if (each && isChosen) next.set(each.id, each)
      else if (each) next.delete(each.id)
    }
    anchor.current = index
    setCurrent(index)
    onSelect(next)
  }

  const openAt = (index: number) => {
    const line = lineAt(index)
    setCurrent(index)
    if (line) onOpen(line)
  }
  // The same functions for as long as the list stands, or every row would be drawn anew.
  const latest = useRef({ toggle, openAt })
  useLayoutEffect(() => {
    latest.current = { toggle, openAt }
  })
  const byRow = useMemo(
    () => ({
      toggle: (index: number, range: boolean) => latest.current.toggle(index, range),
      open: (index: number) => latest.current.openAt(index),
    }),
    [],
  )

  const moveByKey = (event: KeyboardEvent) => {
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: 10,
      PageUp: -10,
      Home: -count,
      End: count,
    }
    const step = steps[event.key]
    if (step === undefined || count === 0) return
    event.preventDefault()
    const next = Math.min(Math.max(current + step, 0), count - 1)
    setCurrent(next)
    virtualizer.scrollToIndex(next)
    requestAnimationFrame(() =>
      scroller?.querySelector<HTMLElement>(`[data-index="${next}"]`)?.focus(),
    )
  }

  const moneyOf = useMemo(() => {
    const known = new Map<string, (amount: number) => string>()
    return (accountId: string) => {
      const currency = accounts.get(accountId)?.currency
      const key = currency ?? ''
      if (!known.has(key)) known.set(key, (amount) => formats.money(amount, currency))
      return known.get(key)!
    }
  }, [accounts, formats])

  return (
    <div
      data-wide={width >= 768 ? '' : undefined}
      data-slim={width > 0 && width < 480 ? '' : undefined}
      className="group/lines flex min-h-0 flex-1 flex-col overflow-hidden rounded-lg border bg-card"
    >
      <div
        className={cn(
          rowClass,
          'h-9 shrink-0 overflow-y-scroll border-b font-medium text-muted-foreground text-xs [scrollbar-color:transparent_transparent]',
        )}
      >
        <span className="grid place-items-center">
          <Checkbox
            aria-label="Select all"
            disabled={count === 0}
            checked={selected.size > 0 && selected.size >= count}
            indeterminate={selected.size > 0 && selected.size < count}
            onCheckedChange={() => (selected.size > 0 ? onSelect(new Map()) : onSelectAll())}
          />
        </span>
        <span className={roomyClass} />
        <span className={roomyClass}>Date</span>
        <span>Description</span>
        <span className="group-data-wide/lines:block hidden">Type</span>
        <span className="text-right">Amount</span>
        <span className="group-data-wide/lines:block hidden text-right">Balance</span>
        <span className={roomyClass} />
      </div>
      <div ref={setScroller} className="min-h-0 flex-1 overflow-y-scroll">
        {first.error && !first.data ? (
          <LoadFailure
            title="The lines could not be loaded."
            error={first.error}
            onRetry={first.refetch}
          />
        ) : first.data && count === 0 ? (
          empty
        ) : (
          <table
            // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: rows are chosen and opened by keyboard, which makes the table a grid.
            role="grid"
            aria-label="Bank transactions"
            aria-rowcount={first.data ? count : -1}
            aria-multiselectable
            aria-busy={!first.data}
            onKeyDown={moveByKey}
            className="block"
          >
            <tbody
              className="relative block"
              style={{ height: first.data ? virtualizer.getTotalSize() : 8 * rowHeight }}
            >
              {!first.data &&
                // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike.
                Array.from({ length: 8 }, (_, i) => <PendingRow key={i} index={i} />)}
              {items.map(({ index }) => {
                const line = lineAt(index)
                if (!line) return <PendingRow key={index % slots} index={index} />
                return (
                  <TransactionRow
                    key={index % slots}
                    index={index}
                    line={line}
                    accountName={
                      filter.bank_account_id || accounts.size < 2
                        ? undefined
                        : accounts.get(line.bank_account_id)?.account_name
                    }
                    money={moneyOf(line.bank_account_id)}
                    selected={selected.has(line.id)}
                    isCurrent={index === current}
                    onToggle={byRow.toggle}
                    onOpen={byRow.open}
                  />
                )
              })}
            </tbody>
          </table>
        )}
      </div>
    </div>
  )
}
