/*
 * Turns short tuples into full acts for two separate lists, recent activity and an audit log. Both
 * exported functions hand their tuples to make, which numbers them, dates them and fills in a
 * severity. Nothing is kept between calls, so the times count back from the moment of each call.
 * make doesn't sort, so the tuples have to be written with the smallest number of hours first.
 */
import type { LegalAct } from '../../audit/legalActs.ts'

/**
 * Values are read by position, so an act with a severity but no detail has to pass undefined in
 * between.
 */
type SampleAct = [
  hoursAgo: number,
  entity: LegalAct['entity'],
  action: string,
  target: string,
  user: string,
  detail?: string,
  severity?: LegalAct['severity'],
]

/**
 * Hours may be fractions: 0.2 is 720,000 milliseconds, so the act happened twelve minutes ago. The
 * result is in UTC.
 */
const at = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
/**
 * Ids come from the position, a1 for the first tuple, and start again with each list. They are
 * unique within one list only, and a tuple put in at the top shifts all that follow. A missing
 * severity becomes 'info'. A missing or empty detail leaves the key out altogether, rather than
 * setting it to undefined.
 */
const make = (listed: readonly SampleAct[]): LegalAct[] =>
  listed.map(([hours, entity, action, target, user, detail, severity = 'info'], n) => ({
    id: `a${n + 1}`,
    at: at(hours),
    entity,
    action,
    target,
    user,
    severity,
    ...(detail && { detail }),
  }))

/** One day at the sample practice, the latest first. */
export const sampleActivity = () =>
  make([
    [0.2, 'document', 'Version Saved', 'Reply brief on claim construction', 'Jonah Adeyemi'],
    [
      0.6,
      'ai',
      'AI Analysis Complete',
      'Share purchase agreement',
      'AI Assistant',
      '3 risks for the buyer',
      'warning',
    ],
    [
      1.1,
      'user',
      'Client Message',
      'When do we hear from the court?',
      'Client Portal',
      'Orrery Instruments',
    ],
    [1.8, 'billing', 'Payment Received', 'INV-047, $9,300', 'System', 'Orrery Instruments'],
    [
      2.4,
      'matter',
      'Status Changed',
      'Harbour warehouse lease',
      'Mara Lindqvist',
      'Active → Negotiation',
    ],
    [
      3,
      'compliance',
      'Deadline Alert',
      'Expert report',
      'System',
      'Folding hinge patent, in 3 days',
      'warning',
    ],
    [3.7, 'document', 'Signed', 'Extension of the lease', 'eSign System', '1 of 2 signatures'],
    [4.5, 'ai', 'Research Completed', 'Force majeure in leases', 'AI Assistant'],
    [5.2, 'billing', 'Invoice Sent', 'INV-048, $4,200', 'Mara Lindqvist'],
    [6, 'matter', 'New Matter Opened', 'Collision on the coast road', 'Tomás Vidal'],
    [6.8, 'document', 'Created', 'Claim for reinstatement', 'Priya Raman'],
    [7.5, 'system', 'Workflow Triggered', 'Begin of a matter', 'Automation'],
  ])

/** Two days of the sample practice's log, the latest first. */
export const sampleAudit = () =>
  make([
    [
      1,
      'document',
      'Updated',
      'Reply brief on claim construction',
      'Jonah Adeyemi',
      'Section 2 rewritten',
    ],
    [2, 'ai', 'AI Query', 'Research', 'Mara Lindqvist', '“Can a tenant stop an early notice?”'],
    [3, 'auth', 'Login', 'Web', 'Priya Raman', '203.0.113.x, Firefox'],
    [4, 'billing', 'Invoice Generated', 'INV-048', 'Mara Lindqvist', 'Tidewater Logistics, $4,200'],
    [
      5,
      'compliance',
      'Compliance Alert',
      'Share purchase agreement',
      'System',
      'No clause against bribery',
      'critical',
    ],
    [
      7,
      'matter',
      'Status Changed',
      'Harbour warehouse lease',
      'Mara Lindqvist',
      'Active → Negotiation',
    ],
    [9, 'document', 'Approved', 'Claim for reinstatement', 'Partner review', 'Ready to be filed'],
    [
      25,
      'auth',
      'Failed Login',
      'Web',
      'Unknown',
      '198.51.100.x, blocked after 5 attempts',
      'warning',
    ],
    [
      26,
      'billing',
      'Logged 4 h',
      'Folding hinge patent',
      'Jonah Adeyemi',
      'Reply brief on claim construction',
    ],
    [27, 'ai', 'AI Query', 'Draft', 'Priya Raman', 'Clause on confidentiality'],
    [
      29,
      'document',
      'Created',
      'Claim for reinstatement',
      'Priya Raman',
      'Dismissal of a plant manager',
    ],
    [31, 'auth', 'Login', 'Web', 'Tomás Vidal', '203.0.113.x, Safari'],
  ])
