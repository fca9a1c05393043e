/**
 * Turns each invitation's moments into calendar events, with a label and colour for each type.
 * Names and titles are looked up by id in maps built once per call. An invitation gives from none
 * to five events, which are put in one list sorted by time. The function reads nothing but its
 * arguments, so callers can memoise it on them.
 */
interface Dated {
  id: string
  candidate_id: string
  assessment_id: string
  status: string
  sent_at: string | null
  started_at: string | null
  completed_at: string | null
  expires_at: string | null
}

/**
 * The keys are also the first part of the event ids and the values of the calendar's filter chips,
 * which follow this order after "All".
 */
export const calendarTypes = {
  deadline: { label: 'Deadline', color: '#ef4444' },
  sent: { label: 'Sent', color: '#3b82f6' },
  started: { label: 'Started', color: '#f59e0b' },
  completed: { label: 'Completed', color: '#10b981' },
  expired: { label: 'Expired', color: '#6b7280' },
}
type CalendarType = keyof typeof calendarTypes

/**
 * `id` joins type and invitation, as one invitation can have several events. The calendar relies
 * on the invitation's id standing at the end.
 */
export interface CalendarEvent {
  id: string
  date: Date
  type: CalendarType
  title: string
  subtitle: string
}

/** The life of each invitation on its days, the earliest first. */
export function deriveCalendarEvents(
  invitations: readonly Dated[],
  candidates: readonly { id: string; name: string }[],
  assessments: readonly { id: string; title: string }[],
): CalendarEvent[] {
  const names = new Map(candidates.map(({ id, name }) => [id, name]))
  const titles = new Map(assessments.map(({ id, title }) => [id, title]))
  return invitations
    .flatMap((invitation) => {
      // An invitation whose candidate is not in the list is kept and shown under this name.
      const name = names.get(invitation.candidate_id) ?? 'Unknown'
      // Gives a list of one event, or an empty one if the moment is missing, so spreading the
      // results leaves no gaps.
      const event = (type: CalendarType, moment: string | null, title: string) =>
        moment
          ? [
              {
                id: `${type}-${invitation.id}`,
                date: new Date(moment),
                type,
                title,
                subtitle: titles.get(invitation.assessment_id) ?? 'Assessment',
              },
            ]
          : []
      // `expires_at` can count twice: an invitation that was sent, not started and has the status
      // "expired" gives a deadline, a sent and an expired event, the first and last at the same
      // moment.
      const { status, sent_at, started_at, completed_at, expires_at } = invitation
      return [
        ...event('deadline', expires_at, `${name} — Deadline`),
        ...event('sent', sent_at, `Invitation sent to ${name}`),
        ...event('started', started_at, `${name} started`),
        ...event('completed', completed_at, `${name} completed`),
        ...event('expired', status === 'expired' ? expires_at : null, `${name} expired`),
      ]
    })
    .sort((a, b) => a.date.getTime() - b.date.getTime())
}
