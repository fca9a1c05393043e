import { BookCheck, CheckCheck, Hourglass, Inbox } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { isOpenLine } from '#lib/banking/reconcile/deskSums.ts'
import { namesSame } from '#lib/banking/reconcile/sameNumber.ts'
import { scoreBankMatch } from '#lib/banking/reconcile/scoreBankMatch.ts'
import { suggestMatches } from '#lib/banking/reconcile/suggestMatches.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { MatchEmptyState } from './MatchEmptyState.tsx'
import { MatchLineList } from './MatchLineList.tsx'
import { reconcileTransactions } from './matchLines.ts'
import { OpenLinePanel } from './OpenLinePanel.tsx'
import type { Desk, MatchDefaults, Posting, StatementLine } from './reconciliationDesk.ts'
import { SettledLinePanel } from './SettledLinePanel.tsx'

/** 5K: three of them fit above the lines in a small window. */
const short = (count: number) =>
  count.toLocaleString('en', { notation: 'compact', maximumFractionDigits: 1 })

type View = 'open' | 'done' | 'books'

interface BankMatchPanelProps {
  desk: Desk
  defaults: MatchDefaults
  money: (amount: number) => string
}

/** The bank's lines beside what the books know of them. */
export function BankMatchPanel({ desk, defaults, money }: BankMatchPanelProps) {
  const canEdit = useMay('banking.edit')
  const { lines, postings, until } = desk
  const open = useMemo(() => lines.filter(isOpenLine), [lines])
  const done = useMemo(() => lines.filter((line) => !isOpenLine(line)), [lines])
  const outstanding = useMemo(() => postings.filter(({ date }) => date <= until), [postings, until])
  const free = useMemo(() => postings.filter((posting) => !posting.is_reconciled), [postings])
  const options = useMemo(
    () => ({ amountTolerance: defaults.amountTolerance + 1e-9 }),
    [defaults.amountTolerance],
  )
  const suggestions = useMemo(
    () =>
      new Map(suggestMatches(open, free, options).map((entry) => [entry.bankLineId, entry.best])),
    [open, free, options],
  )
  // Without a statement there is nothing but the books to go by.
  const [view, setView] = useState<View>(
    lines.length === 0 && outstanding.length > 0 ? 'books' : 'open',
  )
  const [selectedId, setSelectedId] = useState<string>()
  const [focusCall, setFocusCall] = useState(0)
  const panel = useRef<HTMLDivElement>(null)

  const shown: readonly (Posting | StatementLine)[] = { open, done, books: outstanding }[view]
  // The line that took the place of a settled one is next.
  const place = useRef(0)
  const at = shown.findIndex(({ id }) => id === selectedId)
  if (at >= 0) place.current = at
  const selected = shown[at] ?? shown[Math.min(place.current, shown.length - 1)]

  const candidates = useMemo(() => {
    if (view !== 'open' || !selected) return []
    return free
      .filter(
        ({ txn_type, amount }) =>
          txn_type === selected.txn_type &&
          Math.abs(amount - selected.amount) <= options.amountTolerance,
      )
      .flatMap((posting) => {
        const match = scoreBankMatch(selected, posting, options)
        return match.kind === 'none' ? [] : [{ posting, match }]
      })
      .sort(
        (a, b) =>
          b.match.score - a.match.score ||
          Math.abs(a.posting.amount - selected.amount) -
            Math.abs(b.posting.amount - selected.amount),
      )
  }, [view, selected, free, options])

  const similar = useMemo(
    () =>
      view === 'open' && selected && candidates.length === 0
        ? free.filter(
            (posting) => posting.txn_type === selected.txn_type && namesSame(selected, posting),
          )
        : [],
    [view, selected, free, candidates],
  )

  const tick = (posting: Posting) => {
    if (canEdit) void reconcileTransactions([posting.id], !posting.is_reconciled)
  }
  const unticked = outstanding.filter(({ is_reconciled }) => !is_reconciled)
  const empty = {
    open:
      lines.length > 0 ? (
        <MatchEmptyState
          icon={CheckCheck}
          title="Every line is explained"
          text="Compare the closing balance, and sign the month off."
        />
      ) : (
        <MatchEmptyState
          icon={Inbox}
          title="No statement lines in this period"
          text="Import the bank’s statement under Transactions, or tick what you see on it under Outstanding."
        />
      ),
    done: (
      <MatchEmptyState
        icon={Inbox}
        title="Nothing explained yet"
        text="Lines that are matched, posted or left out are kept here."
      />
    ),
    books: (
      <MatchEmptyState
        icon={BookCheck}
        title="Nothing outstanding"
        text="The bank has told of everything that the books know."
      />
    ),
  }[view]

  return (
    <div className="@container flex min-h-0 flex-1 flex-col max-sm:min-h-128">
      <div
        ref={panel}
        className="grid min-h-0 flex-1 grid-cols-[minmax(0,1fr)_minmax(0,1fr)] grid-rows-[minmax(0,1fr)] overflow-hidden rounded-lg border bg-card @max-xl:grid-cols-1 @max-xl:grid-rows-[minmax(0,2fr)_minmax(0,3fr)]"
      >
        <section
          aria-label="Bank lines"
          className="flex min-h-0 flex-col @max-xl:border-b @xl:border-r"
        >
          <div className="flex items-center border-b px-2 py-1.5">
            <SegmentedControl<View>
              label="Lines"
              options={[
                { value: 'open', label: `Open ${short(open.length)}` },
                { value: 'done', label: `Explained ${short(done.length)}` },
                { value: 'books', label: `Outstanding ${short(outstanding.length)}` },
              ]}
              value={view}
              onValueChange={(next) => {
                setView(next)
                setSelectedId(undefined)
                place.current = 0
              }}
              className="min-w-0 [&>*]:px-2"
            />
          </div>
          <MatchLineList<Posting>
            key={view}
            label={view === 'books' ? 'Outstanding' : 'Bank lines'}
            lines={shown}
            money={money}
            selectedId={selected?.id}
            onSelect={({ id }) => setSelectedId(id)}
            onAct={() => {
              if (view === 'books') return
              // Enter goes on to what can be done with the line, and from there it does it.
              panel.current
                ?.querySelector<HTMLElement>(
                  '[data-candidates] [tabindex="0"], form[aria-label] input',
                )
                ?.focus()
            }}
            {...(view === 'books' && { onTick: tick })}
            matches={view === 'open' ? suggestions : undefined}
            focusCall={focusCall}
            empty={empty}
          />
        </section>
        <section aria-label="What it is" className="flex min-h-0 flex-col">
          {view === 'books' ? (
            <div className="flex flex-col gap-3 p-4">
              <p className="font-medium">Tick what you see on the statement</p>
              <p className="text-muted-foreground">
                The books know these movements, and no imported line tells of them. What you don’t
                find on the statement, such as a cheque on its way, waits for a later month.
              </p>
              {canEdit && unticked.length > 0 && (
                <Button
                  variant="outline"
                  size="sm"
                  className="self-start"
                  onClick={() =>
                    reconcileTransactions(
                      unticked.map(({ id }) => id),
                      true,
                    )
                  }
                >
                  <CheckCheck aria-hidden /> Tick all {unticked.length}
                </Button>
              )}
            </div>
          ) : !selected ? (
            lines.length > 0 &&
            view === 'open' && (
              <MatchEmptyState
                icon={unticked.length > 0 ? Hourglass : BookCheck}
                title={
                  unticked.length > 0
                    ? `${plural(unticked.length, 'posting')} not at the bank yet`
                    : 'The books hold nothing else'
                }
                text={
                  unticked.length > 0
                    ? 'What the books know and the statement doesn’t tell of waits for a later month.'
                    : 'All that they know of this account is on the statement.'
                }
              />
            )
          ) : view === 'open' ? (
            <OpenLinePanel
              key={selected.id}
              line={selected as StatementLine}
              candidates={candidates}
              similar={similar}
              money={money}
              onSettled={() => setFocusCall((call) => call + 1)}
            />
          ) : (
            <SettledLinePanel key={selected.id} line={selected as StatementLine} money={money} />
          )}
        </section>
      </div>
    </div>
  )
}
