import { describe, expect, it } from 'vitest'
import { equitySettingsDefaults } from '../settings/equitySettings.ts'
import { equityNavigation, findSection, offeredSubTabs, topLevelViews } from './equityNavigation.ts'
import { landOn, offeredViews } from './offeredViews.ts'
import { resolveSettingsPanelKey, searchSettingsPanels } from './settingsPanels.ts'
import { readViewFromAddress, writeViewAddress } from './viewAddress.ts'

describe('the address of a view', () => {
  it.each([
    ['#view=grants/exercises', { view: 'grants', subTab: 'exercises' }],
    ['#view=grants', { view: 'grants', subTab: 'options' }],
    ['#view=grants/other', { view: 'grants', subTab: 'options' }],
    ['#view=tax_estimates', { view: 'grants', subTab: 'tax-estimates' }],
    ['#view=cap_table', { view: 'cap_table' }],
    ['#view=company/cap-table', { view: 'cap_table' }],
    ['#view=settings', { view: 'settings' }],
    ['#view=settings/display', { view: 'settings', panel: 'appearance' }],
    ['#view=settings/nonsense', { view: 'settings' }],
    ['#view=account/files', { view: 'account', panel: 'files' }],
    ['#view=account/nonsense', { view: 'account', panel: 'profile' }],
    ['#view=nonsense', undefined],
    ['#view=Grants', undefined],
    ['#view=grants/tax_estimates', undefined],
    ['#view=grants/options/1', undefined],
    ['', undefined],
  ])('%s opens %o', (fragment, address) => {
    expect(readViewFromAddress(fragment)).toEqual(address)
  })

  it('reads back what was written, for every view', () => {
    const fragments = [
      ...topLevelViews.map(({ key }) => `#view=${key}`),
      ...equityNavigation.flatMap(({ key, subTabs }) =>
        subTabs.flatMap(({ slug, oldView }) => [`#view=${key}/${slug}`, `#view=${oldView}`]),
      ),
    ]
    for (const fragment of fragments) {
      const address = readViewFromAddress(fragment)
      expect([fragment, address && readViewFromAddress(writeViewAddress(address))]).toEqual([
        fragment,
        address,
      ])
      expect(address).toBeDefined()
    }
  })
})

it('offers sub-tabs by feature and right', () => {
  const features = { ...equitySettingsDefaults.features, snapshots: false }
  const slugs = (hasFullAccess: boolean) =>
    offeredSubTabs(findSection('history')!, features, hasFullAccess).map(({ slug }) => slug)
  expect(slugs(false)).toEqual(['ledger'])
  expect(slugs(true)).toEqual(['ledger', 'audit', 'reversibility'])
})

describe('the views on offer', () => {
  const { features } = equitySettingsDefaults
  const places = ['cap_table', 'grants/exercises', 'history/audit', 'instruments/safes']
  const offer = (visitor: Partial<Parameters<typeof offeredViews>[0]> = {}) =>
    offeredViews({ features, exists: (place) => places.includes(place), ...visitor })
  const keys = (views: ReturnType<typeof offer>) => views.map(({ key }) => key)

  it('are those with a screen, a feature and a right', () => {
    expect(keys(offer())).toEqual(['cap_table', 'grants', 'instruments', 'history'])
    expect(keys(offer({ features: { ...features, safes: false } }))).not.toContain('instruments')
    expect(keys(offer({ restriction: 'auditor' }))).not.toContain('history')
    expect(keys(offer({ restriction: 'investor' }))).toEqual(['cap_table'])
  })

  it.each([
    ['#view=grants', '#view=grants/exercises'],
    ['#view=safes', '#view=instruments/safes'],
    ['#view=board', '#view=cap_table'],
    ['#view=settings/region', '#view=settings/region'],
    ['', '#view=cap_table'],
  ])('take %s to %s', (fragment, place) => {
    expect(writeViewAddress(landOn(readViewFromAddress(fragment), offer()))).toBe(place)
  })

  it('begin with what one comes for', () => {
    const own = offeredViews({ features, restriction: 'employee', exists: () => true })
    expect(keys(own)).toEqual(['company', 'grants'])
    expect(landOn(undefined, own)).toEqual({ view: 'grants', subTab: 'options' })
  })

  it('leave the settings to someone who can open nothing else', () => {
    expect(landOn(undefined, [])).toEqual({ view: 'settings' })
  })
})

it('finds settings by label, keyword and description, best first', () => {
  const found = (query: string) => searchSettingsPanels(query).map(({ key }) => key)
  expect(found(' REGION ')[0]).toBe('region')
  expect(found('signature')).toEqual(['templates'])
  expect(found('qwerty')).toEqual([])
  expect(found(' ').length).toBeGreaterThan(10)
  expect(['companies', 'about', 'display', 'elsewhere', ''].map(resolveSettingsPanelKey)).toEqual([
    'companies',
    'about',
    'appearance',
    undefined,
    undefined,
  ])
})
