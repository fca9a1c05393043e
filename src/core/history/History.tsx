import { History as HistoryIcon } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { readDay } from '#lib/day.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { capitalize } from '#lib/text.ts'
import { changesIn, type HistoryEntry, type HistorySubject, useHistory } from './history.ts'

interface HistoryProps {
  of: HistorySubject
  /** What somebody did, behind their name: { signed: 'signed for the company' }. Others go by the event's own name. */
  words?: Readonly<Record<string, string>>
  /** A value in the app's words; without an answer it stands as it was stored. */
  write?: (field: string, value: unknown) => string | undefined
  /** Opens a record from the history of a whole app. */
  onOpen?: (entry: HistoryEntry) => void
}

/** Who did what and when, the latest first. */
export function History({ of, words = {}, write, onOpen }: HistoryProps) {
  const { query, readOn } = useHistory(of)
  const now = new Date()
  return (
    <>
      <QueryView
        query={query}
        failure="The history could not be loaded."
        empty={
          <EmptyHint
            icon={HistoryIcon}
            title="Nothing happened yet"
            hint="Each change will stand here."
          />
        }
      >
        {(entries) => (
          <ol className="flex flex-col gap-3">
            {entries.map((entry) => (
              <Entry
                key={entry.id}
                entry={entry}
                now={now}
                words={words[entry.event] ?? entry.event.replaceAll('_', ' ')}
                write={write}
                hasTitle={!('recordId' in of)}
                onOpen={entry.is_gone ? undefined : onOpen}
              />
            ))}
          </ol>
        )}
      </QueryView>
      {readOn && (
        <Button variant="ghost" className="mt-2 w-full" onClick={() => void readOn()}>
          Show earlier
        </Button>
      )}
    </>
  )
}

interface EntryProps extends Pick<HistoryProps, 'write' | 'onOpen'> {
  entry: HistoryEntry
  now: Date
  words: string
  hasTitle: boolean
}

function Entry({ entry, now, words, write, hasTitle, onOpen }: EntryProps) {
  const { moment: writeMoment } = useNotation()
  const { day: writeDay } = useNotation()
  const { actor_name, record_title, created_at, details } = entry
  const name = actor_name ?? 'The system'
  const message = readFilled(readObject(details).message)
  const say = (field: string, value: unknown) => write?.(field, value) ?? sayValue(value, writeDay)
  return (
    <li className="flex gap-2.5">
      <Avatar name={name} className="size-6" />
      <div className="wrap-anywhere min-w-0 flex-1">
        <p>
          <bdi className="font-medium">{name}</bdi> {words}{' '}
          {hasTitle &&
            (onOpen ? (
              <button
                type="button"
                className="finger-room text-left font-medium hover:underline"
                onClick={() => onOpen(entry)}
              >
                {record_title}
              </button>
            ) : (
              <span className="font-medium">{record_title}</span>
            ))}
        </p>
        {changesIn(entry).map(({ field, from, to }) => (
          <p key={field} className="text-muted-foreground">
            {field && `${capitalize(field.replace(/_id$/, '').replaceAll('_', ' '))}: `}
            {say(field, from)} → <span className="text-foreground">{say(field, to)}</span>
          </p>
        ))}
        {message && (
          <p className="line-clamp-4 whitespace-pre-wrap text-muted-foreground">“{message}”</p>
        )}
        <time
          dateTime={created_at}
          title={writeMoment(created_at)}
          className="text-muted-foreground text-xs"
        >
          {timeAgo(created_at, now)}
        </time>
      </div>
    </li>
  )
}

function sayValue(value: unknown, writeDay: (day: string) => string): string {
  if (value === null || value === undefined || value === '') return 'none'
  if (typeof value === 'boolean') return value ? 'yes' : 'no'
  if (typeof value === 'object') return Array.isArray(value) ? value.join(', ') : '…'
  const text = String(value)
  return readDay(text) ? writeDay(text) : text
}
