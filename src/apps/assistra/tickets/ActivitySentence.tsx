/*
 * Turns one history entry into the words that follow the actor's name. The old and new values are
 * read from the entry's details first, and the event then decides which of them the sentence uses.
 */
import type { ReactNode } from 'react'
import type { HistoryEntry } from '#core/history/history.ts'
import { readObject, readText } from '#lib/read.ts'

const Value = ({ children }: { children: ReactNode }) => (
  <strong className="font-medium text-foreground">{children}</strong>
)

/** What somebody did with a ticket, behind their name. */
export function ActivitySentence({ entry }: { entry: HistoryEntry }) {
  const { event, details } = entry
  const { from, to } = readObject(details)
  const before = readText(from, '')
  const after = readText(to, '')
  switch (event) {
    // Both changes share one sentence and differ in a single word: a priority_change from low to
    // high reads "changed priority from low → high".
    case 'status_change':
    case 'priority_change':
      return (
        <>
          changed {event === 'status_change' ? 'status' : 'priority'} from <Value>{before}</Value> →{' '}
          <Value>{after}</Value>
        </>
      )
    case 'assignment':
      return (
        <>
          assigned ticket to <Value>{after}</Value>
        </>
      )
    case 'tag_added':
      return (
        <>
          added tag <Value>{after}</Value>
        </>
      )
    // A removed tag is found on the old side, an added one on the new side.
    case 'tag_removed':
      return (
        <>
          removed tag <Value>{before}</Value>
        </>
      )
    case 'created':
      return 'created this ticket'
    case 'note':
      return 'added an internal note'
    case 'resolved':
      return <span className="text-success">resolved this ticket</span>
    case 'reopened':
      return <span className="text-warning">reopened this ticket</span>
    case 'merged':
      return 'merged this ticket'
    case 'spam_flagged':
      return <span className="text-destructive">flagged this ticket as spam</span>
    // An event without its own sentence still reads as words: "due_date_set" becomes "due date
    // set".
    default:
      return event.replaceAll('_', ' ')
  }
}
