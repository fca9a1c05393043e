/*
 * Puts a searchable list of open investors beside the brief of the selected one. The list is
 * ordered by the next scheduled meeting, then narrowed by the search and last cut to 50 rows. A
 * click stores only an id; the investor is looked up again on each render, with the first in the
 * order as the fallback. Searching narrows the list but leaves the selection alone.
 */
import { useMemo, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { matchesSearch } from '#lib/text.ts'
import { StageBadge, WarmthDot } from '../../parts/marks.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { daysSince } from '../daysSince.ts'
import { NoInvestors } from '../NoInvestors.tsx'
import { BriefView } from './BriefView.tsx'

/** Of a long list the search finds the others. */
const most = 50

/** All that helps before a meeting with one investor. */
export default function MeetingPrep() {
  const { openInvestors, meetings, today, investorOf } = useFundraiseState()
  const [search, setSearch] = useState('')
  const [selectedId, setSelectedId] = useState<string>()
  // Those whom somebody meets soon come first.
  const inOrder = useMemo(() => {
    // Holds for an investor the date of their earliest meeting still to come; whoever has none is
    // missing from it.
    const next = new Map<string, string>()
    for (const { investorId, date, status } of meetings) {
      // Meetings without an investor, those not scheduled and those before today say nothing about
      // who is next. A meeting dated today still counts.
      if (!investorId || status !== 'scheduled' || date < today) continue
      // The text '9' stands for no date: it sorts after dates that begin with a 2, so the first
      // date found is taken, and a further one replaces it only if it is earlier. Of 2025-05-20
      // and 2025-05-12 the second remains.
      if ((next.get(investorId) ?? '9') > date) next.set(investorId, date)
    }
    // Copied first, because sort would otherwise reorder the array of the shared state.
    return [...openInvestors].sort((a, b) => {
      const [one, other] = [next.get(a.id) ?? '9', next.get(b.id) ?? '9']
      // Equal dates give 0, and as sort is stable, those investors keep the order of
      // openInvestors. The same holds for all without a meeting, who come last.
      return one < other ? -1 : Number(one > other)
    })
  }, [openInvestors, meetings, today])
  const shown = inOrder.filter(({ name, firm }) => matchesSearch(search, [name, firm ?? '']))
  // Nothing is selected at first, so the brief opens with whoever is next to be met. As the
  // fallback comes from the whole order and not from `shown`, it does not jump while somebody
  // types.
  const selected = investorOf(selectedId) ?? inOrder[0]
  if (!selected) {
    return (
      <NoInvestors>What to say, what to ask for and what they may object stands here.</NoInvestors>
    )
  }
  // The key on the brief makes React build it anew for another investor, so no state inside it
  // carries over.
  return (
    <div className="grid grid-cols-1 items-start gap-5 @3xl/view:grid-cols-[17rem_1fr]">
      <nav aria-label="Investors" className="flex flex-col gap-2 @3xl/view:sticky top-0">
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
        <ul className="flex max-h-[70vh] flex-col gap-1 overflow-y-auto p-px @max-3xl/view:max-h-56">
          {shown.slice(0, most).map((investor) => (
            <li key={investor.id}>
              <MeetingPrepInvestorRow
                investor={investor}
                selected={investor === selected}
                onSelect={() => setSelectedId(investor.id)}
              />
            </li>
          ))}
        </ul>
        {shown.length > most && (
          <p className="text-muted-foreground text-xs">
            Search for the other {shown.length - most}.
          </p>
        )}
      </nav>
      <BriefView key={selected.id} investor={selected} />
    </div>
  )
}

interface MeetingPrepInvestorRowProps {
  investor: FundraiseInvestor
  selected: boolean
  onSelect: () => void
}

function MeetingPrepInvestorRow({ investor, selected, onSelect }: MeetingPrepInvestorRowProps) {
  const { now } = useFundraiseState()
  const { name, firm, stage, warmth, lastContactDate } = investor
  // Without a contact date this is 0, so the line about the days is left out. At 7 days it is
  // still missing; at 8 it reads “8d since contact”.
  const days = lastContactDate ? daysSince(lastContactDate, now) : 0
  return (
    <button
      type="button"
      aria-current={selected}
      className={cn(
        'flex w-full flex-col gap-1 rounded-md px-3 py-2 text-left',
        selected ? 'bg-card ring-1 ring-success' : 'hover:bg-accent',
      )}
      onClick={onSelect}
    >
      <span className="flex items-center justify-between gap-2">
        <span className="truncate font-medium">{name}</span>
        <WarmthDot warmth={warmth} />
      </span>
      <span className="flex items-center gap-2">
        <StageBadge stage={stage} />
        <span className="truncate text-muted-foreground text-xs">{firm}</span>
      </span>
      {days > 7 && <span className="text-warning text-xs">{days}d since contact</span>}
    </button>
  )
}
