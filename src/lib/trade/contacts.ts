import { isEmail } from '../email.ts'
import { amountText } from '../money.ts'
import { roundTo, sum, toNumber } from '../number.ts'

export const contactTypes = ['customer', 'vendor', 'both'] as const

/** What the rules need to know of a contact. */
export interface CheckedContact {
  id?: string
  name?: string | null
  email?: string | null
  phone?: string | null
  contact_type?: string | null
  payment_terms?: number | null
  credit_limit?: number | string | null
  currency?: string | null
}

interface ContactIssue {
  code: string
  message: string
  field: string
}

const key = (text: string | null | undefined) => text?.trim().toLowerCase() ?? ''
const isPhone = (text: string) => /^\+?[\d\s().\-/]{4,25}(\s*(x|ext\.?)\s*\d+)?$/i.test(text)

/** Everything that is wrong with a contact, in the order of its fields. */
export function validateContact(
  contact: CheckedContact,
  others: readonly CheckedContact[] = [],
  editedId?: string,
): ContactIssue[] {
  const name = contact.name?.trim() ?? ''
  const [email, phone] = [key(contact.email), contact.phone?.trim() ?? '']
  const { payment_terms: terms, credit_limit: limit, currency, contact_type: type } = contact
  const rest = others.filter(({ id }) => !editedId || id !== editedId)
  const sameName = name && rest.find((other) => key(other.name) === key(name))
  const sameEmail = email && rest.find((other) => key(other.email) === email)
  const checks: [wrong: unknown, code: string, field: string, message: string][] = [
    [!name, 'missing_name', 'name', 'Name is required'],
    [name.length > 120, 'name_too_long', 'name', 'Name must be ≤ 120 characters'],
    [email && !isEmail(email), 'invalid_email', 'email', 'Email format is invalid'],
    [phone && !isPhone(phone), 'invalid_phone', 'phone', 'Phone format is invalid'],
    [
      type && !(contactTypes as readonly string[]).includes(type),
      'invalid_type',
      'contact_type',
      `Type must be one of ${contactTypes.join(', ')}`,
    ],
    [
      terms !== null && terms !== undefined && !(terms >= 0 && terms <= 365),
      'invalid_payment_terms',
      'payment_terms',
      'Payment terms must be 0-365 days',
    ],
    [
      limit !== null &&
        limit !== undefined &&
        limit !== '' &&
        !(Number(limit) >= 0 && Number.isFinite(Number(limit))),
      'invalid_credit_limit',
      'credit_limit',
      'Credit limit must be a non-negative number',
    ],
    [
      currency && !/^[A-Z]{3}$/.test(currency.trim().toUpperCase()),
      'invalid_currency',
      'currency',
      'Currency must be a 3-letter ISO code',
    ],
    [
      sameName,
      'duplicate_name',
      'name',
      `A contact named "${sameName ? sameName.name : ''}" already exists`,
    ],
    [
      sameEmail,
      'duplicate_email',
      'email',
      `Email already used by "${sameEmail ? sameEmail.name : ''}"`,
    ],
  ]
  return checks
    .filter(([wrong]) => wrong)
    .map(([, code, field, message]) => ({ code, field, message }))
}

interface ListedContact {
  id: string
  contact_type: string
  is_active: boolean
  outstanding_balance: number
  parent_contact_id: string | null
  credit_limit: number | null
}

type ArchiveCheck =
  | { ok: true }
  | { ok: false; reason: 'already_archived' }
  | { ok: false; reason: 'outstanding_balance'; outstandingBalance: number }
  | { ok: false; reason: 'has_children'; childCount: number }

/** Someone who owes us, or whom we owe, stays among the contacts. */
export function canArchiveContact(
  contact: ListedContact,
  contacts: readonly ListedContact[],
): ArchiveCheck {
  if (!contact.is_active) return { ok: false, reason: 'already_archived' }
  const outstandingBalance = toNumber(contact.outstanding_balance)
  if (Math.abs(outstandingBalance) > 0.005) {
    return { ok: false, reason: 'outstanding_balance', outstandingBalance }
  }
  const childCount = contacts.filter(
    ({ parent_contact_id, is_active }) => is_active && parent_contact_id === contact.id,
  ).length
  return childCount > 0 ? { ok: false, reason: 'has_children', childCount } : { ok: true }
}

export function describeArchiveCheck(check: ArchiveCheck): string {
  if (check.ok) return 'Ready to archive'
  switch (check.reason) {
    case 'already_archived':
      return 'Contact is already archived'
    case 'outstanding_balance':
      return `Outstanding balance of ${amountText(check.outstandingBalance)} — settle first`
    case 'has_children':
      return `Has ${check.childCount} active sub-contact(s) — archive or reparent first`
  }
}

interface MergedContact extends ListedContact {
  email: string | null
  phone: string | null
  company_name: string | null
  tags: string[] | null
}

type MergePlan =
  | {
      ok: false
      reason: 'same_contact' | 'source_not_found' | 'target_not_found' | 'type_mismatch'
    }
  | {
      ok: true
      combinedBalance: number
      mergedTags: string[]
      /** What the target lacks and takes over. */
      keptFields: { email?: string; phone?: string; company_name?: string }
    }

/** What becomes of two contacts when the first is merged into the second. It changes nothing. */
export function planContactMerge(
  sourceId: string,
  targetId: string,
  contacts: readonly MergedContact[],
): MergePlan {
  if (sourceId === targetId) return { ok: false, reason: 'same_contact' }
  const source = contacts.find(({ id }) => id === sourceId)
  if (!source) return { ok: false, reason: 'source_not_found' }
  const target = contacts.find(({ id }) => id === targetId)
  if (!target) return { ok: false, reason: 'target_not_found' }
  const types = [source.contact_type, target.contact_type]
  if (types[0] !== types[1] && !types.includes('both'))
    return { ok: false, reason: 'type_mismatch' }
  const missing = (['email', 'phone', 'company_name'] as const).filter(
    (field) => !target[field]?.trim() && source[field]?.trim(),
  )
  return {
    ok: true,
    combinedBalance: roundTo(
      toNumber(source.outstanding_balance) + toNumber(target.outstanding_balance),
      2,
    ),
    mergedTags: [...new Set([...(target.tags ?? []), ...(source.tags ?? [])])].filter((tag) =>
      tag.trim(),
    ),
    keptFields: Object.fromEntries(missing.map((field) => [field, String(source[field])])),
  }
}

export function summarizeContacts(contacts: readonly ListedContact[]) {
  const count = (test: (contact: ListedContact) => boolean) => contacts.filter(test).length
  const active = count(({ is_active }) => is_active)
  return {
    total: contacts.length,
    active,
    archived: contacts.length - active,
    customers: count(({ contact_type }) => contact_type !== 'vendor'),
    vendors: count(({ contact_type }) => contact_type !== 'customer'),
    totalOutstanding: roundTo(
      sum(contacts.map(({ outstanding_balance }) => toNumber(outstanding_balance))),
      2,
    ),
    overCreditLimit: count(
      ({ credit_limit, outstanding_balance }) =>
        (credit_limit ?? 0) > 0 && outstanding_balance > credit_limit!,
    ),
  }
}
