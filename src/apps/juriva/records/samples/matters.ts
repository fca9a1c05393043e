/*
 * Turns one hand-written list of legal cases into two sets of sample rows, matters and their
 * parties. Both come from `listed` through callbacks given to `sampleRows`, and they meet by id: a
 * party's `matter_id` is built from the same `key` as the matter's `id`. Times are kept as days
 * before today and become dates when a callback runs, so the samples do not age. The sample
 * threads point at these matters by the same keys.
 */
import { sampleScope } from '#core/live/sampleRows.ts'
import { addDays, localToday } from '#lib/day.ts'
import type { MatterStatus, PartyRole, PracticeArea } from '#lib/legal/practice.ts'
import type { Matter, Party } from '../matters.ts'
import { sampleRows } from '../sampled.ts'

interface SampleMatter {
  /**
   * Becomes the id `sample-<key>`. The sample threads name `lease`, `merger` and `patent`, so a
   * renamed key must be renamed there too.
   */
  key: string
  title: string
  client: string
  area: PracticeArea
  status: MatterStatus
  /**
   * The part after `sample-` in the keys of `samplePeople`: `mara` gives `sample-mara`, who is
   * both responsible for the matter and its creator.
   */
  person: string
  /** Days ago. */
  opened: number
  description: string
  shown: string
  /**
   * Everybody but the client, whom `sampleParties` puts in front. The order counts, as the place
   * in the list goes into the party's id.
   */
  others: [name: string, role: PartyRole, company?: string][]
}

const listed: SampleMatter[] = [
  {
    key: 'lease',
    title: 'Harbour warehouse lease',
    client: 'Tidewater Logistics',
    area: 'contract',
    status: 'negotiation',
    person: 'mara',
    opened: 48,
    description: 'The landlord wants to end the lease two years early.',
    shown: 'We negotiate with your landlord so that you stay until the agreed end.',
    others: [
      ['Quayside Estates', 'opposing'],
      ['Helene Brandt', 'counsel', 'Brandt & Roe'],
    ],
  },
  {
    key: 'patent',
    title: 'Folding hinge patent',
    client: 'Orrery Instruments',
    area: 'ip',
    status: 'court',
    person: 'jonah',
    opened: 210,
    description: 'Infringement of claims 1 to 4. Expert report is due.',
    shown: 'Your claim is before the court. The next step is the expert’s report.',
    others: [
      ['Meridian Optics', 'opposing'],
      ['Dr. Ilse Maurer', 'witness'],
    ],
  },
  {
    key: 'dismissal',
    title: 'Dismissal of a plant manager',
    client: 'Ravi Menon',
    area: 'employment',
    status: 'active',
    person: 'priya',
    opened: 27,
    description: 'Dismissed four weeks after he reported a safety fault.',
    shown: 'We have asked your former employer for the file.',
    others: [['Cobalt Foundries', 'opposing']],
  },
  {
    key: 'merger',
    title: 'Purchase of Fernhill Dairy',
    client: 'Alder Foods',
    area: 'corporate',
    status: 'active',
    person: 'mara',
    opened: 75,
    description: 'Due diligence, share purchase agreement, merger control.',
    shown: 'We look through Fernhill’s contracts and draft the purchase agreement.',
    others: [
      ['Fernhill Dairy', 'related'],
      ['Owen Fernhill', 'opposing'],
    ],
  },
  {
    key: 'crash',
    title: 'Collision on the coast road',
    client: 'Lucía Ferrer',
    area: 'tort',
    status: 'intake',
    person: 'tomas',
    opened: 3,
    description: 'Insurer denies liability. Police report asked for.',
    shown: 'We collect the reports of police and hospital.',
    others: [['Northgate Mutual', 'opposing']],
  },
  {
    key: 'permit',
    title: 'Permit for the river turbine',
    client: 'Millrace Energy',
    area: 'regulatory',
    status: 'on_hold',
    person: 'tomas',
    opened: 160,
    description: 'The agency waits for the fish count in spring.',
    shown: 'The agency decides once the fish were counted in spring.',
    others: [['River Authority', 'court']],
  },
  {
    key: 'archive',
    title: 'Trade secrets of a former partner',
    client: 'Quayside Estates',
    area: 'contract',
    status: 'closed',
    person: 'jonah',
    opened: 420,
    description: 'Settled.',
    shown: 'Settled to your satisfaction.',
    others: [['Salt & Stone Ltd', 'opposing']],
  },
]

/**
 * The day is counted from the local date, but the hour is fixed at nine in UTC.
 */
const moment = (daysAgo: number) => `${addDays(localToday(), -daysAgo)}T09:00:00.000Z`

export const sampleMatters = sampleRows<Matter>(() =>
  listed.map(({ key, title, client, area, status, person, opened, description, shown }, n) => {
    // The date is cut by position, so it has to read year-month-day. A first entry opened on
    // 2025-03-09 gets year 25, month 03 and running number 0 + 101, padded to four digits:
    // `M2503-0101`. The number follows the place in `listed`, so moving an entry renumbers it. A
    // closed matter ends 90 days ago, which needs an `opened` above 90; the one closed entry has
    // 420.
    const opened_on = addDays(localToday(), -opened)
    return {
      id: `sample-${key}`,
      workspace_id: sampleScope,
      matter_number: `M${opened_on.slice(2, 4)}${opened_on.slice(5, 7)}-${String(n + 101).padStart(4, '0')}`,
      title,
      client,
      practice_area: area,
      status,
      description,
      client_summary: shown,
      responsible_id: `sample-${person}`,
      opened_on,
      closed_on: status === 'closed' ? addDays(localToday(), -90) : null,
      project_id: null,
      created_by: `sample-${person}`,
      created_at: moment(opened),
      updated_at: moment(n),
    }
  }),
)

/**
 * The client goes first and so has position 0, and the others count from 1: `sample-lease-0` is
 * Tidewater Logistics, `sample-lease-1` Quayside Estates. Only the client gets a mail address,
 * whose domain is the name in lower case without anything outside a to z, here
 * `tidewaterlogistics`.
 */
export const sampleParties = sampleRows<Party>(() =>
  listed.flatMap(({ key, client, opened, others }) =>
    [[client, 'client'] as const, ...others].map(([name, role, company], position) => ({
      id: `sample-${key}-${position}`,
      workspace_id: sampleScope,
      matter_id: `sample-${key}`,
      name,
      role,
      company: company ?? null,
      email:
        role === 'client' ? `office@${name.toLowerCase().replace(/[^a-z]+/g, '')}.example` : null,
      checked_at: moment(opened),
      position,
      created_at: moment(opened),
    })),
  ),
)
