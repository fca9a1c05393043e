import type { Database } from '../database.generated.ts'
import { isObject, type JsonObject } from '../read.ts'

type Row = Database['public']['Tables']['ledgra_portal_settings']['Row']
export type PortalSettings = Omit<Row, 'id' | 'created_by' | 'created_at' | 'updated_at'>

export const portalTypes = {
  client: 'Customer',
  vendor: 'Vendor',
  accountant: 'Accountant',
} as const
export type PortalType = keyof typeof portalTypes

/** What holds while a company has said nothing. */
export const defaultPortalSettings = (companyId: string): PortalSettings => ({
  company_id: companyId,
  client_portal_enabled: false,
  vendor_portal_enabled: false,
  accountant_access_enabled: false,
  support_email: '',
  custom_message: '',
  default_locale: 'en',
  session_ttl_hours: 12,
  otp_ttl_minutes: 10,
  require_ip_binding: false,
  notify_team_emails: [],
  notify_on_estimate_response: true,
  notify_on_payment_notification: true,
  notify_on_bill_submitted: true,
  notify_on_po_acknowledged: true,
  notify_on_comment: true,
  notify_on_file_upload: false,
  notify_portal_user_on_new_invoice: true,
  notify_portal_user_on_new_estimate: true,
})

/** A whole number within its bounds; what is none becomes the lower one. */
function bounded(value: unknown, least: number, most: number): number {
  const number = Math.trunc(Number(value ?? Number.NaN))
  return Number.isFinite(number) ? Math.min(Math.max(number, least), most) : least
}

const plain = (address: string) => address.trim().toLowerCase()

export const isValidPortalEmail = (text: string): boolean =>
  /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim())

/** The settings as they are stored. */
export function normalizePortalSettings<Settings extends PortalSettings>(
  settings: Settings,
): Settings {
  const emails = settings.notify_team_emails.filter(isValidPortalEmail).map(plain)
  return {
    ...settings,
    support_email: plain(settings.support_email ?? '') || null,
    custom_message: settings.custom_message?.trim() || null,
    default_locale: ['en', 'ar', 'fr', 'es'].includes(settings.default_locale)
      ? settings.default_locale
      : 'en',
    session_ttl_hours: bounded(settings.session_ttl_hours, 1, 168),
    otp_ttl_minutes: bounded(settings.otp_ttl_minutes, 1, 60),
    notify_team_emails: [...new Set(emails)],
  }
}

export type AddedEmail =
  { ok: true; emails: string[] } | { ok: false; reason: 'invalid_email' | 'duplicate' }

export function addNotifyEmail(list: readonly string[], address: string): AddedEmail {
  if (!isValidPortalEmail(address)) return { ok: false, reason: 'invalid_email' }
  if (list.includes(plain(address))) return { ok: false, reason: 'duplicate' }
  return { ok: true, emails: [...list, plain(address)] }
}

export const removeNotifyEmail = (list: readonly string[], address: string): string[] =>
  list.filter((known) => known !== plain(address))

/** The address that an invitation mails. */
export function buildPortalAcceptLink(base: string, token: string): string {
  if (!token) throw new Error('token required')
  return `${base.replace(/\/+$/, '')}/fiscora/portal/accept/${token}`
}

export const inviteExpiryDays = (value?: unknown): number => bounded(value ?? 14, 1, 60)

interface Invite {
  accepted_at: string | null
  revoked_at: string | null
  expires_at: string
}

export const isInvitePending = (
  { accepted_at, revoked_at, expires_at }: Invite,
  now: Date,
): boolean => !accepted_at && !revoked_at && Date.parse(expires_at) > now.getTime()

const secret = ['token', 'otp', 'code', 'password', 'secret', 'session_token', 'auth_token']

/** What an entry of the access log shows: everything but what opens something. */
export function redactAccessMetadata(metadata: unknown): JsonObject | undefined {
  if (!isObject(metadata)) return undefined
  return Object.fromEntries(
    Object.entries(metadata).map(([key, value]) => [
      key,
      secret.includes(key.toLowerCase())
        ? '[redacted]'
        : isObject(value)
          ? redactAccessMetadata(value)
          : value,
    ]),
  ) as JsonObject
}
