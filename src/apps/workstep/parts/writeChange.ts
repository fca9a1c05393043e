import { formatChangeValue } from '#lib/tasks/changeTexts.ts'

/** A value from a task's history. People and sections stand there under their names of that day. */
export const writeChange = (field: string, value: unknown): string =>
  field === 'assignee_id' && !value
    ? 'Unassigned'
    : formatChangeValue(field, value ? String(value) : null, (_field, name) => name)
