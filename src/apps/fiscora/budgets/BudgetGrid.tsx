import {
  type ClipboardEvent,
  type KeyboardEvent,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { cn } from '#core/ui/cn.ts'
import { bookedDigits } from '#lib/currency.ts'
import { monthNames } from '#lib/day.ts'
import { clamp } from '#lib/number.ts'
import { writeNumber } from '#lib/numericText.ts'
import { total } from '#lib/reports/balances.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { financeToast } from '../kit/financeToast.ts'
import {
  type Amounts,
  amountAt,
  type CellRange,
  type Changes,
  placeBlock,
  readAmount,
  readBlock,
  yearColumn,
} from './budgetCells.ts'

interface Section {
  key: 'revenue' | 'expense'
  label: string
  accounts: { id: string; code: string | null; name: string }[]
}

interface BudgetGridProps {
  sections: readonly Section[]
  amounts: Amounts
  canEdit: boolean
  onChange: (changes: Changes) => void
}

interface Place {
  /** In the list of all accounts. */
  row: number
  /** A month, or the year's sum. */
  column: number
}

const columns = Array.from({ length: yearColumn }, (_, i) => i + 1)
const headers = [...monthNames.map((name) => name.slice(0, 3)), 'Year']
const moves: Record<string, [rows: number, columns: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}
const nameClass = 'sticky left-0 z-10 border-r px-3 text-left'
/** The year stays in view: it is what people know first. */
const yearClass = 'sticky right-0 z-10 border-l'
const cellClass = 'h-8 border-b'

/** Months across, accounts down: type, copy and paste as in a spreadsheet. */
export function BudgetGrid({ sections, amounts, canEdit, onChange }: BudgetGridProps) {
  const { currency, locale } = useFinanceFormats()
  const digits = bookedDigits(currency)
  const accountIds = sections.flatMap(({ accounts }) => accounts.map(({ id }) => id))
  const [active, setActive] = useState<Place>({ row: 0, column: 1 })
  const [anchor, setAnchor] = useState<Place>(active)
  const [typed, setTyped] = useState<string>()
  const [isWrong, setWrong] = useState(false)
  const table = useRef<HTMLTableElement>(null)
  /** Whether the focus follows to the active cell: not before someone has come into the table. */
  const isInside = useRef(false)
  const range: CellRange = {
    rows: [Math.min(active.row, anchor.row), Math.max(active.row, anchor.row)],
    columns: [Math.min(active.column, anchor.column), Math.max(active.column, anchor.column)],
  }
  const hasRange = active.row !== anchor.row || active.column !== anchor.column

  // biome-ignore lint/correctness/useExhaustiveDependencies: the focus follows the active cell.
  useLayoutEffect(() => {
    if (isInside.current && typed === undefined) {
      const cell = table.current?.querySelector<HTMLElement>('td[tabindex="0"]')
      cell?.focus({ preventScroll: true })
      cell?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    }
  }, [active, typed])

  const go = (place: Place, extend = false) => {
    const next = {
      row: clamp(place.row, 0, accountIds.length - 1),
      column: clamp(place.column, 1, yearColumn),
    }
    isInside.current = true
    setActive(next)
    if (!extend) setAnchor(next)
  }
  const put = (block: ReturnType<typeof readBlock>, into = range) => {
    const { changes, skipped } = placeBlock(amounts, accountIds, into, block, digits)
    onChange(changes)
    if (skipped > 0) {
      financeToast.warn(`${skipped} pasted ${skipped === 1 ? 'cell was' : 'cells were'} left out`, {
        description: 'They hold no figure, or lie beyond the last account or month.',
      })
    }
  }
  /** Takes over what was typed; false where it is no figure. */
  const commit = (): boolean => {
    if (typed === undefined) return true
    const amount = readAmount(typed, locale, digits)
    setWrong(amount === undefined)
    if (amount === undefined) return false
    const { row, column } = active
    if (amount !== (amountAt(amounts, accountIds[row]!, column) ?? null)) {
      put([[amount]], { rows: [row, row], columns: [column, column] })
    }
    setTyped(undefined)
    return true
  }
  const edit = (text: string) => {
    if (!canEdit) return
    setAnchor(active)
    setWrong(false)
    setTyped(text)
  }
  const stored = (place: Place) => {
    const amount = amountAt(amounts, accountIds[place.row] ?? '', place.column)
    return amount === undefined ? '' : writeNumber(String(amount), locale, { grouped: false })
  }

  const press = (event: KeyboardEvent) => {
    const { key, shiftKey, ctrlKey, metaKey, altKey } = event
    const { row, column } = active
    if (typed !== undefined) {
      if (key === 'Escape') {
        event.stopPropagation()
        setTyped(undefined)
      } else if (key === 'Enter' || key === 'Tab') {
        event.preventDefault()
        const step = shiftKey ? -1 : 1
        if (commit())
          go(key === 'Enter' ? { row: row + step, column } : { row, column: column + step })
      }
      return
    }
    const isCommand = ctrlKey || metaKey
    const move = moves[key]
    if (move) {
      const [rows, across] = move
      const far = isCommand ? 1000 : 1
      go({ row: row + rows * far, column: column + across * far }, shiftKey)
    } else if (isCommand && key.toLowerCase() === 'a') {
      setAnchor({ row: 0, column: 1 })
      setActive({ row: accountIds.length - 1, column: 12 })
    } else if (isCommand || altKey) return
    else if (key === 'Home' || key === 'End')
      go({ row, column: key === 'Home' ? 1 : yearColumn }, shiftKey)
    else if (key === 'Enter' || key === 'F2') edit(stored(active))
    else if ((key === 'Delete' || key === 'Backspace') && canEdit) put([[null]])
    else if (key.length === 1 && key !== ' ') edit(key)
    else return
    event.preventDefault()
  }
  const copy = (event: ClipboardEvent) => {
    if (typed !== undefined) return
    event.preventDefault()
    const lines = []
    for (let row = range.rows[0]; row <= range.rows[1]; row++) {
      const cells = []
      for (let column = range.columns[0]; column <= range.columns[1]; column++)
        cells.push(stored({ row, column }))
      lines.push(cells.join('\t'))
    }
    event.clipboardData.setData('text/plain', lines.join('\n'))
  }
  const paste = (event: ClipboardEvent) => {
    if (typed !== undefined || !canEdit) return
    event.preventDefault()
    put(readBlock(event.clipboardData.getData('text/plain'), locale, digits))
  }

  // Cents everywhere or nowhere, so that figures stand below each other.
  const shownDigits = [...amounts.values()].every(Number.isInteger) ? 0 : digits
  const write = (amount: number | undefined) =>
    amount === undefined
      ? ''
      : amount.toLocaleString(locale, {
          minimumFractionDigits: shownDigits,
          maximumFractionDigits: digits,
        })
  const sumOf = (section: Section, column: number) =>
    total(section.accounts.map(({ id }) => amountAt(amounts, id, column) ?? 0))
  const sums = (label: string, of: (column: number) => number, className: string) => (
    <tr className={cn('font-semibold', className)}>
      <th scope="row" className={cn(nameClass, cellClass, className)}>
        {label}
      </th>
      {columns.map((column) => (
        <td
          key={column}
          className={cn(
            cellClass,
            'px-2 text-right tabular-nums',
            column === yearColumn && cn(yearClass, 'bg-muted'),
          )}
        >
          {write(of(column))}
        </td>
      ))}
    </tr>
  )

  let at = 0
  return (
    <div className="flex min-h-0 flex-1 flex-col overflow-hidden rounded-lg border bg-card">
      <div className="min-h-0 scroll-pt-8 scroll-pr-28 scroll-pl-64 overflow-auto">
        <table
          ref={table}
          // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its cells are typed into.
          role="grid"
          aria-label="Budget"
          aria-multiselectable
          aria-readonly={!canEdit}
          className="w-full select-none border-separate border-spacing-0 text-sm"
          onKeyDown={press}
          onCopy={copy}
          onCut={(event) => {
            copy(event)
            if (typed === undefined && canEdit) put([[null]])
          }}
          onPaste={paste}
          onFocus={() => {
            isInside.current = true
          }}
          onBlur={({ currentTarget, relatedTarget }) => {
            if (!currentTarget.contains(relatedTarget)) isInside.current = false
          }}
        >
          <thead>
            <tr>
              {['Account', ...headers].map((header, i) => (
                <th
                  key={header}
                  scope="col"
                  className={cn(
                    'sticky top-0 h-8 border-b bg-muted font-medium text-2xs text-muted-foreground uppercase tracking-wide',
                    i === 0
                      ? 'left-0 z-30 min-w-52 border-r px-3 text-left'
                      : 'z-20 min-w-22 px-2 text-right',
                    i === yearColumn && 'right-0 z-30 border-l',
                  )}
                >
                  {header}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {sections.map((section) => (
              <SectionRows key={section.key}>
                <tr>
                  <th
                    scope="rowgroup"
                    className={cn(nameClass, cellClass, 'bg-card font-semibold')}
                  >
                    {section.label}
                  </th>
                  <td colSpan={yearColumn} className={cellClass} />
                </tr>
                {section.accounts.map(({ id, code, name }) => {
                  const row = at++
                  const isRowIn = row >= range.rows[0] && row <= range.rows[1]
                  return (
                    <tr key={id}>
                      <th
                        scope="row"
                        title={name}
                        className={cn(
                          nameClass,
                          cellClass,
                          'max-w-64 truncate bg-card font-normal',
                        )}
                      >
                        {code && (
                          <span className="mr-2 text-muted-foreground tabular-nums">{code}</span>
                        )}
                        {name}
                      </th>
                      {columns.map((column) => {
                        const isActive = active.row === row && active.column === column
                        const isIn =
                          isRowIn && column >= range.columns[0] && column <= range.columns[1]
                        return (
                          <td
                            key={column}
                            // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: as above.
                            role="gridcell"
                            tabIndex={isActive ? 0 : -1}
                            aria-selected={isIn}
                            className={cn(
                              cellClass,
                              'border-r px-2 text-right tabular-nums outline-none last:border-r-0',
                              column === yearColumn && cn(yearClass, 'bg-muted font-medium'),
                              isIn && hasRange && 'bg-primary-tint',
                              'focus-within:outline-2 focus-within:outline-ring focus-within:outline-solid focus-within:-outline-offset-2',
                            )}
                            onPointerDown={(event) => {
                              if (event.button !== 0 || (isActive && typed !== undefined)) return
                              if (commit()) go({ row, column }, event.shiftKey)
                            }}
                            onPointerEnter={({ buttons }) =>
                              buttons === 1 && typed === undefined && go({ row, column }, true)
                            }
                            onDoubleClick={() => edit(stored({ row, column }))}
                          >
                            {isActive && typed !== undefined ? (
                              <input
                                // biome-ignore lint/a11y/noAutofocus: the cell has the focus already.
                                autoFocus
                                aria-label={`${name}, ${headers[column - 1]}`}
                                aria-invalid={isWrong}
                                inputMode="decimal"
                                value={typed}
                                onChange={({ target }) => setTyped(target.value)}
                                onBlur={() => commit()}
                                className="w-full select-text bg-transparent text-right outline-none aria-invalid:text-destructive"
                              />
                            ) : (
                              write(amountAt(amounts, id, column))
                            )}
                          </td>
                        )
                      })}
                    </tr>
                  )
                })}
                {sums(`Total ${section.label}`, (column) => sumOf(section, column), 'bg-card')}
              </SectionRows>
            ))}
            {sums(
              'Profit',
              (column) =>
                total(
                  sections.map((section) =>
                    section.key === 'revenue' ? sumOf(section, column) : -sumOf(section, column),
                  ),
                ),
              'bg-muted',
            )}
          </tbody>
        </table>
      </div>
      <p role="status" className="border-t px-3 py-2 text-muted-foreground text-xs">
        {isWrong && typed !== undefined ? (
          <span className="text-destructive">
            This is no figure. Write it like {write(1234.5)}.
          </span>
        ) : canEdit ? (
          'Paste from any spreadsheet. A sum typed under “Year” is spread over the months to the cent.'
        ) : (
          `Amounts in ${currency}`
        )}
      </p>
    </div>
  )
}

const SectionRows = ({ children }: { children: ReactNode }) => children
