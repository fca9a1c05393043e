import { readObject } from '#lib/read.ts'

const securityDefaults = {
  session_minutes: 480,
  reauth_for_sensitive: true,
  ip_allowlist: [] as string[],
  enforce_2fa: false,
  sso_enabled: false,
}
export type SecuritySettings = typeof securityDefaults

export const readSecuritySettings = (stored: unknown): SecuritySettings => ({
  ...securityDefaults,
  ...readObject(stored),
})

const address = /^\d{1,3}(\.\d{1,3}){3}(\/\d{1,2})?$/

/** The first thing that is wrong with the rules of access as typed, or nothing. */
export function securityMistake({
  ip_allowlist,
  session_minutes,
}: Pick<SecuritySettings, 'ip_allowlist' | 'session_minutes'>): string | undefined {
  const wrong = ip_allowlist
    .map((entry) => entry.trim())
    .find((entry) => entry && !address.test(entry))
  if (wrong) return `Invalid IP/CIDR: ${wrong}`
  if (!(session_minutes >= 5 && session_minutes <= 43200)) {
    return 'Session length must be 5–43200 minutes'
  }
}
