/*
 * Shows the history of a project or a workspace as a list under day headings. `useHistory` brings
 * the entries and, while there are more, a way to read on; `QueryView` deals with failure and
 * emptiness; `ActivityItem` turns each entry into a sentence of actor, verb, title and detail. A
 * title becomes a button when its task can still be opened, and the panel opens through the shared
 * `openTask`.
 */
import {
  Activity,
  CircleCheckBig,
  Flag,
  type LucideIcon,
  MessageSquare,
  Pencil,
  PlusCircle,
  RefreshCw,
  Timer,
  Trash2,
  UserRound,
} from 'lucide-react'
import { changesIn, type HistoryEntry, useHistory } from '#core/history/history.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { formatDay } from '#core/views/spans.ts'
import { dayOf, localToday } from '#lib/day.ts'
import { readObject, readText } from '#lib/read.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { fieldLabel } from '#lib/tasks/changeTexts.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { writeChange } from '../parts/writeChange.ts'

/**
 * Looks by event name. An event that is not listed still gets a row, with the general icon, a
 * muted colour and its own name as the verb: `file_added` would read "file added".
 */
const kinds: Record<string, { verb: string; icon: LucideIcon; color: string } | undefined> = {
  task_created: { verb: 'created', icon: PlusCircle, color: 'text-success' },
  task_completed: { verb: 'completed', icon: CircleCheckBig, color: 'text-success' },
  task_updated: { verb: 'updated', icon: Pencil, color: 'text-blue-500' },
  task_deleted: { verb: 'deleted', icon: Trash2, color: 'text-destructive' },
  status_changed: { verb: 'changed status', icon: RefreshCw, color: 'text-fuchsia-500' },
  priority_changed: { verb: 'changed priority', icon: Flag, color: 'text-amber-500' },
  assignee_changed: { verb: 'reassigned', icon: UserRound, color: 'text-blue-500' },
  comment_added: { verb: 'commented', icon: MessageSquare, color: 'text-blue-500' },
  section_created: { verb: 'added section', icon: PlusCircle, color: 'text-muted-foreground' },
  timer_started: { verb: 'started timer', icon: Timer, color: 'text-fuchsia-500' },
}

interface ActivityFeedProps {
  /**
   * Left out for the whole workspace; each row then also names its project, if that is among the
   * known ones.
   */
  projectId?: string
}

/** What happened, by day, the latest first. */
export function WorkstepActivityFeed({ projectId }: ActivityFeedProps) {
  const { workspaceId, all } = useWorkstepApp()
  // A project is asked for by its scope alone. A workspace needs the app as well, so that entries
  // of other apps stay out.
  const { query, readOn } = useHistory(
    projectId ? { scopeId: projectId } : { workspaceId, app: 'workstep' },
  )
  // A day as the reader's clock has it, in the same form as the keys of the groups below, so that
  // the two can be compared directly.
  const today = localToday()
  return (
    <QueryView
      query={query}
      failure="The activity could not be loaded."
      empty={
        <EmptyState
          icon={Activity}
          title="Nothing happened yet"
          description="Every change of a task, comment and finished piece of work will stand here."
        />
      }
    >
      {(entries) => {
        // `Map.groupBy` keeps the order in which days first appear, and nothing is sorted here, so
        // the latest day stands on top only because the entries arrive that way. Entries of 5, 5
        // and 4 May give two sections, the first with two rows. When earlier entries are added,
        // those of a day already shown join its section.
        const days = Map.groupBy(entries, ({ created_at }) => dayOf(new Date(created_at)))
        return (
          <div className="flex max-w-3xl flex-col gap-5">
            {[...days].map(([day, own]) => (
              <section key={day}>
                <h3 className="mb-1 font-medium text-muted-foreground text-xs">
                  {day === today
                    ? 'Today'
                    : formatDay(day, { weekday: 'long', month: 'long', day: 'numeric' })}
                </h3>
                <ol>
                  {own.map((entry) => (
                    <ActivityItem
                      key={entry.id}
                      entry={entry}
                      place={
                        projectId ? undefined : all.find(({ id }) => id === entry.scope_id)?.name
                      }
                    />
                  ))}
                </ol>
              </section>
            ))}
            {readOn && (
              <Button variant="ghost" onClick={() => void readOn()}>
                Show earlier
              </Button>
            )}
          </div>
        )
      }}
    </QueryView>
  )
}

function ActivityItem({ entry, place }: { entry: HistoryEntry; place?: string }) {
  const { openTask } = useWorkstepApp()
  const { event, actor_name, record_id, record_title, scope_id, created_at } = entry
  const kind = kinds[event]
  const Icon = kind?.icon ?? Activity
  // Only the first change is told; further changes in the same entry do not show.
  const [change] = changesIn(entry)
  // For these events the old and the new value say more than the name of the field.
  const isTold = ['status_changed', 'priority_changed', 'assignee_changed'].includes(event)
  // Without a change, the entry's own message is the detail. With one, a `priority_changed` shows
  // both values with an arrow between them, and a `task_updated` shows just the field's label in
  // small letters. Other events give `false`, which leaves the detail out because their verb says
  // enough.
  const words = !change
    ? readText(readObject(entry.details).message, '')
    : isTold
      ? `${writeChange(change.field, change.from)} → ${writeChange(change.field, change.to)}`
      : event === 'task_updated' && fieldLabel(change.field).toLowerCase()
  // Decides between a button and plain text. `openTask` needs a project, so an entry without a
  // scope cannot open; a section is no task, and a deleted or vanished record has nothing left to
  // show. The title itself remains readable in each case.
  const opens =
    scope_id && event !== 'section_created' && event !== 'task_deleted' && !entry.is_gone
  return (
    <li className="flex min-h-9 items-center gap-2.5 border-b py-1.5">
      <Icon aria-hidden className={cn('size-4 shrink-0', kind?.color ?? 'text-muted-foreground')} />
      <span className="wrap-anywhere min-w-0 flex-1">
        <span className="font-medium">{actor_name ?? 'Someone'}</span>{' '}
        <span className="text-muted-foreground">{kind?.verb ?? event.replaceAll('_', ' ')}</span>{' '}
        {record_title &&
          (opens ? (
            <button
              type="button"
              className="finger-room text-left hover:underline"
              onClick={() => openTask({ id: record_id, projectId: scope_id })}
            >
              {record_title}
            </button>
          ) : (
            record_title
          ))}
        {words && <span className="ml-1.5 text-muted-foreground text-xs">{words}</span>}
      </span>
      {place && (
        <span
          title={place}
          className="max-w-48 shrink-0 truncate text-muted-foreground text-xs max-sm:hidden"
        >
          {place}
        </span>
      )}
      <time
        dateTime={created_at}
        title={writeMoment(created_at)}
        className="shrink-0 text-muted-foreground text-xs"
      >
        {timeAgo(created_at, new Date())}
      </time>
    </li>
  )
}
