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
import {
  changesIn,
  type HistoryEntry,
  type HistorySubject,
  joinChanges,
  useHistory,
} from './history.ts'

interface HistoryProps {
  of: HistorySubject
  /** What somebody did, behind their name: { signed: 'signed for the company' }. Others go by the event's own name. */
  words?: Readonly<Record<string, string>>
  /** What a changed column is called, where its own name won't do. */
  label?: (field: string) => string
  /** A value in the app's words; without an answer it stands as it was stored. */
  write?: (field: string, value: unknown) => string | undefined
  /** Opens a record from the history of a whole app. */
  onOpen?: (entry: HistoryEntry) => void
}

/** Who did what and when, the latest first. */
export function History({ of, words = {}, label, write, onOpen }: HistoryProps) {
  const { query, readOn } = useHistory(of)
  const now = new Date()
  const say = ({ event }: HistoryEntry) => words[event] ?? event.replaceAll('_', ' ')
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
            {joinChanges(entries, say).map((acts) => (
              <Act
                key={acts[0]!.id}
                acts={acts}
                now={now}
                words={say(acts[0]!)}
                label={label}
                write={write}
                hasTitle={!('recordId' in of)}
                onOpen={onOpen}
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

interface ActProps extends Pick<HistoryProps, 'label' | 'write' | 'onOpen'> {
  /** One entry, or changes that were made together. */
  acts: readonly HistoryEntry[]
  now: Date
  words: string
  hasTitle: boolean
}

function Act({ acts, now, words, label = labelOf, write, hasTitle, onOpen }: ActProps) {
  const { moment: writeMoment, day: writeDay, figure } = useNotation()
  const entry = acts[0]!
  const { actor_name, created_at, details } = entry
  const name = actor_name ?? 'The system'
  const records = [...new Map(acts.map((act) => [act.record_id, act])).values()]
  const named = records.slice(0, records.length > 4 ? 3 : 4)
  const message = readFilled(readObject(details).message)
  const say = (field: string, value: unknown) => write?.(field, value) ?? sayValue(value, writeDay)
  return (
    <li className="flex gap-2.5">
      <Avatar name={name} className="size-6" />
      <div className="wrap-anywhere min-w-0 flex-1">
        <p>
          <bdi className="font-medium">{name}</bdi> {words}{' '}
          {hasTitle && records.length === 1 && <RecordTitle entry={entry} onOpen={onOpen} />}
        </p>
        {records.length > 1 && (
          // As far apart as a finger needs.
          <ul className="flex flex-col gap-1.5 py-1">
            {named.map((record) => (
              <li key={record.id}>
                <RecordTitle entry={record} onOpen={onOpen} />
              </li>
            ))}
            {records.length > named.length && (
              <li className="text-muted-foreground">
                and {figure(records.length - named.length)} more
              </li>
            )}
          </ul>
        )}
        {acts.toReversed().map((act) =>
          changesIn(act).map(({ field, from, to }) => (
            <p key={`${act.id} ${field}`} className="text-muted-foreground">
              {field && label(field)}
              {/* Of long texts it is only known that they changed. */}
              {to !== undefined && (
                <>
                  {field && ': '}
                  {say(field, from)} → <span className="text-foreground">{say(field, to)}</span>
                </>
              )}
            </p>
          )),
        )}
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

function RecordTitle({ entry, onOpen }: { entry: HistoryEntry } & Pick<HistoryProps, 'onOpen'>) {
  if (!onOpen || entry.is_gone) return <span className="font-medium">{entry.record_title}</span>
  return (
    <button
      type="button"
      className="finger-room text-left font-medium hover:underline"
      onClick={() => onOpen(entry)}
    >
      {entry.record_title}
    </button>
  )
}

const labelOf = (field: string) => capitalize(field.replace(/_id$/, '').replaceAll('_', ' '))

function sayValue(value: unknown, writeDay: (day: string) => string): string {
  if (value === null || value === undefined || value === '') return 'none'
  if (typeof value === 'boolean') return value ? 'yes' : 'no'
  if (typeof value === 'object') return Array.isArray(value) ? value.join(', ') : '…'
  const text = String(value)
  return readDay(text) ? writeDay(text) : text
}
