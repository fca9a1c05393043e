import { type FieldIssue, issuesOf } from '../fieldIssues.ts'
import { exactSum } from '../number.ts'
import { isDay, isWrongNumber } from './validateProject.ts'

interface TimeEntryFields {
  project_id?: string | null
  user_id?: string | null
  date?: string | null
  hours?: number | null
  rate?: number | null
  description?: string | null
}

export function validateTimeEntry(entry: TimeEntryFields): FieldIssue[] {
  const hours = entry.hours ?? Number.NaN
  const isPositive = Number.isFinite(hours) && hours > 0
  return issuesOf([
    [!entry.project_id, 'project_id', 'required', 'Project is required'],
    [!entry.user_id, 'user_id', 'required', 'User is required'],
    [!isDay(entry.date), 'date', 'invalid', 'Date must be YYYY-MM-DD'],
    [!isPositive, 'hours', 'invalid', 'Hours must be greater than zero'],
    [isPositive && hours > 24, 'hours', 'out_of_range', 'Hours per entry cannot exceed 24'],
    [isWrongNumber(entry.rate), 'rate', 'invalid', 'Rate must be non-negative'],
    [
      (entry.description?.length ?? 0) > 1000,
      'description',
      'too_long',
      'Description must be 1000 characters or fewer',
    ],
  ])
}

interface LockableEntry {
  invoice_id: string | null
  approval_status: string
}

/** Hours that were billed, or that an approver has, stay as they are. */
export const isLocked = ({ invoice_id, approval_status }: LockableEntry): boolean =>
  invoice_id !== null || approval_status === 'pending' || approval_status === 'approved'

interface CountedEntry {
  hours: number
  rate: number
  is_billable: boolean
}

export function summarizeTime(entries: readonly CountedEntry[]) {
  const billable = entries.filter(({ is_billable }) => is_billable)
  return {
    totalHours: exactSum(entries.map(({ hours }) => hours)),
    billableHours: exactSum(billable.map(({ hours }) => hours)),
    totalValue: exactSum(billable.map(({ hours, rate }) => hours * rate)),
  }
}
