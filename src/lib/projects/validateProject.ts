import { readDay } from '../day.ts'
import { type FieldIssue, issuesOf } from '../fieldIssues.ts'

const isGiven = (value: unknown) => value !== null && value !== undefined

/** Given, and no number from 0 up to `most`. */
export const isWrongNumber = (value: unknown, most = Number.POSITIVE_INFINITY): boolean =>
  isGiven(value) &&
  !(typeof value === 'number' && Number.isFinite(value) && value >= 0 && value <= most)

export const isDay = (value: unknown): value is string =>
  typeof value === 'string' && value.length === 10 && readDay(value) !== undefined

interface ProjectFields {
  name?: string | null
  budget?: number | null
  default_rate?: number | null
  start_date?: string | null
  end_date?: string | null
  budget_alert_threshold?: number | null
}

export function validateProject(project: ProjectFields): FieldIssue[] {
  const name = project.name?.trim() ?? ''
  const { start_date: start, end_date: end } = project
  return issuesOf([
    [!name, 'name', 'required', 'Project name is required'],
    [name.length > 200, 'name', 'too_long', 'Project name must be 200 characters or fewer'],
    [isWrongNumber(project.budget), 'budget', 'invalid', 'Budget must be a non-negative number'],
    [
      isWrongNumber(project.default_rate),
      'default_rate',
      'invalid',
      'Default rate must be non-negative',
    ],
    [isGiven(start) && !isDay(start), 'start_date', 'invalid', 'Start date must be YYYY-MM-DD'],
    [isGiven(end) && !isDay(end), 'end_date', 'invalid', 'End date must be YYYY-MM-DD'],
    [
      isDay(start) && isDay(end) && end < start,
      'end_date',
      'before_start',
      'End date must be on or after start date',
    ],
    [
      isWrongNumber(project.budget_alert_threshold, 100),
      'budget_alert_threshold',
      'invalid',
      'Budget alert threshold must be between 0 and 100 (percent)',
    ],
  ])
}

interface ProjectMemberFields {
  project_id?: string | null
  user_id?: string | null
  hourly_rate?: number | null
  role?: string | null
}

export const validateProjectMember = (member: ProjectMemberFields): FieldIssue[] =>
  issuesOf([
    [!member.project_id, 'project_id', 'required', 'Project is required'],
    [!member.user_id, 'user_id', 'required', 'User is required'],
    [
      isWrongNumber(member.hourly_rate),
      'hourly_rate',
      'invalid',
      'Hourly rate must be non-negative',
    ],
    [(member.role?.length ?? 0) > 80, 'role', 'too_long', 'Role must be 80 characters or fewer'],
  ])
