/*
 * Lists saved versions of the workspace's templates, grouped under a heading for each day, and
 * opens a template when its entry is clicked. Entries come from the changelog query and keep its
 * order, both among the days and within one.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText, History } from 'lucide-react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { dayOf } from '#lib/day.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { plural } from '#lib/text.ts'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { changelog } from '../records/versions.ts'

/**
 * Made once for the module, as building a formatter is costly compared with using it. The weekday
 * is always in English, while the date beside it follows useNotation.
 */
const weekday = new Intl.DateTimeFormat('en', { weekday: 'long' })

/** The newest versions of all templates, day by day. */
export default function TemplateChangelog({ onOpen }: LibraryTabProps) {
  const { workspaceId } = usePatternly()
  const { shortDay } = useNotation()
  useLiveRows(['patternly_template_versions'], 'workspace_id', workspaceId)
  // Nothing is sorted below. Map.groupBy lists the days in the order in which they first turn up
  // and keeps the entries of a day in sequence, so newest first holds only if the query delivers
  // it. A day exists only because an entry fell on it, so its first entry, from which the weekday
  // is read, is always there.
  const query = useQuery(changelog(workspaceId))
  // Taken once per render, so that the ages of all entries are measured from the same moment. They
  // move on with the next render, not by a clock.
  const now = new Date()
  return (
    <QueryView
      query={query}
      failure="The versions could not be loaded."
      empty={
        <EmptyState
          icon={History}
          title="No version snapshots yet."
          description="Whoever saves a version of a template is listed here, with what they changed."
        />
      }
    >
      {(entries) => (
        <div className="flex max-w-3xl flex-col gap-4">
          <h2 className="flex items-center gap-2 font-medium">
            Template changelog <Badge tone="outline">{plural(entries.length, 'event')}</Badge>
          </h2>
          {[...Map.groupBy(entries, ({ created_at }) => dayOf(new Date(created_at)))].map(
            ([day, own]) => (
              <section key={day} className="flex flex-col gap-2">
                <h3 className="text-muted-foreground text-xs">
                  {weekday.format(new Date(own[0]!.created_at))}, {shortDay(day)}
                </h3>
                {own.map((entry) => (
                  <button
                    key={entry.id}
                    type="button"
                    onClick={() => onOpen(entry.template_id)}
                    className="flex flex-col gap-1 rounded-lg border bg-card px-3 py-2 text-left transition-colors hover:border-input"
                  >
                    <span className="flex w-full items-center gap-2">
                      <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                      <span dir="auto" className="min-w-0 truncate font-medium">
                        {entry.template_title}
                      </span>
                      <Badge>{`v${entry.version}`}</Badge>
                      <span className="ml-auto shrink-0 text-muted-foreground text-xs">
                        {timeAgo(entry.created_at, now)}
                      </span>
                    </span>
                    {entry.changelog && (
                      <span className="line-clamp-2 text-muted-foreground">{entry.changelog}</span>
                    )}
                  </button>
                ))}
              </section>
            ),
          )}
        </div>
      )}
    </QueryView>
  )
}
