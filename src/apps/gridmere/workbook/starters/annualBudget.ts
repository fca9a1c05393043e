import type { StarterSheet } from '../workbooks.ts'
import { defineTab, kanban, option } from './defineTab.ts'

const areas = [
  option('bd-people', 'People', '#3B82F6'),
  option('bd-tools', 'Tools', '#8B5CF6'),
  option('bd-market', 'Marketing', '#F59E0B'),
  option('bd-office', 'Office', '#22C55E'),
]

const budget = defineTab(
  'Budget',
  [
    ['Item', 'text'],
    ['Area', 'select', areas],
    ['Planned', 'currency'],
    ['Spent', 'currency'],
    ['Left', 'money formula', '{Planned} - {Spent}'],
    ['Share Spent (%)', 'formula', 'IF({Planned} = 0, 0, ROUND({Spent} / {Planned} * 100, 0))'],
    ['Approved', 'checkbox'],
    ['Notes', 'text'],
  ],
  [
    ['Salaries', 'bd-people', 1_240_000, 310_500, null, null, true, 'Two new engineers from May'],
    ['Training', 'bd-people', 24_000, 6_850, null, null, true, ''],
    ['Software licences', 'bd-tools', 68_000, 41_200, null, null, true, 'Most are paid in January'],
    ['Cloud services', 'bd-tools', 96_000, 27_340, null, null, true, ''],
    ['Trade fairs', 'bd-market', 45_000, 12_000, null, null, true, 'Deposit for Berlin'],
    ['Campaigns', 'bd-market', 80_000, 18_900, null, null, false, 'Waits for the new prices'],
    ['Rent', 'bd-office', 132_000, 33_000, null, null, true, ''],
    ['Furniture', 'bd-office', 15_000, 0, null, null, false, ''],
  ],
  (id) => ({ 'By Area': kanban(id, 'Area', 'Item', 'Planned', 'Spent') }),
)

export const annualBudget: StarterSheet = {
  name: 'Annual Budget',
  icon: '💰',
  sidebarSection: 'Finance',
  tabs: [budget],
}
