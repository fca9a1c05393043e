/*
 * Shows the exchanges with investors by day, with a search, and above them cards on how the latest
 * conversations go on. The list is filtered from all activities, cut to a number that grows with
 * each click, and only then grouped by date. The cards take another path: momentumOf reads the
 * logs of a few investors picked by their last contact. While a search is on, the cards are hidden
 * and the list alone answers it.
 */
import { MessagesSquare, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import type { FundraiseActivity } from '#lib/fundraising/records.ts'
import { contactTypes } from '#lib/fundraising/records.ts'
import { matchesSearch } from '#lib/text.ts'
import { useDesk } from '../../frame/desk.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenRows } from '../../parts/OpenRows.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { activityStyle } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { momentumOf } from './investorMomentum.ts'
import { MomentumCard } from './MomentumCard.tsx'

/**
 * Both the first portion and what each click on Show more adds. Of 130 contacts, 60 are shown,
 * then 120, then all.
 */
const atOnce = 60
/**
 * A feeling that is not listed here still gets a dot, in a muted color.
 */
const feelings: Record<string, string> = { positive: 'bg-success', negative: 'bg-destructive' }

/** Every exchange with investors, day by day, and how each conversation goes on. */
export default function CommunicationTimeline() {
  const { activities, activitiesOf, openInvestors, investorOf, today, canEdit } =
    useFundraiseState()
  const { ask } = useDesk()
  const { day } = useNotation()
  const [search, setSearch] = useState('')
  const [most, setMost] = useState(atOnce)
  const contacts = useMemo(
    () =>
      activities.filter(({ type, title, investorId }) => {
        // Checked first, so that other activities, whatever the search says, never reach the list
        // and cost no lookup.
        if (!contactTypes.includes(type)) return false
        // The investor is needed only to match their name and firm, so without a search the lookup
        // is spared for the whole list.
        const investor = search ? investorOf(investorId) : undefined
        return matchesSearch(search, [title, investor?.name ?? '', investor?.firm ?? ''])
      }),
    [activities, investorOf, search],
  )
  // A missing last contact is sorted as an empty string and so comes after the dates. Of the 24
  // logs read, those without a contact give undefined, which `?? []` lets flatMap drop. The rest
  // are sorted by days of silence, the shortest first, and twelve are kept.
  const momentum = useMemo(
    () =>
      // The last ones in touch, found by their day: reading everyone's log would take long.
      [...openInvestors]
        .sort((a, b) => ((a.lastContactDate ?? '') < (b.lastContactDate ?? '') ? 1 : -1))
        .slice(0, 24)
        .flatMap((investor) => momentumOf(investor, activitiesOf(investor.id), today) ?? [])
        .sort((a, b) => a.daysSilent - b.daysSilent)
        .slice(0, 12),
    [openInvestors, activitiesOf, today],
  )
  // Becomes false for those who may not edit, which React renders as nothing.
  const log = canEdit && (
    <Button onClick={() => ask({ kind: 'activity' })}>
      <Plus aria-hidden />
      Log activity
    </Button>
  )
  // Only without a search: otherwise a search that finds nothing would take away the very field
  // needed to change it.
  if (contacts.length === 0 && !search) {
    return (
      <EmptyState
        icon={MessagesSquare}
        title="Nothing exchanged yet"
        description="Letters, calls and meetings with investors stand here by their days."
        actionLabel={canEdit ? 'Log activity' : undefined}
        onAction={() => ask({ kind: 'activity' })}
        className="m-auto"
      />
    )
  }
  // Cut before grouping, so the limit counts contacts and not days. The last day shown may
  // therefore be incomplete until more are asked for. A Map keeps the order in which its keys
  // came, so the days follow the order of the activities.
  const byDay = Map.groupBy(contacts.slice(0, most), ({ date }) => date)
  return (
    <>
      <Toolbar>
        <SearchField label="Search the timeline" value={search} onValueChange={setSearch} />
        <span className="ml-auto">{log}</span>
      </Toolbar>
      {!search && momentum.length > 0 && (
        <Section title="How conversations go on">
          <ul className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
            {momentum.map((row) => (
              <MomentumCard key={row.investor.id} row={row} />
            ))}
          </ul>
        </Section>
      )}
      <Section title="Day by day">
        <OpenRows
          groups={[...byDay].map(([date, rows]) => ({
            key: date,
            heading: <h3 className="text-muted-foreground text-xs">{day(date)}</h3>,
            rows,
          }))}
          head={(activity) => <ContactHead {...activity} />}
          body={({ summary, details }) =>
            (summary || details?.outcome) && (
              <div className="flex flex-col gap-2 whitespace-pre-line">
                {summary}
                {details?.outcome && <p className="text-success">{details.outcome}</p>}
              </div>
            )
          }
        />
        {contacts.length > most && (
          <Button
            variant="outline"
            size="sm"
            className="self-center"
            onClick={() => setMost(most + atOnce)}
          >
            Show more
          </Button>
        )}
      </Section>
    </>
  )
}

/**
 * Gets the activity spread as props and finds the investor by itself. The kind of contact is shown
 * twice, as the icon in front and as the badge at the end, so the badge is given no icon.
 */
function ContactHead({ type, title, investorId, details }: FundraiseActivity) {
  const { investorOf } = useFundraiseState()
  const look = activityStyle(type)
  // May find nobody; the missing parts are then filtered out, and the detail line stays empty
  // without a stray dot.
  const investor = investorOf(investorId)
  return (
    <RowHead
      lead={
        <span
          className={cn(
            'flex size-8 shrink-0 items-center justify-center rounded-md',
            look.color,
            look.tint,
          )}
        >
          <look.icon aria-hidden className="size-4" />
        </span>
      }
      title={
        <span className="flex items-center gap-2">
          <span className="truncate">{title}</span>
          {details?.sentiment && (
            <span
              role="img"
              aria-label={details.sentiment}
              className={cn(
                'size-1.5 shrink-0 rounded-full',
                feelings[details.sentiment] ?? 'bg-muted-foreground',
              )}
            />
          )}
        </span>
      }
      detail={[investor?.name, investor?.firm].filter(Boolean).join(' · ')}
    >
      <LookBadge look={{ ...look, icon: undefined }} />
    </RowHead>
  )
}
