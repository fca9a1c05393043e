/** What a candidate's profile shows of one invitation and its result. */
export interface AssessmentHistoryEntry {
  id: string
  assessmentTitle: string
  status: string
  sentAt?: string | null
  startedAt?: string | null
  completedAt?: string | null
  expiresAt?: string | null
  score?: number | null
  passed?: boolean | null
  totalScore?: number
  maxScore?: number
  tabSwitches: number
}

export interface ActivityEvent {
  id: string
  type: 'sent' | 'started' | 'flagged' | 'completed' | 'passed' | 'failed' | 'expired'
  label: string
  description: string
  timestamp: string
  meta?: string
}

/**
 * The order of the add calls counts: the sort in activityOf is stable, so events with the same
 * timestamp keep it. That puts the flag after the start, whose time it shares, and the result
 * after the completion.
 */
function eventsOf(entry: AssessmentHistoryEntry): ActivityEvent[] {
  const { id, assessmentTitle: title, status, score, passed, tabSwitches } = entry
  const { sentAt, startedAt, completedAt, expiresAt } = entry
  const events: ActivityEvent[] = []
  const add = (
    type: ActivityEvent['type'],
    label: string,
    timestamp: string | null | undefined,
    values: Partial<ActivityEvent> = {},
  ) => {
    // A step that never happened has a null, missing or empty time and gives no event, which also
    // keeps those values out of Date.parse in the sort.
    if (!timestamp) return
    // Both outcomes share one suffix, so entry "i" has the event id "i-result" whether it passed
    // or failed.
    const suffix = type === 'passed' || type === 'failed' ? 'result' : type
    // The values come last in the spread, so a description given there replaces the title.
    events.push({ id: `${id}-${suffix}`, type, label, description: title, timestamp, ...values })
  }
  // A score of 0 is a score; a plain truth test would drop it.
  const hasScore = score !== undefined && score !== null
  add('sent', 'Invitation Sent', sentAt)
  add('started', 'Assessment Started', startedAt)
  if (tabSwitches > 0) {
    const description = `${tabSwitches} tab switch${tabSwitches === 1 ? '' : 'es'} detected`
    // A flag has no time of its own and stands at the start.
    add('flagged', 'Proctoring Flag', startedAt, { description, meta: title })
  }
  if (status === 'completed') {
    add('completed', 'Assessment Completed', completedAt, {
      ...(hasScore && { meta: `Score: ${score}%` }),
    })
  }
  if (typeof passed === 'boolean') {
    const description = `${title} — ${score}%`
    add(passed ? 'passed' : 'failed', passed ? 'Passed' : 'Failed', completedAt, { description })
  }
  if (status === 'expired') add('expired', 'Invitation Expired', expiresAt)
  return events
}

/** The oldest first. Events of one moment stay in the order in which they belong. */
export const activityOf = (history: readonly AssessmentHistoryEntry[]): ActivityEvent[] =>
  history.flatMap(eventsOf).sort((a, b) => Date.parse(a.timestamp) - Date.parse(b.timestamp))
