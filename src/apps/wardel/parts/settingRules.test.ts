/*
 * Checks mistakeIn with entries as a settings file may hold them: values out of range, wrong types
 * inside lists and objects, missing parts, and a key that no rule knows.
 */
import { expect, it } from 'vitest'
import { mistakeIn } from './settingRules.ts'

it.each([
  ['ai', { monthly_usd_cap: -5 }, 'The monthly limit is an amount'],
  ['ai', { monthly_usd_cap: '30' }, 'another form'],
  ['mail_settings', { notifEvents: [null] }, 'another form'],
  ['mail_settings', { blocklist: [5] }, 'another form'],
  ['mail_settings', { blocklist: ['x.example'], notifEvents: [{ id: 'welcome' }] }, undefined],
  ['theme_settings', { brandColors: { primary: 7 } }, 'another form'],
  ['of_a_later_version', 7, undefined],
])('takes from a file for “%s” only what its panel can show: %j', (key, value, mistake) => {
  const found = mistakeIn({ key, value })
  // The message begins with the key, so only a part of it is compared.
  if (mistake) expect(found).toContain(mistake)
  else expect(found).toBeUndefined()
})
