/*
 * Lists an organization's activity, grouped by day under headings that fold. Entries come from
 * activityOf, names from usePeople, and both feed activityParts, which words each entry. Filtering
 * by type, period and text happens here on the loaded entries, then the list is cut to what is
 * drawn, then grouped. With most set it is a short list without toolbar or export; otherwise the
 * export gets every entry that passes the filters, including those cut from the screen.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, ChevronRight, Download } from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { writeFigure, writeInWords } from '#core/ui/notation.ts'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { activityOf, type OrgActivity, type OrganizationState } from '../records/organization.ts'
import { activityParts, activitySentence, exportActivityCsv } from './activity.ts'

/**
 * Apart from 'all' and 'member', a value is the prefix of the activity types it selects, as
 * isOfType adds the underscore to it.
 */
const types = [
  { value: 'all', label: 'All' },
  { value: 'member', label: 'Members' },
  { value: 'team', label: 'Teams' },
  { value: 'org', label: 'Organization' },
]
const periods = [
  { value: '7', label: 'Last 7 days' },
  { value: '30', label: 'Last 30 days' },
  { value: '', label: 'All time' },
]

/** More than anybody reads on screen; the export has them all. */
const mostShown = 500

/**
 * Members takes in changes of role too, so role_changed appears there. The others go by prefix
 * alone: team_member_added counts as Teams, not as Members.
 */
const isOfType = ({ activity_type: type }: OrgActivity, chosen: string) =>
  chosen === 'all' ||
  (chosen === 'member' ? /^(member_|role_)/.test(type) : type.startsWith(`${chosen}_`))

interface ActivityFeedProps {
  state: OrganizationState
  /** Only the latest, without filters. */
  most?: number
}

/** What happened to the organisation's people and teams, day by day. */
export function ActivityFeed({ state, most }: ActivityFeedProps) {
  // The limit goes into the query as well, so a short list does not ask for the full log.
  const query = useQuery(activityOf(state.organization?.id, most))
  // Sentences name both who acted and who was affected, so both ids are looked up. While the query
  // loads the list is empty.
  const personOf = usePeople(
    (query.data ?? []).flatMap(({ actor_id, target_id }) => [actor_id, target_id]),
  )
  const [type, setType] = useState('all')
  const [days, setDays] = useState('30')
  const [search, setSearch] = useState('')
  // Holds the folded days instead of the open ones, so a day that newly appears starts open. A
  // label stays in here when filters hide its day, and the day is still folded when it comes back.
  const [closed, setClosed] = useState<readonly string[]>([])
  // Taken once for each render, so the period and the ages shown beside the entries are measured
  // from the same moment.
  const now = new Date()

  // A rolling window, not calendar days: 7 gives 7 × 86,400,000 = 604,800,000 ms before now, so at
  // 15:00 it begins at 15:00 a week ago. Without a number of days it is 0, the start of 1970, and
  // the check lets all later entries through.
  const since = days ? now.getTime() - Number(days) * 86_400_000 : 0
  // A short list skips every filter. This matters because days starts at 30 even when no toolbar
  // is there to change it, and older entries would vanish without a sign. The search runs over the
  // finished sentence, so it finds names, roles and teams alike, whatever their case.
  const found = (query.data ?? []).filter(
    (entry) =>
      most !== undefined ||
      (isOfType(entry, type) &&
        Date.parse(entry.created_at) >= since &&
        activitySentence(entry, personOf).toLowerCase().includes(search.trim().toLowerCase())),
  )
  // The label is more than a heading: it is also the key of the group, the React key of its
  // section and the entry in closed.
  const dayLabel = (moment: string) =>
    writeInWords(moment, { weekday: 'long', month: 'long', day: 'numeric' })
  // The cut comes before the grouping, so the badges count drawn entries only and the last day may
  // be incomplete. With 620 found, 500 are drawn and the note at the end speaks of 120 more.
  // Groups keep the order in which the query delivers the entries.
  const groups = Map.groupBy(found.slice(0, mostShown), ({ created_at }) => dayLabel(created_at))

  return (
    <Section
      title="Activity"
      actions={
        most === undefined && (
          <Button
            variant="outline"
            size="sm"
            disabled={found.length === 0}
            onClick={() => exportActivityCsv(found, personOf)}
          >
            <Download aria-hidden /> Export
          </Button>
        )
      }
    >
      {most === undefined && (
        <Toolbar>
          <SearchField label="Search activity" value={search} onValueChange={setSearch} />
          {types.map(({ value, label }) => (
            <Button
              key={value}
              size="sm"
              variant={type === value ? 'default' : 'outline'}
              aria-pressed={type === value}
              onClick={() => setType(value)}
            >
              {label}
            </Button>
          ))}
          <Select
            aria-label="Period"
            size="sm"
            className="ml-auto w-36"
            value={days}
            onValueChange={setDays}
            options={periods}
          />
        </Toolbar>
      )}
      <QueryView query={query} isEmpty={() => false} failure="The activity could not be loaded.">
        {() =>
          groups.size === 0 ? (
            <EmptyHint
              icon={Activity}
              title="Nothing here"
              hint="Who joins, changes roles or moves teams appears here."
            />
          ) : (
            <Card className="p-0">
              {[...groups].map(([label, entries]) => {
                // Toggling replaces the array with a new one instead of changing it, as React
                // compares state by identity.
                const isOpen = !closed.includes(label)
                return (
                  <section key={label} className="not-first:border-t">
                    <button
                      type="button"
                      aria-expanded={isOpen}
                      onClick={() =>
                        setClosed(isOpen ? [...closed, label] : closed.filter((l) => l !== label))
                      }
                      className="sticky top-0 flex w-full items-center gap-2 bg-card px-4 py-2 text-left font-medium text-muted-foreground text-xs"
                    >
                      <ChevronRight
                        aria-hidden
                        className={cn(
                          'size-3.5 transition-transform duration-200',
                          isOpen && 'rotate-90',
                        )}
                      />
                      {label} <Badge>{entries.length}</Badge>
                    </button>
                    {isOpen &&
                      entries.map((entry) => {
                        const actor = personOf(entry.actor_id)
                        return (
                          <div key={entry.id} className="flex items-center gap-3 px-4 py-1.5">
                            <Avatar name={actor.name} src={actor.avatarUrl} className="size-6" />
                            <p className="min-w-0 flex-1">
                              {activityParts(entry, personOf).map(({ text, isName }, i) => (
                                // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one sentence stay in place.
                                <span key={i} className={isName ? 'font-medium' : undefined}>
                                  {text}{' '}
                                </span>
                              ))}
                            </p>
                            <span className="shrink-0 text-muted-foreground text-xs">
                              {timeAgo(entry.created_at, now)}
                            </span>
                          </div>
                        )
                      })}
                  </section>
                )
              })}
              {found.length > mostShown && (
                <p className="border-t px-4 py-2 text-muted-foreground">
                  The export also has the {writeFigure(found.length - mostShown)} entries before.
                </p>
              )}
            </Card>
          )
        }
      </QueryView>
    </Section>
  )
}
