/*
 * Builds a made-up workspace in memory: one pipeline with its stages, contacts, deals and
 * activities, in the same row shapes the database gives. Short tables hold what differs, and the
 * maps below them fill in the other columns. Ids are made from places in these tables, which is
 * how deals find their contacts and activities their deals, so moving an entry changes what refers
 * to it. All dates are counted from today.
 */
import { addDays, localToday } from '#lib/day.ts'
import { companyIdFromName } from '#lib/deals/names.ts'
import type { ActivityRow, ContactRow, DealRow } from './rows.ts'

const workspace_id = ''
/**
 * Read once when the module loads, so all samples share one day.
 */
const today = localToday()
/**
 * `moment(-3, '10:40')` is 10:40 UTC three days before today.
 */
const moment = (days: number, time = '10:00') => `${addDays(today, days)}T${time}:00+00:00`

export const samplePipeline = { id: 'samples', name: 'Sample pipeline' }

/**
 * Ids count from 1 and `order` from 0: the first stage is `s1` with order 0. The won stage has to
 * stay at index 4, which `sampleDeals` tests for.
 */
export const sampleStages = [
  ['Lead', '#64748b'],
  ['Qualified', '#3b82f6'],
  ['Proposal', '#8b5cf6'],
  ['Negotiation', '#f59e0b'],
  ['Won', '#10b981'],
].map(([name = '', color = ''], order) => ({
  id: `s${order + 1}`,
  pipelineId: samplePipeline.id,
  name,
  color,
  order,
}))

const people = [
  ['Ines Sample', 'Harbour Example Ltd'],
  ['Otto Sample', 'Example Mills'],
  ['Mara Sample', 'Fictional Foods'],
  ['Ravi Sample', 'Placeholder Labs'],
  ['Lena Sample', 'Invented Interiors'],
] as const

export const sampleContacts: ContactRow[] = people.map(([name, company], i) => ({
  id: `c${i + 1}`,
  workspace_id,
  name,
  email: `${name.split(' ')[0]!.toLowerCase()}@example.com`,
  phone: '',
  company,
  company_id: companyIdFromName(company) ?? null,
  avatar_url: null,
  tags: [],
  known_since: null,
  deleted_at: null,
  merged_into: null,
  created_at: moment(-60),
  updated_at: moment(-60),
}))

/**
 * `stage` is an index into `sampleStages`, from 0, and `closes` counts days from today, with a
 * minus for the past. 'Showroom lights' is in stage 4 with -6, so it was won six days ago.
 */
const deals: [title: string, value: number, stage: number, chance: number, closes: number][] = [
  ['Warehouse refit', 48_000, 3, 75, 4],
  ['Flour contract', 22_500, 2, 55, 12],
  ['Menu supplies', 9_800, 1, 35, 25],
  ['Lab furniture', 31_000, 1, 40, 19],
  ['Showroom lights', 12_400, 4, 100, -6],
  ['Second warehouse', 67_000, 0, 20, 48],
  ['Packing line', 54_000, 2, 60, 2],
  ['Yearly renewal', 18_000, 3, 80, 8],
  ['Cold storage', 26_500, 0, 15, -3],
]

/**
 * `stage_entered_at` is held to the last 20 days: the first deal would get -30 and gets -20, the
 * fifth gets -18. With `created_at` at -40 and four days more for each deal, none enters its stage
 * before it was made. Only values above 50,000 have high priority, so 48,000 is medium.
 */
export const sampleDeals: DealRow[] = deals.map(([title, value, stage, probability, closes], i) => {
  // Goes round the five contacts, so the sixth deal belongs to the first contact again.
  const contact = sampleContacts[i % sampleContacts.length]!
  const isWon = stage === 4
  return {
    id: `d${i + 1}`,
    workspace_id,
    pipeline_id: samplePipeline.id,
    stage_id: sampleStages[stage]!.id,
    title,
    value,
    currency: 'USD',
    contact_id: contact.id,
    contact_name: contact.name,
    contact_email: contact.email,
    company_name: contact.company,
    company_id: contact.company_id,
    probability,
    expected_close_date: addDays(today, closes),
    owner_id: null,
    notes: null,
    priority: value > 50_000 ? 'high' : 'medium',
    outcome: isWon ? 'won' : 'open',
    outcome_reason: isWon ? 'Strong relationship' : null,
    closed_at: isWon ? moment(closes) : null,
    closed_rate: null,
    closed_currency: null,
    stage_entered_at: moment(Math.max(-30 + i * 3, -20)),
    closed_stage_id: isWon ? sampleStages[3]!.id : null,
    closed_probability: null,
    closed_rates: {},
    former_closed_at: null,
    position: i,
    source_id: null,
    labels: i === 0 ? ['hot'] : i === 8 ? ['cold'] : [],
    is_imported: false,
    deleted_at: null,
    outcome_when_deleted: null,
    merged_into: null,
    created_at: moment(-40 + i * 4),
    updated_at: moment(-1),
  }
})

/**
 * `deal` counts from 1, unlike `stage` above, because it goes straight into the id: 1 is `d1`, the
 * warehouse refit. `isOpen` is given just for what isn't done yet.
 */
const activities: [
  deal: number,
  type: string,
  title: string,
  description: string,
  days: number,
  isOpen?: true,
][] = [
  [1, 'call', 'Negotiation call', 'Talked about the price of the second phase.', -3],
  [1, 'email', 'Revised proposal', 'Sent the new figures.', -2],
  [2, 'meeting', 'Technical deep-dive', 'Go through the recipe with their baker.', 0, true],
  [3, 'call', 'Discovery call', 'They need deliveries twice a week.', -8],
  [5, 'task', 'Onboarding documents', 'Prepared the papers for the start.', -5],
  [6, 'meeting', 'Product demo', 'Showed the new shelves.', -6],
  [6, 'note', 'Follow-up notes', 'The budget is decided in spring.', -6],
  [7, 'email', 'Renewal reminder', 'Reminded them of the old contract.', -4],
  [4, 'call', 'Intro call', 'Meet the new head of the lab.', 1, true],
  [9, 'meeting', 'Pilot kickoff', 'Begin with one cold room.', 3, true],
  [2, 'note', 'Budget concern', 'They compare with a cheaper mill.', -7],
  [8, 'email', 'Capability deck', 'Sent what we can do for them.', -9],
]

/**
 * An open activity has no `completed_at`. A finished one ends at 10:40, forty minutes after it was
 * scheduled, but a note ends the moment it begins.
 */
export const sampleActivities: ActivityRow[] = activities.map(
  ([deal, type, title, description, days, isOpen], i) => ({
    id: `a${i + 1}`,
    workspace_id,
    deal_id: `d${deal}`,
    type,
    title,
    description,
    scheduled_at: moment(days),
    completed_at: isOpen ? null : moment(days, type === 'note' ? '10:00' : '10:40'),
    stage_id: null,
    created_by: null,
    deleted_at: null,
    created_at: moment(days),
    updated_at: moment(days),
  }),
)
