import type { StarterSheet } from '../workbooks.ts'
import { calendar, defineTab, kanban, option } from './defineTab.ts'

const stages = [
  option('dl-lead', 'Lead', '#94A3B8'),
  option('dl-qual', 'Qualified', '#3B82F6'),
  option('dl-offer', 'Offer Sent', '#8B5CF6'),
  option('dl-talks', 'Negotiation', '#F59E0B'),
  option('dl-won', 'Won', '#22C55E'),
  option('dl-lost', 'Lost', '#EF4444'),
]

const deals = defineTab(
  'Deals',
  [
    ['Deal', 'text'],
    ['Stage', 'select', stages],
    ['Value', 'currency'],
    ['Chance', 'progress'],
    ['Expected', 'money formula', '{Value} * {Chance} / 100'],
    ['Close Date', 'date'],
    ['Owner', 'text'],
    ['Contact', 'email'],
  ],
  [
    [
      'Harbour Paper, 40 seats',
      'dl-talks',
      38_400,
      75,
      null,
      '2026-02-20',
      'Noah Lindqvist',
      'buying@harbourpaper.example',
    ],
    [
      'Northgate Clinics, pilot',
      'dl-offer',
      12_000,
      50,
      null,
      '2026-03-06',
      'Aiko Tanabe',
      'it@northgate.example',
    ],
    [
      'Fjord Logistics, renewal',
      'dl-won',
      54_000,
      100,
      null,
      '2026-01-23',
      'Noah Lindqvist',
      'ops@fjordlogistics.example',
    ],
    [
      'Lumen School District',
      'dl-qual',
      86_000,
      30,
      null,
      '2026-05-15',
      'Grace Okafor',
      'office@lumenschools.example',
    ],
    [
      'Atelier Rossi',
      'dl-lead',
      4_800,
      10,
      null,
      '2026-04-10',
      'Aiko Tanabe',
      'studio@atelierrossi.example',
    ],
    [
      'Kestrel Outdoor, 3 years',
      'dl-talks',
      129_000,
      60,
      null,
      '2026-03-27',
      'Noah Lindqvist',
      'finance@kestrel.example',
    ],
    [
      'Mercato Verde',
      'dl-lost',
      22_500,
      0,
      null,
      '2026-01-16',
      'Grace Okafor',
      'info@mercatoverde.example',
    ],
  ],
  (id) => ({
    Pipeline: kanban(id, 'Stage', 'Deal', 'Value', 'Owner'),
    'Closing Dates': calendar(id, 'Close Date', 'Deal', 'Stage'),
  }),
)

export const salesPipeline: StarterSheet = {
  name: 'Sales Pipeline',
  icon: '🤝',
  sidebarSection: 'Sales',
  tabs: [deals],
}
