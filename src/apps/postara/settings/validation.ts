/*
 * Checks what is entered for snippets, block patterns, the vacation responder and filters. Each
 * validator is pure and returns its messages in a fixed order, with an empty array meaning that
 * nothing was found. Callers that show one message take the first, so the order decides what
 * somebody sees.
 */
import { isEmail } from '#lib/email.ts'

/**
 * The locale is fixed, so the limit reads 20,000 on every device, like the rest of the English
 * message.
 */
const figure = (count: number) => count.toLocaleString('en-US')

interface SnippetInput {
  name: string
  subject?: string
  body: string
  existing?: readonly { id: string; name: string }[]
  ignoreId?: string
}

/** What is wrong with a snippet, in the order of its fields; nothing where it can be kept. */
export function validateSnippet({
  name,
  subject = '',
  body,
  existing = [],
  ignoreId,
}: SnippetInput): string[] {
  const called = name.trim()
  // Compared without case, so "INTRO" clashes with "Intro". Without ignoreId every existing
  // snippet is compared.
  const isTaken = existing.some(
    (each) => each.id !== ignoreId && each.name.toLowerCase() === called.toLowerCase(),
  )
  // Each check gives a message or a falsy value, and the filter drops the latter, including the
  // empty string that a blank name leaves in the last check.
  return [
    !called && 'Name is required',
    called.length > 80 && 'Name must be 80 characters or fewer',
    subject.length > 200 && 'Subject must be 200 characters or fewer',
    !body.trim()
      ? 'Body is required'
      : body.length > 20_000 && `Body must be ${figure(20_000)} characters or fewer`,
    called && isTaken && 'A snippet with that name already exists',
  ].filter((message) => typeof message === 'string' && message !== '') as string[]
}

const longestPattern = 320

/** What is wrong with a sender or domain that somebody wants to block. */
export function validateBlockPattern(pattern: string, type: 'email' | 'domain'): string[] {
  const plain = pattern.trim().toLowerCase()
  if (!plain) return ['Pattern is required']
  const domain = plain.replace(/^@/, '')
  return [
    ...(plain.length > longestPattern
      ? [`Pattern must be ${longestPattern} characters or fewer`]
      : []),
    ...(type === 'email' && !isEmail(plain) ? ['Enter a valid email address'] : []),
    ...(type === 'domain' && !/^([a-z0-9]([a-z0-9-]*[a-z0-9])?\.)+[a-z]{2,}$/.test(domain)
      ? ['Enter a valid domain (e.g. example.com)']
      : []),
  ]
}

interface VacationInput {
  body_html: string
  subject: string
  starts_at: string
  ends_at: string
  throttle_per_sender_hours: number
}

export function validateVacationResponder({
  body_html,
  subject,
  starts_at,
  ends_at,
  throttle_per_sender_hours,
}: VacationInput): string[] {
  // An empty date parses to NaN, and comparing with NaN is false, so a missing start or end never
  // counts as a wrong order.
  const [start, end] = [Date.parse(starts_at), Date.parse(ends_at)]
  return [
    ...(body_html.trim() ? [] : ['Message body is required']),
    ...(body_html.length > 20_000 ? ['Message body must be 20,000 characters or fewer'] : []),
    ...(subject.length > 200 ? ['Subject must be 200 characters or fewer'] : []),
    ...(end < start ? ['End date must be after start date'] : []),
    ...(throttle_per_sender_hours < 0 || throttle_per_sender_hours > 8760
      ? ['Throttle must be between 0 and 8760 hours']
      : []),
  ]
}

export interface FilterAction {
  type: string
  value?: string
}
export interface FilterCondition {
  field: string
  operator: string
  value: string
}

const longestName = 100
const longestValue = 500

/** What is wrong with a filter; conditions that say nothing don't count. */
export function validateFilter({
  name,
  conditions,
  actions,
}: {
  name: string
  conditions: readonly FilterCondition[]
  actions: readonly FilterAction[]
}): string[] {
  const called = name.trim()
  // The optional call lets a condition pass through here without a value, though the type requires
  // one.
  const said = conditions.filter(({ value }) => value?.trim())
  // Finds the first incomplete action only, so at most one such message is given.
  const lacking = actions.find(
    ({ type, value }) => (type === 'label' || type === 'forward') && !value?.trim(),
  )
  return [
    ...(called ? [] : ['Filter name is required']),
    ...(called.length > longestName ? [`Name must be ${longestName} characters or fewer`] : []),
    ...(said.length > 0 ? [] : ['Add at least one condition']),
    ...(said.some(({ value }) => value.length > longestValue)
      ? [`Condition value must be ${longestValue} characters or fewer`]
      : []),
    ...(actions.length > 0 ? [] : ['Add at least one action']),
    ...(lacking
      ? [
          lacking.type === 'label'
            ? 'Label action needs a label name'
            : 'Forward action needs an address',
        ]
      : []),
  ]
}
