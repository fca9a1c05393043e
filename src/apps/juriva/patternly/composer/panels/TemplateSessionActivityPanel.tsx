/*
 * Lists the session events of a template as sentences made of a person, a verb and, where there is
 * one, a section. The raw events are collapsed first, and both the name lookup and the list work
 * on the collapsed rows. Section names come from the titles handed in, so an old event shows what
 * its section is called today. The refresh button fetches the same query again and is disabled
 * while a fetch runs.
 */
import { useQuery } from '@tanstack/react-query'
import {
  BookmarkPlus,
  CircleDashed,
  LockOpen,
  LogIn,
  LogOut,
  type LucideIcon,
  PenLine,
  RefreshCw,
  Save,
  TextCursorInput,
} from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { collapseEvents, sessionEvents } from '../../records/sessions.ts'

/**
 * Verb and icon by event type. The verb stands between the person and the section, so it has to
 * read well in both places, as in: Ann wrote in “Scope”. The undefined in the type makes callers
 * handle a type that has no entry.
 */
const kinds: Record<string, { label: string; icon: LucideIcon } | undefined> = {
  joined: { label: 'came in', icon: LogIn },
  left: { label: 'left', icon: LogOut },
  section_lock: { label: 'went to', icon: TextCursorInput },
  section_unlock: { label: 'left the sections', icon: LockOpen },
  section_edit: { label: 'wrote in', icon: PenLine },
  save: { label: 'saved', icon: Save },
  version_create: { label: 'saved a version', icon: BookmarkPlus },
}

interface TemplateSessionActivityPanelProps {
  templateId: string
  /** What each section is called now. */
  titles: ReadonlyMap<string, string>
}

/** Who had the template open, and where they wrote. */
export function TemplateSessionActivityPanel(props: TemplateSessionActivityPanelProps) {
  const { templateId, titles } = props
  const query = useQuery(sessionEvents(templateId))
  // Stays undefined until the query has data, so that QueryView, which gets this in place of the
  // raw data, can tell loading from an empty list.
  const events = query.data && collapseEvents(query.data)
  const person = usePeople(events?.map(({ user_id }) => user_id) ?? [])
  // Read once per render, so all rows measure their age against the same moment.
  const now = new Date()
  return (
    <section className="flex flex-col gap-3">
      <header className="flex items-center justify-between">
        <h3 className="font-medium">Session activity</h3>
        <IconButton
          icon={RefreshCw}
          size="icon-sm"
          label="Refresh"
          disabled={query.isFetching}
          className={cn(query.isFetching && '[&_svg]:animate-spin')}
          onClick={() => void query.refetch()}
        />
      </header>
      <QueryView
        query={{ ...query, data: events }}
        failure="The activity could not be loaded."
        empty={
          <p className="text-muted-foreground">
            No activity yet. Events will appear as collaborators join and edit.
          </p>
        }
      >
        {(rows) => (
          <ol className="flex flex-col gap-2.5">
            {rows.map(({ id, user_id, event_type, section_id, created_at }) => {
              // An event type unknown to the table is still listed, with its raw type as the verb
              // and a neutral icon.
              const { label, icon: Icon } = kinds[event_type] ?? {
                label: event_type,
                icon: CircleDashed,
              }
              const { name = 'Someone' } = person(user_id)
              const where = section_id && (titles.get(section_id) ?? 'a section that is gone')
              return (
                <li key={id} className="flex items-start gap-2">
                  <Avatar name={name} className="size-6" />
                  <div className="min-w-0 flex-1">
                    <p className="wrap-anywhere">
                      <span className="font-medium">{name}</span> {label} {where && `“${where}”`}
                    </p>
                    <p className="flex items-center gap-1 text-muted-foreground text-xs">
                      <Icon aria-hidden className="size-3" /> {timeAgo(created_at, now)}
                    </p>
                  </div>
                </li>
              )
            })}
          </ol>
        )}
      </QueryView>
    </section>
  )
}
