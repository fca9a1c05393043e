import type { ReactNode } from 'react'
import type { Row } from '#core/data/client.ts'

type Activity = Pick<Row<'assistra_ticket_activity'>, 'activity_type' | 'old_value' | 'new_value'>

const Value = ({ children }: { children: ReactNode }) => (
  <strong className="font-medium text-foreground">{children}</strong>
)

/** What somebody did with a ticket, behind their name. */
export function ActivitySentence({ activity }: { activity: Activity }) {
  const { activity_type, old_value, new_value } = activity
  switch (activity_type) {
    case 'status_change':
    case 'priority_change':
      return (
        <>
          changed {activity_type === 'status_change' ? 'status' : 'priority'} from{' '}
          <Value>{old_value}</Value> → <Value>{new_value}</Value>
        </>
      )
    case 'assignment':
      return (
        <>
          assigned ticket to <Value>{new_value}</Value>
        </>
      )
    case 'tag_added':
      return (
        <>
          added tag <Value>{new_value}</Value>
        </>
      )
    case 'tag_removed':
      return (
        <>
          removed tag <Value>{old_value}</Value>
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
    default:
      return activity_type.replaceAll('_', ' ')
  }
}
