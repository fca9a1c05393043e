import { expect, it } from 'vitest'
import {
  addNotifyEmail,
  buildPortalAcceptLink,
  defaultPortalSettings,
  inviteExpiryDays,
  normalizePortalSettings,
  redactAccessMetadata,
} from './portalAccess.ts'

it.each([
  [500, 168],
  [0, 1],
  [2.9, 2],
  ['', 1],
  [null, 1],
])('keeps a session of %s hours as %d', (hours, kept) => {
  const settings = { ...defaultPortalSettings('c'), session_ttl_hours: hours as number }
  expect(normalizePortalSettings(settings).session_ttl_hours).toBe(kept)
})

it('keeps addresses once, links whole and secrets out of sight', () => {
  expect(addNotifyEmail(['a@b.example'], ' A@B.example ')).toEqual({
    ok: false,
    reason: 'duplicate',
  })
  expect(addNotifyEmail([], 'a@b')).toEqual({ ok: false, reason: 'invalid_email' })
  expect(buildPortalAcceptLink('https://x.example//', 't')).toBe(
    'https://x.example/fiscora/portal/accept/t',
  )
  expect(() => buildPortalAcceptLink('https://x.example', '')).toThrow('token required')
  expect([inviteExpiryDays(), inviteExpiryDays(90)]).toEqual([14, 60])
  expect(redactAccessMetadata({ by: 'Ida', sent: { Password: 'x', to: 'y' }, list: [1] })).toEqual({
    by: 'Ida',
    sent: { Password: '[redacted]', to: 'y' },
    list: [1],
  })
})
