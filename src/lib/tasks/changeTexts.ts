/*
 * Turns one field and its stored text from a task's history into words for a reader. An unknown
 * field keeps its own name and its value unchanged, so new fields still show without an entry
 * here.
 */
import { dayOf } from '#lib/day.ts'
import { writePageDay } from '#lib/pageNotation.ts'
import { capitalize } from '#lib/text.ts'

const labels: Record<string, string | undefined> = {
  title: 'Title',
  status: 'Status',
  priority: 'Priority',
  assignee_id: 'Assignee',
  section_id: 'Section',
  due_date: 'Due date',
  start_date: 'Start date',
  estimated_hours: 'Estimate',
  is_completed: 'Completion',
  description: 'Description',
}

export const fieldLabel = (field: string): string => labels[field] ?? field

/** A value from a task's history in words. `nameOf` knows people and sections by their ids. */
export function formatChangeValue(
  field: string,
  value: string | null,
  nameOf?: (field: string, id: string) => string | undefined,
): string {
  // Null and empty end here, before the switch, so that a missing is_completed reads "none" and
  // not "Incomplete".
  if (!value) return 'none'
  switch (field) {
    case 'is_completed':
      return value === 'true' ? 'Complete' : 'Incomplete'
    case 'priority':
      return capitalize(value)
    case 'status':
      return value.split('_').map(capitalize).join(' ')
    case 'due_date':
    case 'start_date': {
      // A bare "2024-03-04" would be parsed as midnight UTC, still 3 March west of Greenwich; with
      // T00:00 it is local midnight.
      const date = new Date(value.length === 10 ? `${value}T00:00` : value)
      return Number.isNaN(date.getTime()) ? value : writePageDay(dayOf(date))
    }
    case 'estimated_hours':
      return `${value}h`
    case 'description':
      return '(updated)'
    case 'assignee_id':
    case 'section_id':
      return nameOf?.(field, value) ?? `${value.slice(0, 8)}…`
    default:
      return value
  }
}
