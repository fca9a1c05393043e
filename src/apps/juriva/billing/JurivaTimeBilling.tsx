/*
 * Shows the hours logged in a chosen period, with totals on top and either matter cards or a flat
 * entry list below. The period feeds the time query, and the books supply the currency and decide
 * whether hours may be logged. Both views draw from the same query result, so switching between
 * them loads nothing new. Logging opens a dialog from a command that the toolbar and the empty
 * state share.
 */
import { Clock, Plus } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { writeDuration } from '#lib/legal/hours.ts'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { useBooks, usePracticeTime } from '../records/hours.ts'
import { JurivaMatterTimeCard } from './JurivaMatterTimeCard.tsx'
import { JurivaTimeEntryList } from './JurivaTimeEntryList.tsx'
import { LogHoursDialog } from './LogHoursDialog.tsx'
import { MissingBooks } from './MissingBooks.tsx'

/**
 * The values are strings because the select and its state hold strings; they become numbers when
 * the query is asked, so '90' is passed on as 90.
 */
const periods = [
  { value: '7', label: 'Last 7 days' },
  { value: '30', label: 'Last 30 days' },
  { value: '90', label: 'Last 90 days' },
  { value: '365', label: 'Last 365 days' },
]

/** As many as the database lists. */
const mostMatters = 60

/** The practice's hours: by matter, or one after another. */
export default function JurivaTimeBilling() {
  const { scopeId, isSample } = useJuriva()
  const { open } = useFrame()
  const { money } = useNotation()
  // Held as the select's string and has to match one of the values in periods, or the select would
  // have no option to show for it.
  const [days, setDays] = useState('30')
  const [by, setBy] = useState<'matter' | 'entry'>('matter')
  // The dialog is mounted only while this is true, so each opening starts with fresh fields.
  const [isAdding, setAdding] = useState(false)
  // Three states matter below: undefined while there is no answer yet, null where there are no
  // books, and otherwise the books themselves.
  const books = useBooks(scopeId)
  const query = usePracticeTime(scopeId, Number(days))
  // USD stands in until the books arrive, and stays where there are none, as can be the case in
  // the sample practice.
  const currency = books.data?.currency ?? 'USD'
  // One command object serves the toolbar, the empty state and useCommands, so availability is
  // decided in one place. It is unavailable until the books have loaded and say canBill; the
  // sample practice does not wait for that.
  const add: Command = {
    id: 'hours.add',
    label: 'Log hours',
    icon: Plus,
    available: isSample || Boolean(books.data?.canBill),
    run: () => setAdding(true),
  }
  // Has to stay above the early return below: hooks must run in the same order on every render,
  // and the books can turn from undefined to null between two renders.
  useCommands([add])
  // Compares with null strictly. A looser test would also catch undefined and flash the notice
  // about missing books while they are still loading.
  if (!isSample && books.data === null) return <MissingBooks />
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SegmentedControl
          label="Show"
          value={by}
          options={[
            { value: 'matter', label: 'By matter' },
            { value: 'entry', label: 'All entries' },
          ]}
          onValueChange={setBy}
        />
        <Select
          aria-label="Period"
          className="w-40"
          value={days}
          options={periods}
          onValueChange={setDays}
        />
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <QueryView
        query={query}
        failure="The hours could not be loaded."
        isEmpty={({ count }) => count === 0}
        empty={
          <EmptyState
            icon={Clock}
            isSecondOffer
            title="No hours in this time"
            description="Log what you worked on a matter, or start the timer in its file."
            command={add}
          />
        }
      >
        {(time) => (
          <>
            <FigureRow>
              <Figure label="Worked" value={writeDuration(time.minutes)} />
              <Figure label="Billable" value={writeDuration(time.billable_minutes)} />
              <Figure label="Billable value" value={money(time.value, currency)} />
              <Figure label="Not billed yet" value={money(time.unbilled, currency)} />
            </FigureRow>
            {by === 'matter' ? (
              <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,22rem),1fr))] gap-3">
                {time.matters.map((matter) => (
                  <JurivaMatterTimeCard
                    key={matter.id}
                    matter={matter}
                    currency={currency}
                    onOpen={() => open(`matter-detail/${matter.id}/hours`)}
                  />
                ))}
              </div>
            ) : (
              <JurivaTimeEntryList entries={time.entries} currency={currency} />
            )}
            {by === 'matter' && time.matters.length === mostMatters && (
              <p className="text-center text-muted-foreground text-xs">
                The {mostMatters} matters last worked on. The sums above are of all.
              </p>
            )}
            {by === 'entry' && time.count > time.entries.length && (
              <p className="text-center text-muted-foreground text-xs">
                The newest {time.entries.length} of {time.count}. Each matter’s file has all of its
                own.
              </p>
            )}
          </>
        )}
      </QueryView>
      {isAdding && <LogHoursDialog books={books.data} onClose={() => setAdding(false)} />}
    </>
  )
}
