/*
 * Holds the settings that this device keeps for new forms, and the entry by which the settings
 * screen offers them. Stored values pass through readAppSettings, which brings them into a known
 * shape. Both the panel and startOfForms rely on that, so neither has to check for missing keys.
 */
import { SlidersHorizontal } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { readStored } from '#core/frame/useStoredValue.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { readObject, readText } from '#lib/read.ts'

export const storageKey = 'inquira-settings'

/** In the order in which they are written. */
export const usualSettings = {
  language: 'en',
  timezone: '',
  notificationRecipients: '',
  dailyDigest: false,
  weeklyReport: false,
  errorAlerts: false,
  slackNotify: false,
  requireAuth: false,
  captchaEnabled: false,
  ipRestriction: false,
  gdprCompliant: false,
  dataRetention: '',
  encryptResponses: false,
  passwordProtected: false,
  webhookEnabled: false,
  apiAccess: false,
  metaPixel: '',
  googleAnalytics: '',
  customCss: '',
}
export type InquiraAppSettings = typeof usualSettings

/**
 * The result has exactly the keys of usualSettings, in their order. Unknown stored keys are
 * dropped, and a value of another type gives way to the usual one: a stored dailyDigest of 'yes'
 * becomes false.
 */
export function readAppSettings(stored: unknown = readStored(storageKey)): InquiraAppSettings {
  const known = readObject(stored)
  const entries = Object.entries(usualSettings).map(([key, usual]) => [
    key,
    typeof known[key] === typeof usual ? known[key] : usual,
  ])
  return Object.fromEntries(entries)
}

/** What a new form begins with on this device. */
export function startOfForms() {
  const { language, notificationRecipients, dataRetention } = readAppSettings()
  // Retention is kept as text: '90' becomes retentionDays 90. Text that is no number gives NaN,
  // which fails the comparison below, so the key is left out altogether.
  const days = Number(readText(dataRetention, ''))
  return {
    language,
    settings: {
      ...(notificationRecipients.trim() && { submissionAlertRecipients: notificationRecipients }),
      ...(days > 0 && { retentionDays: days }),
    },
  }
}

const panels: SettingsPanel[] = [
  {
    key: 'forms',
    label: 'New forms',
    group: 'device',
    icon: SlidersHorizontal,
    description: 'What a form begins with when you make it on this device',
    keywords: ['recipients', 'retention', 'language', 'email', 'security', 'tracking'],
    screen: lazyView(() => import('./AppSettingsPanel.tsx')),
  },
]

export const settings = {
  groups: [{ key: 'device', label: 'This device', hint: 'For the forms that you make here' }],
  panels,
  placeholder: 'Search form settings',
}
