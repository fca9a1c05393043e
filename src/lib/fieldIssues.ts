/** What is wrong with one field of a form. */
export interface FieldIssue {
  field: string
  code: string
  message: string
}

type Check = [wrong: boolean, field: string, code: string, message: string]

export const issuesOf = (checks: readonly Check[]): FieldIssue[] =>
  checks.filter(([wrong]) => wrong).map(([, field, code, message]) => ({ field, code, message }))

/** Stops a write with the first thing that is wrong. */
export function requireValid([first]: readonly FieldIssue[]): void {
  if (first) throw new Error(first.message)
}

/** What a form shows: the first message of each field under the field's name. */
export const formErrors = (
  issues: readonly { field?: string; message: string }[],
): Record<string, string> =>
  Object.fromEntries(issues.toReversed().map(({ field = '', message }) => [field, message]))
