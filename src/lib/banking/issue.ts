/** One finding of a check, with the field of the form that it is about. */
export interface BankIssue {
  code: string
  message: string
  field?: string
}

/** A check: whether it fails, and what it then says. */
export type Check = readonly [fails: unknown, code: string, message: string, field?: string]

export const failing = (checks: readonly Check[]): BankIssue[] =>
  checks.flatMap(([fails, code, message, field]) =>
    fails ? [{ code, message, ...(field && { field }) }] : [],
  )

/** The number that was given, or nothing where none can be read. */
export function amountOf(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}
