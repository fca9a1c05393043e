import type { ValidationIssue } from './issue.ts'

export interface DimensionInput {
  id?: string
  code: string | null
  name: string | null
}

export const normalizeCode = (code: string | null | undefined): string =>
  (code ?? '').trim().toUpperCase()

export const dimensionLabel = ({ code, name }: { code: string; name: string }): string =>
  `${code} · ${name}`

/** What keeps a class, cost centre or location from being saved beside the others of its list. */
export function validateDimensionInput(
  value: DimensionInput,
  existing: readonly DimensionInput[],
): ValidationIssue[] {
  const issues: ValidationIssue[] = []
  const add = (code: string, message: string) => issues.push({ code, message })
  const code = normalizeCode(value.code)
  const name = (value.name ?? '').trim()
  if (!code) add('missing_code', 'Code is required.')
  else if (!/^[A-Z0-9_-]{1,20}$/.test(code)) {
    add(
      'invalid_code',
      'Code may only contain letters, numbers, dashes and underscores (max 20 chars).',
    )
  }
  if (!name) add('missing_name', 'Name is required.')
  else if (name.length > 80) add('name_too_long', 'Name must be 80 characters or fewer.')
  const twin =
    code && existing.find((other) => other.id !== value.id && normalizeCode(other.code) === code)
  if (twin) add('duplicate_code', `Code "${code}" is already used by "${twin.name}".`)
  return issues
}
