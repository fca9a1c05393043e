export const suppressionReasons: Record<string, string> = {
  manual: 'Added by hand',
  unsubscribed: 'Unsubscribed',
  complaint: 'Reported as spam',
  hard_bounce: 'Doesn’t exist',
  legal: 'Asked to be forgotten',
}

/** Addresses or domains as they were pasted, each once. */
export const readEntries = (text: string): string[] => [
  ...new Set(text.split(/[\n,;]+/).flatMap((value) => value.trim().toLowerCase() || [])),
]

interface Entry {
  entry_type: string
  value: string
  reason: string
  created_at: string
}

const roles = /^(info|admin|support|sales|noreply|webmaster)@/

/** What the list as a whole has to say. */
export function suppressionInsights(entries: readonly Entry[], now = Date.now()): string[] {
  const count = (holds: (entry: Entry) => boolean) => entries.filter(holds).length
  const bounces = count(({ reason }) => reason === 'hard_bounce')
  const complaints = count(({ reason }) => reason === 'complaint')
  const domains = count(({ entry_type }) => entry_type === 'domain')
  const shared = count(({ entry_type, value }) => entry_type === 'email' && roles.test(value))
  const fresh = count(({ created_at }) => now - Date.parse(created_at) < 7 * 86_400_000)
  const notes = [
    bounces > 10 &&
      `${bounces} hard bounce suppressions — consider reviewing your list acquisition sources.`,
    complaints > 5 &&
      `${complaints} complaint-based suppressions detected. Review content and frequency to reduce complaints.`,
    domains > 0 && `${domains} domain(s) blocked — all emails to these domains will be suppressed.`,
    shared > 0 && `${shared} role-based addresses suppressed — good practice for deliverability.`,
    fresh > 20 && `${fresh} entries added in the last 7 days — monitor for unusual patterns.`,
  ].filter((note) => note !== false)
  return notes.length ? notes : ['Suppression list is well-maintained. No issues detected.']
}
