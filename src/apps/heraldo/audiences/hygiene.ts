/**
 * Looks through a list of readers for what speaks against mailing them, and rates the list as a
 * whole. scanReaders first gathers the ids of each address over the entire list and only then has
 * issuesOf judge reader by reader, since a duplicate shows only beside the others. It works on the
 * given readers and time alone and changes neither.
 */
const day = 86_400_000

export interface ScannedReader {
  id: string
  email: string
  engagement_score: number | null
  created_at: string
  unsubscribed_at: string | null
  bounce_type: string | null
  /** False for those who have had no time to show how they read. */
  is_judged?: boolean
}

export type HygieneType = 'invalid' | 'role_based' | 'risky' | 'inactive' | 'duplicate'

export interface HygieneIssue {
  type: HygieneType
  label: string
  detail: string
}

const valid = /^[^\s@]+@[^\s@]+\.[^\s@.]{2,}$/

const roles =
  'abuse,admin,billing,contact,help,hello,hr,info,jobs,mail,marketing,newsletter,no-reply,noreply,office,postmaster,sales,security,service,spam,support,team,webmaster'.split(
    ',',
  )

const disposable = new Set(
  '10minutemail.com,dispostable.com,fakeinbox.com,getnada.com,guerrillamail.com,maildrop.cc,mailinator.com,mintemail.com,sharklasers.com,temp-mail.org,tempmail.com,throwawaymail.com,trashmail.com,yopmail.com'.split(
    ',',
  ),
)

/** The addresses that should not be mailed, each with what speaks against it. */
export function scanReaders(readers: readonly ScannedReader[], now = Date.now()) {
  // The ids keep the order of the list, which decides who counts as the original among equal
  // addresses: the first.
  const byEmail = new Map<string, string[]>()
  for (const { id, email } of readers) {
    const key = email.toLowerCase()
    byEmail.set(key, [...(byEmail.get(key) ?? []), id])
  }
  const counts: Record<HygieneType, number> = {
    invalid: 0,
    role_based: 0,
    risky: 0,
    inactive: 0,
    duplicate: 0,
  }
  const results = readers.flatMap((reader) => {
    const issues = issuesOf(reader, byEmail.get(reader.email.toLowerCase()) ?? [], now)
    // Counts issues, not readers: a malformed address that has also hard-bounced adds 2 to
    // invalid.
    for (const { type } of issues) counts[type] += 1
    return issues.length ? [{ email: reader.email, subscriber_id: reader.id, issues }] : []
  })
  return { total: readers.length, counts, results }
}

function issuesOf(reader: ScannedReader, sameEmail: string[], now: number): HygieneIssue[] {
  const [local = '', domain = ''] = reader.email.toLowerCase().split('@')
  // Whole days, so the limit of 180 is passed from day 181 on. An unreadable date gives NaN, which
  // is never above the limit.
  const days = Math.floor((now - Date.parse(reader.created_at)) / day)
  // Every check runs, so one reader can have several issues. "info.berlin" counts as the role
  // info, while "informer" doesn't, as a dot must follow. A missing score counts as 0, and a
  // missing is_judged as judged.
  const issues: (HygieneIssue | false)[] = [
    !valid.test(reader.email) && {
      type: 'invalid',
      label: 'Invalid format',
      detail: 'Email does not match a valid pattern',
    },
    roles.some((role) => local === role || local.startsWith(`${role}.`)) && {
      type: 'role_based',
      label: 'Role-based address',
      detail: `"${local}@" is typically a shared mailbox`,
    },
    disposable.has(domain) && {
      type: 'risky',
      label: 'Disposable domain',
      detail: `${domain} is a known disposable email provider`,
    },
    days > 180 &&
      (reader.engagement_score ?? 0) < 5 &&
      !reader.unsubscribed_at &&
      reader.is_judged !== false && {
        type: 'inactive',
        label: 'Inactive 180d+',
        detail: `Subscribed ${days} days ago with near-zero engagement`,
      },
    reader.bounce_type === 'hard' && {
      type: 'invalid',
      label: 'Hard bounced',
      detail: 'This address has hard-bounced and is undeliverable',
    },
    sameEmail.length > 1 &&
      sameEmail[0] !== reader.id && {
        type: 'duplicate',
        label: 'Duplicate email',
        detail: `Found ${sameEmail.length} entries for this address`,
      },
  ]
  return issues.filter((issue) => issue !== false)
}

/** From 0 to 100: how much of a list is free of trouble. */
export const scanScore = (total: number, issues: number): number =>
  total === 0 ? 100 : Math.max(0, Math.round(((total - issues) / total) * 100))
