/*
 * Merges what happened to a deal into one timeline and lists it by day. Comments, files and
 * history come from their own hooks and are reshaped here into the plain form that
 * `buildDealTimeline` takes, together with the deal, its stages and its activities. The memoized
 * result is a list of pairs of a day and its entries, which the markup walks in that order.
 * Whoever can edit also gets a button that asks the desk for a new activity on this deal.
 */
import {
  ArrowRight,
  CircleDot,
  CirclePlus,
  type LucideIcon,
  MessageSquare,
  Paperclip,
  Trophy,
  UserRound,
} from 'lucide-react'
import { useMemo } from 'react'
import { useWholeHistory } from '#core/history/history.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { writeDay, writeTime } from '#core/ui/notation.ts'
import { dayOf } from '#lib/day.ts'
import type { Activity, Deal, Stage } from '#lib/deals/deal.ts'
import { buildDealTimeline, type TimelineEntry } from '#lib/deals/timeline.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { readObject, readText } from '#lib/read.ts'
import { useDesk } from '../parts/desk.ts'
import { activityLooks } from '../parts/looks.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { attachments } from './attachments.ts'
import { useDealComments } from './dealComments.ts'

interface DealStoryProps {
  deal: Deal
  stages: readonly Stage[]
  activities: readonly Activity[]
}

/**
 * Typed as a full record, so a new type of timeline entry doesn't compile until it has an icon
 * here. These are the fallbacks for entries whose activity type brings no look of its own.
 */
const icons: Record<TimelineEntry['type'], LucideIcon> = {
  creation: CirclePlus,
  stage_change: ArrowRight,
  activity: CircleDot,
  comment: MessageSquare,
  attachment: Paperclip,
  outcome: Trophy,
  handover: UserRound,
}

/** A deal's story, the newest first: moves, calls, mails, comments and files. */
export function DealStory({ deal, stages, activities }: DealStoryProps) {
  const { canEdit, isSample } = useCrm()
  const { ask } = useDesk()
  const money = useMoney()
  const { comments } = useDealComments(deal.id)
  // For a sample deal neither the file list nor the history below is given the deal's id. The
  // hooks are still called, because their number and order must not change between renders.
  const { rows: files } = attachments.useList(isSample ? undefined : deal.id)
  const history = useWholeHistory(isSample ? '' : deal.id)
  // The ids go in as they come, so an author with several comments is passed several times.
  const nameOf = usePeople(comments.map(({ authorId }) => authorId))
  const days = useMemo(() => {
    // Of the history, just the `assigned` events become handovers. Their details are read through
    // `readObject` and `readText` because they are loosely shaped, and an entry without an actor's
    // name is credited to "a rule". Money and file sizes are passed in as formatters, which keeps
    // the display rules out of the timeline builder.
    const entries = buildDealTimeline(deal, stages, activities, {
      comments: comments.map(({ id, createdAt, authorId, text }) => ({
        id,
        createdAt,
        authorName: nameOf(authorId).name,
        content: text,
      })),
      attachments: files.map((file) => ({
        id: file.id,
        createdAt: file.created_at,
        fileName: file.file_name,
        fileSize: file.file_size,
      })),
      handovers: history
        .filter(({ event }) => event === 'assigned')
        .map((entry) => ({
          id: String(entry.id),
          createdAt: entry.created_at,
          to: readText(readObject(entry.details).to, ''),
          by: entry.actor_name ?? 'a rule',
        })),
      money,
      fileSize: formatFileSize,
    })
    // `Map.groupBy` keeps the order in which it meets the keys, so reversing first puts the newest
    // day on top and the newest entry first within its day. This relies on the builder returning
    // the oldest first. `reverse` also changes the array in place, so the builder has to hand out
    // a fresh one at each call.
    return [...Map.groupBy(entries.reverse(), ({ date }) => dayOf(new Date(date)))]
  }, [deal, stages, activities, comments, files, history, nameOf, money])

  return (
    <div className="flex flex-col gap-4 pt-4">
      {canEdit && (
        <Button
          variant="outline"
          size="sm"
          className="w-fit"
          onClick={() => ask({ kind: 'activity', dealId: deal.id })}
        >
          Log activity
        </Button>
      )}
      {days.map(([day, entries]) => (
        <section key={day}>
          <h2 className="mb-1 text-muted-foreground text-xs">{writeDay(day)}</h2>
          <ol className="relative flex flex-col before:absolute before:inset-y-2 before:left-3 before:w-px before:bg-border">
            {entries.map((entry) => {
              // An activity takes the icon and colour of its type. An entry without an activity
              // type, such as a comment, falls back to `icons` and to the colour of its stage, if
              // it has one.
              const look = entry.activityType && activityLooks[entry.activityType]
              const Icon = look?.icon ?? icons[entry.type]
              return (
                <li key={entry.id} className="relative flex gap-3 py-1.5">
                  <span
                    className="flex size-6 shrink-0 items-center justify-center rounded-full border-2 border-card bg-accent"
                    style={{ color: look?.color ?? entry.stageColor }}
                  >
                    <Icon aria-hidden className="size-3" />
                  </span>
                  <div className="min-w-0 flex-1">
                    <p className="flex items-baseline gap-2">
                      <span className="min-w-0 flex-1 break-words font-medium">{entry.title}</span>
                      <time dateTime={entry.date} className="text-muted-foreground text-xs">
                        {writeTime(entry.date)}
                      </time>
                    </p>
                    {entry.subtitle && <p className="truncate">{entry.subtitle}</p>}
                    {entry.detail && (
                      <p className="line-clamp-3 whitespace-pre-line text-muted-foreground">
                        {entry.detail}
                      </p>
                    )}
                    {entry.meta && <p className="text-muted-foreground text-xs">{entry.meta}</p>}
                  </div>
                </li>
              )
            })}
          </ol>
        </section>
      ))}
    </div>
  )
}
