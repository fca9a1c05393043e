/*
 * Puts contacts under their companies and draws them as one virtual list. Groups are sorted by the
 * value of their people's deals, then flattened into lines: a heading is a `Group`, a row of cards
 * is an array of contacts. Folding a company, or a width that fits another number of cards,
 * rebuilds the lines, and the virtualizer places those in view by their index. What a card looks
 * like is left to `renderItem`.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { Building2, ChevronRight } from 'lucide-react'
import { type ReactNode, useCallback, useMemo, useState } from 'react'
import { counted } from '#core/ui/notation.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import type { Contact } from '#lib/deals/deal.ts'
import { useMoney } from '../parts/money.ts'
import type { ContactFigures } from './contactFigures.ts'

interface CompanyGroupsProps {
  /** In the order that they keep within their company. */
  contacts: readonly Contact[]
  figures: ReadonlyMap<string, ContactFigures>
  renderItem: (contact: Contact) => ReactNode
  onOpen: (id: string) => void
}

interface Group {
  company: string
  people: Contact[]
  total: number
}

/**
 * A row goes by the id of its first contact. That one exists, as rows are cut only from people who
 * are there.
 */
const keyOf = (line: Group | Contact[]) => (Array.isArray(line) ? line[0]!.id : line.company)

const gap = 12
const minWidth = 240

/** People under their companies, those that buy most first. Only the lines in view are drawn. */
export function CompanyGroups({ contacts, figures, renderItem, onOpen }: CompanyGroupsProps) {
  const money = useMoney()
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  // State and not a ref: setting the element renders again, and only then can its width be read
  // and the virtualizer find it.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  // n cards need n widths but only n - 1 gaps, hence the gap added to the width. At 996 pixels,
  // (996 + 12) / 252 gives 4 cards, at 995 it gives 3. At least 1 is kept, since `perLine` is
  // divided by below.
  const perLine = Math.max(1, Math.floor((useWidth(scroller) + gap) / (minWidth + gap)))
  // Names are trimmed but keep their case, so "Acme " joins "Acme" while "ACME" stands alone.
  // Blank ones share "No Company". Companies of equal total stay in the order in which their first
  // contact came.
  const groups = useMemo(
    () =>
      [...Map.groupBy(contacts, ({ company }) => company.trim() || 'No Company')]
        .map(([company, people]): Group => {
          const total = people.reduce((sum, { id }) => sum + (figures.get(id)?.totalValue ?? 0), 0)
          return { company, people, total }
        })
        .sort((a, b) => b.total - a.total),
    [contacts, figures],
  )
  const lines = useMemo(
    () =>
      groups.flatMap((group): (Group | Contact[])[] => {
        // A folded company keeps its heading, which is what unfolds it again.
        if (folded.has(group.company)) return [group]
        // Seven people at three a line make Math.ceil(7 / 3) = 3 rows, of 3, 3 and 1.
        const rows = Array.from({ length: Math.ceil(group.people.length / perLine) }, (_, row) =>
          group.people.slice(row * perLine, (row + 1) * perLine),
        )
        return [group, ...rows]
      }),
    [groups, folded, perLine],
  )
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller,
    // Folding moves lines to other places, and their heights with them.
    getItemKey: useCallback((index: number) => keyOf(lines[index]!), [lines]),
    // First guesses in pixels for a row of cards and a heading; `measureElement` puts the real
    // height in their place once a line is drawn.
    estimateSize: (index) => (Array.isArray(lines[index]) ? 130 : 32),
    gap,
    overscan: 4,
  })
  const fold = (company: string) =>
    setFolded((before) => {
      // A copy, because React skips the render when it gets the same set back. `delete` returns
      // false where the company was not folded, and then it is added.
      const after = new Set(before)
      if (!after.delete(company)) after.add(company)
      return after
    })

  return (
    <section
      ref={setScroller}
      aria-label="Contacts by company"
      className="relative min-h-0 flex-1 overflow-y-auto"
    >
      <div style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          const line = lines[index]!
          return (
            <div
              key={keyOf(line)}
              ref={virtualizer.measureElement}
              data-index={index}
              className="absolute inset-x-0 top-0"
              style={{ transform: `translateY(${start}px)` }}
            >
              {Array.isArray(line) ? (
                <div
                  className="grid"
                  style={{ gridTemplateColumns: `repeat(${perLine}, minmax(0, 1fr))`, gap }}
                >
                  {line.map((contact) => (
                    <button
                      key={contact.id}
                      type="button"
                      className="min-w-0 rounded-lg border bg-card text-left hover:border-input focus-visible:-outline-offset-2"
                      onClick={() => onOpen(contact.id)}
                    >
                      {renderItem(contact)}
                    </button>
                  ))}
                </div>
              ) : (
                <button
                  type="button"
                  aria-expanded={!folded.has(line.company)}
                  className="group flex h-8 w-full items-center gap-1.5 rounded-md text-left focus-visible:-outline-offset-2"
                  onClick={() => fold(line.company)}
                >
                  <ChevronRight
                    aria-hidden
                    className="size-4 shrink-0 text-muted-foreground group-aria-expanded:rotate-90"
                  />
                  <Building2 aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                  <span className="truncate font-medium">{line.company}</span>
                  <span className="shrink-0 text-muted-foreground text-xs">
                    {counted(line.people.length, 'contact')}
                  </span>
                  {line.total > 0 && (
                    <span className="ml-auto shrink-0 pr-3 font-medium text-xs tabular-nums">
                      {money(line.total)}
                    </span>
                  )}
                </button>
              )}
            </div>
          )
        })}
      </div>
    </section>
  )
}
