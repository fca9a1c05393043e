import { expect, test } from 'vitest'
import type { Catalogue, LauncherApp } from './launcherApps.ts'
import type { SortOrder } from './launcherConfig.ts'
import { completePreferences } from './launcherPreferences.ts'
import { scoreAppMatch } from './scoreAppMatch.ts'
import { type LauncherView, selectLauncherApps } from './selectLauncherApps.ts'

const app = (id: string, name: string, description = '', keywords: string[] = []): LauncherApp => ({
  id,
  name,
  description,
  keywords,
})
const jotwell = app('jotwell', 'Jotwell', 'Pages and databases', ['notes', 'wiki'])
const sharewick = app('sharewick', 'Sharewick', 'Cap table', ['equity'])
const fiscora = app('fiscora', 'Fiscora', 'Accounting')
const wardel = app('wardel', 'Wardel', 'Administration')

test.each([
  ['  ', 0],
  ['Jot', 80 + 15 + 12],
  ['JOTWELL ', 100],
  ['well', 60 + 15 + 12],
  ['wiki pages', 5 + 8],
  ['cap table', 0],
])('%j scores %i', (query, score) => expect(scoreAppMatch(query, jotwell)).toBe(score))

const catalogue: Catalogue = {
  all: [jotwell, sharewick, fiscora, wardel],
  core: [jotwell, fiscora],
  tentra: [],
  production: [],
  superadmin: [wardel],
}
const group = { name: '', icon: '', color: '', description: '' }
const preferences = completePreferences({
  favorites: ['gone', 'wardel', 'fiscora'],
  folders: [
    { ...group, id: 'money', appIds: ['fiscora', 'sharewick', 'gone'] },
    { ...group, id: 'rest', appIds: ['wardel'] },
  ],
  collections: [{ ...group, id: 'mine', appIds: ['fiscora', 'jotwell'] }],
  analytics: {
    appUsage: { sharewick: { count: 9, lastUsed: 1 }, fiscora: { count: 2, lastUsed: 5 } },
  },
})

const cases: [string, Partial<LauncherView>, SortOrder, string][] = [
  ['favorites come first, in their order', {}, 'default', 'wardel fiscora jotwell sharewick'],
  ['a favorite outside the tab is left out', { tab: 'core' }, 'default', 'fiscora jotwell'],
  ['the most used first', {}, 'frequency', 'sharewick fiscora jotwell wardel'],
  ['the last opened first', {}, 'recent', 'fiscora sharewick jotwell wardel'],
  ['by name', {}, 'alphabetical', 'fiscora jotwell sharewick wardel'],
  ['all folders together', { tab: 'folders' }, 'recent', 'fiscora sharewick wardel'],
  ['one folder', { tab: 'folders', folderId: 'money' }, 'alphabetical', 'fiscora sharewick'],
  ['a folder that is gone', { tab: 'folders', folderId: 'gone' }, 'default', ''],
  ['an own collection', { collectionId: 'mine' }, 'alphabetical', 'fiscora jotwell'],
  ['a built-in collection', { collectionId: 'preset_3' }, 'alphabetical', 'fiscora sharewick'],
  ['no such collection', { tab: 'core', collectionId: 'gone' }, 'alphabetical', 'fiscora jotwell'],
  ['blanks are no search', { search: ' ', collectionId: 'mine' }, 'recent', 'fiscora jotwell'],
  [
    'a search ignores collection and order',
    { search: 'wick', collectionId: 'mine' },
    'recent',
    'sharewick',
  ],
  ['a search stays in its tab', { search: 'wick', tab: 'core' }, 'default', ''],
]

test.each(cases)('%s', (_, view, order, ids) => {
  const shown = selectLauncherApps(
    catalogue,
    { tab: 'all', search: '', ...view },
    order,
    preferences,
  )
  expect(shown.map(({ id }) => id).join(' ')).toBe(ids)
})

test('an app that has every word comes before one whose name begins with the first', () => {
  const all = [app('capitra', 'Capitra', 'Rounds'), sharewick]
  const view: LauncherView = { tab: 'all', search: 'cap table' }
  const shown = selectLauncherApps({ ...catalogue, all }, view, 'default', preferences)
  expect(shown.map(({ id }) => id)).toEqual(['sharewick', 'capitra'])
})
