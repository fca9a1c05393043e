import { expect, it } from 'vitest'
import { describeModuleAudit } from './moduleAudit.ts'
import { type FinanceModule, filterModules, isModuleVisible, switchesFor } from './modules.ts'

const module = (id: string, more: Partial<FinanceModule> = {}): FinanceModule => ({
  id,
  label: id,
  group: 'Sales',
  maturity: 'complete',
  tier: 'standard',
  needs: [],
  ...more,
})
const modules = [
  module('invoices'),
  module('orders', { maturity: 'beta', needs: ['invoices', 'stock'] }),
  module('stock', { maturity: 'alpha', needs: ['items'] }),
  module('items', { maturity: 'beta' }),
  module('lab', { maturity: 'hidden' }),
]

it('shows what is ready or switched on, and hidden modules to developers alone', () => {
  const seen = (enabled: Record<string, boolean>, developerMode = false) =>
    modules.filter((each) => isModuleVisible(each, { enabled, developerMode })).map(({ id }) => id)
  expect(seen({})).toEqual(['invoices'])
  expect(seen({ invoices: false, items: true, lab: true })).toEqual(['items'])
  expect(seen({ lab: true }, true)).toEqual(['invoices', 'lab'])
  expect(filterModules(modules, 'hidden').map(({ id }) => id)).toEqual(['lab'])
})

it('switches on with a module what it needs, and nothing that is on already', () => {
  const switches = { enabled: {}, developerMode: false }
  expect(switchesFor('orders', modules, switches)).toEqual({
    orders: true,
    stock: true,
    items: true,
  })
})

it.each([
  [
    'module_enabled',
    { module: 'bills', cascaded: ['items', 'stock'] },
    'Enabled bills (cascaded: items, stock)',
  ],
  ['module_enabled', { module: 'bills', cascaded: [] }, 'Enabled bills'],
  ['module_disabled', null, 'Disabled module'],
  ['import_prefs', {}, 'Imported preset (? modules)'],
  ['something_else', {}, 'something_else'],
])('describes %s with %o', (action, changes, sentence) => {
  expect(describeModuleAudit(action, changes)).toBe(sentence)
})
