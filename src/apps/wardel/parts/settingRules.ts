/*
 * Keeps, for each group of settings, the values proposed before anybody saves and the check that
 * finds mistakes by field. The panels use a rule through useSetting, and mistakeIn applies the
 * same rules to entries of a settings file. There the proposal has a second use: its types are the
 * pattern that a value from outside is held against. Changing the type of a proposed value
 * therefore changes which files are accepted.
 */
import { defaultThemeId, themePresets, usualBrandColors } from '#core/theme/themePresets.ts'
import type { FormErrors } from '#core/ui/Form.tsx'
import { isEmail } from '#lib/email.ts'
import { isObject } from '#lib/read.ts'
import { mailEvents } from '../mail/mailKinds.ts'

export interface SettingRule<T extends object> {
  /** What is proposed while nobody has saved it. */
  proposal: T
  /** What is wrong with the values, by field. */
  check: (values: T) => FormErrors
}
/**
 * Returns its arguments as they are; it exists so that T is inferred from the proposal and the
 * check gets typed values.
 */
const rule = <T extends object>(proposal: T, check: SettingRule<T>['check']): SettingRule<T> => ({
  proposal,
  check,
})

/**
 * Numbers are kept as typed text, so this tests the text: one to nine digits, and no less than
 * least. '72' passes, while '12.5', '-3' and an empty field do not; with a least of 6, '5' fails
 * too.
 */
const wholeNumber = (text: string, least = 1) =>
  /^\d{1,9}$/.test(text) && Number(text) >= least
    ? undefined
    : `Enter a whole number from ${least} up.`

const address = /^(\d{1,3}(\.\d{1,3}){3}|[\da-f:]+:[\da-f:.]*)(\/\d{1,3})?$/i
/**
 * Blank lines are still in the list while somebody types, and must not count as wrong addresses.
 */
const cleaned = (list: readonly string[]) => list.map((line) => line.trim()).filter(Boolean)
/**
 * Names the first line that doesn't match, or gives undefined when all do.
 */
const wrongAddress = (list: readonly string[]) => {
  const wrong = cleaned(list).find((line) => !address.test(line))
  return wrong && `“${wrong}” is no IP address.`
}

/** The settings of the suite as its panels know them, whether they are typed there or come back from a file. */
export const settingRules = {
  ai: rule(
    { monthly_usd_cap: 20, hard_block: true, soft_warn_pct: 80 },
    ({ monthly_usd_cap: cap, soft_warn_pct: warn }) => ({
      monthly_usd_cap: cap >= 0 ? undefined : 'The monthly limit is an amount from 0 up.',
      soft_warn_pct: warn >= 0 && warn <= 100 ? undefined : 'Warnings begin from 0 to 100%.',
    }),
  ),
  mail_settings: rule(
    {
      senderName: 'Orvane',
      replyTo: 'no-reply@orvane.example',
      rateLimitPerHour: '100',
      blocklist: [] as string[],
      notifEvents: mailEvents.map(({ id, isOn }) => ({ id, enabled: isOn })),
    },
    ({ replyTo, rateLimitPerHour }) => ({
      replyTo: !replyTo || isEmail(replyTo) ? undefined : 'This is no e-mail address.',
      rateLimitPerHour: wholeNumber(rateLimitPerHour),
    }),
  ),
  theme_settings: rule(
    {
      defaultThemeId,
      allowUserChoice: true,
      enabledThemes: themePresets.map(({ id }) => id),
      brandName: 'Orvane',
      brandTagline: '',
      customCss: '',
      brandColors: usualBrandColors,
    },
    ({ brandName }) => ({
      brandName: brandName.trim() ? undefined : 'The suite needs a name.',
    }),
  ),
  storage_settings: rule(
    {
      maxUploadSizeMB: '10',
      userQuotaMB: '500',
      allowedTypes: 'image/*,application/pdf,.docx,.xlsx,.pptx',
    },
    ({ maxUploadSizeMB, userQuotaMB }) => ({
      maxUploadSizeMB: wholeNumber(maxUploadSizeMB),
      userQuotaMB: wholeNumber(userQuotaMB),
    }),
  ),
  system_settings: rule(
    {
      webhooks: [] as string[],
      apiRateLimit: '1000',
      maintenanceMessage: "We're performing scheduled maintenance. Please check back soon.",
    },
    ({ apiRateLimit }) => ({ apiRateLimit: wholeNumber(apiRateLimit) }),
  ),
  security_settings: rule(
    {
      minPasswordLength: '8',
      requireUppercase: true,
      requireNumbers: true,
      requireSpecialChars: false,
      maxSessionHours: '72',
      maxConcurrentSessions: '5',
      require2FA: false,
      exportAdminOnly: false,
      ipAllowlist: [] as string[],
      ipBlocklist: ['192.0.2.1'],
    },
    (values) => ({
      minPasswordLength:
        wholeNumber(values.minPasswordLength, 6) ??
        (Number(values.minPasswordLength) > 100 ? 'Enter 100 at most.' : undefined),
      maxSessionHours: wholeNumber(values.maxSessionHours),
      maxConcurrentSessions: wholeNumber(values.maxConcurrentSessions),
      ipAllowlist: wrongAddress(values.ipAllowlist),
      ipBlocklist: wrongAddress(values.ipBlocklist),
    }),
  ),
}

/** Whether a value is of the kind that is usual there, and so is whatever it holds. What is missing is proposed. */
function hasForm(given: unknown, usual: unknown): boolean {
  // Only the first proposed entry serves as the example. For notifEvents that is an object with id
  // and enabled, so [{ id: 'welcome' }] passes and [null] does not. An empty list passes.
  if (Array.isArray(usual)) {
    // Without an example, it is a list of texts.
    return Array.isArray(given) && given.every((each) => hasForm(each, usual[0] ?? ''))
  }
  // Plain values need the same type, without conversion: '30' is refused where 20 is proposed.
  if (!isObject(usual)) return typeof given === typeof usual
  // Goes through the proposed names, so additional ones in the given object are not looked at.
  // Only undefined counts as missing; a null is compared and fails against a text or number.
  return (
    isObject(given) &&
    Object.entries(usual).every(
      ([name, value]) => given[name] === undefined || hasForm(given[name], value),
    )
  )
}

/** What is wrong with one entry of a settings file. What no panel knows passes. */
export function mistakeIn(entry: unknown): string | undefined {
  // Object.hasOwn keeps inherited names such as 'toString' from being taken for a rule.
  if (!isObject(entry) || !Object.hasOwn(settingRules, String(entry.key))) return undefined
  const { key, value } = entry as { key: keyof typeof settingRules; value: unknown }
  const { proposal, check } = settingRules[key] as SettingRule<object>
  // The form has to be settled before check runs, because a check relies on the types:
  // brandName.trim() would throw on a number.
  if (!isObject(value) || !hasForm(value, proposal))
    return `“${key}” has another form than it should.`
  // The proposal fills the gaps, so a check sees all its fields. { monthly_usd_cap: -5 } is
  // checked together with the proposed soft_warn_pct of 80, and only the first mistake found is
  // reported.
  const mistake = Object.values(check({ ...proposal, ...value })).find(Boolean)
  return mistake && `“${key}”: ${mistake}`
}
