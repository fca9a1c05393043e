import { describe, expect, it } from 'vitest'
import {
  changeDocumentTemplates,
  fillTemplate,
  readDocumentTemplate,
} from '#lib/ledger/documentTemplates.ts'
import { eventsLike } from '#lib/ledger/financeEvents.ts'
import { financeSettings } from '#lib/ledger/financeSettings.ts'
import { localeDefaults, localePreview } from '#lib/ledger/localeSettings.ts'
import {
  defaultNotificationSettings,
  notificationMistake,
  quietUntil,
} from '#lib/ledger/notifications.ts'
import { readObject } from '#lib/read.ts'
import { updateStatusText } from '../about/updateStatusText.ts'
import { logoKey, logoMistake } from '../companies/companyLogo.ts'
import { dataMistake } from '../data/dataSettings.ts'
import { auditFile } from '../security/auditFile.ts'
import { securityMistake } from '../security/securitySettings.ts'

describe('refuses what a panel can’t keep', () => {
  const security = { ip_allowlist: [] as string[], session_minutes: 480 }
  it.each([
    [{ ip_allowlist: ['10.0.0.0/8', '', '203.0.113.7'] }, undefined],
    [{ ip_allowlist: ['10.0.0'] }, 'Invalid IP/CIDR: 10.0.0'],
    [{ session_minutes: 4 }, 'Session length must be 5–43200 minutes'],
    [{ session_minutes: 5 }, undefined],
    [{ session_minutes: 43201 }, 'Session length must be 5–43200 minutes'],
  ])('access %o', (change, mistake) => {
    expect(securityMistake({ ...security, ...change })).toBe(mistake)
  })

  const channel = (key: string, enabled: boolean, target: string) => ({
    channels: { ...defaultNotificationSettings().channels, [key]: { enabled, target } },
  })
  const quiet = (enabled: boolean) => ({ quiet_hours: { enabled, start: '9:00', end: '07:00' } })
  it.each([
    [channel('slack', false, 'hooks'), undefined],
    [channel('slack', true, 'hooks'), 'Slack target must be a valid URL'],
    [channel('slack', true, ''), undefined],
    [channel('email', true, 'books'), 'Invalid email for Email'],
    [quiet(true), 'Quiet hours must be HH:MM'],
    [quiet(false), undefined],
  ])('notices %#', (change, mistake) => {
    expect(notificationMistake({ ...defaultNotificationSettings(), ...change })).toBe(mistake)
  })

  it.each([
    [0, 'Retain count must be 1-365'],
    [1, undefined],
    [365, undefined],
    [366, 'Retain count must be 1-365'],
  ])('%i backups', (retain_count, mistake) => {
    const backup = { ...financeSettings.data.backup, retain_count }
    expect(dataMistake({ ...financeSettings.data, backup })).toBe(mistake)
  })

  it('logos that are no image or too large', () => {
    expect(logoMistake({ type: 'image/png', size: 5242880 })).toBeUndefined()
    expect(logoMistake({ type: 'image/png', size: 5242881 })).toBe('Logo must be 5 MB or smaller')
    expect(logoMistake({ type: 'text/plain', size: 1 })).toBe('Please choose an image file')
    expect(logoKey('c1', 'Logo.SVG', 7)).toBe('companies/c1/logo-7.svg')
    expect(logoKey('c1', 'logo', 7)).toBe('companies/c1/logo-7.png')
  })
})

it.each([
  [{ number_format: "1'234.56", currency_position: 'suffix_space' }, "1'234'567.89 $"],
  [{ negative_style: 'paren' }, '$1,234,567.89 (1,234,567.89)'],
  [{ date_format: 'dd MMM yyyy' }, '31 Dec 2026 1:30 PM'],
  [{ date_format: 'MMM d, yyyy', time_format: 'HH:mm' }, 'Dec 31, 2026 13:30'],
] as const)('previews %o', (change, text) => {
  const { money, withSign, date, time } = localePreview({ ...localeDefaults, ...change }, '$')
  expect(`${money} ${withSign} ${date} ${time}`).toContain(text)
})

it('waits with a notice until the quiet hours of the company end', () => {
  const night = { enabled: true, start: '21:00', end: '07:00' }
  const until = (now: string) => quietUntil(new Date(now), night, 'Asia/Dubai')?.toISOString()
  expect(until('2026-03-01T18:30:00Z')).toBe('2026-03-02T03:00:00.000Z')
  expect(until('2026-03-01T02:59:00Z')).toBe('2026-03-01T03:00:00.000Z')
  expect(until('2026-03-01T03:00:00Z')).toBeUndefined()
})

it('keeps one look for invoices, whichever panel changes it', () => {
  const begun = { invoice_design: { templateId: 'classic', accentColor: '#0f172a', font: 'serif' } }
  expect(readDocumentTemplate(begun, 'invoice')).toMatchObject({ style: 'classic', font: 'serif' })
  const own = {
    ...begun,
    ...changeDocumentTemplates(begun, { types: { invoice: { accent: '#ff0000', footer: 'Bye' } } }),
  }
  expect(own.invoice_design).toMatchObject({
    templateId: 'classic',
    accentColor: '#ff0000',
    footerText: 'Bye',
  })
  const branded = changeDocumentTemplates(own, { shared: { brand_color: '#2563eb' } })
  expect(readObject(branded.invoice_design).accentColor).toBe('#2563eb')
  expect(readDocumentTemplate(branded, 'invoice')).toMatchObject({
    accent: '#2563eb',
    footer: 'Bye',
  })
  expect(fillTemplate('{{doc.number}} {{x}}', { 'doc.number': '7' })).toBe('7 {{x}}')
})

it.each([
  ['downloading', '1.2.3', 42.6, 'Downloading update 1.2.3 (43%)'],
  ['available', undefined, undefined, 'Update found, preparing download...'],
  ['error', undefined, undefined, 'Update check failed.'],
  ['idle', undefined, undefined, 'You are up to date.'],
])('says of the state %s', (state, version, percent, text) => {
  expect(updateStatusText(state, version, percent)).toBe(text)
})

it('exports the audit trail without formulas in it', () => {
  const events = ['=1+1', 'posted'].map((action) => ({
    created_at: 'then',
    user: 'ann',
    action,
    entity_type: 'journal',
    changes: { a: 'b"c' },
  }))
  expect(auditFile(events, 'posted', 'now').split('\n')).toEqual([
    '"timestamp","user","action","entity","summary"',
    '"now","system","export.requested","audit_trail","filter=posted"',
    '"then","ann","posted","journal","{""a"":""b\\""c""}"',
  ])
  expect(auditFile(events, '', 'now')).toContain(`"'=1+1"`)
  expect(eventsLike('payment.*')).toEqual(['payment.received', 'payment.failed'])
})
