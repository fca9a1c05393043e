export interface CreditActivity {
  id: string
  label: string
  credits: number
  /** What the credits are counted per, such as "month". */
  perUnit?: string
  description?: string
}

export interface CreditCategory {
  id: string
  label: string
  /** The most credits that count in this category. */
  cap: number
  color: string
  activities: CreditActivity[]
}

export interface CreditMatrix {
  name: string
  categories: CreditCategory[]
  /** The most credits that count across all categories. */
  overallCap: number
  /** The percentage of the fully diluted shares that a full score earns. */
  fullPct: number
}

export const defaultCreditSchemeId = 'general_contribution'

/**
 * Starting points of our own, written in 2026, for companies to adapt in their settings. Only the
 * size leans on something outside: a full advisor score earns 1 %, the most that the Founder
 * Institute's Founder/Advisor Standard Template gives an advisor; the staff schemes earn half.
 */
export const creditMatrices: Record<string, CreditMatrix> = {
  general_contribution: {
    name: 'General contribution',
    overallCap: 100,
    fullPct: 0.5,
    categories: [
      {
        id: 'delivery',
        label: 'Delivery',
        cap: 40,
        color: 'var(--chart-1)',
        activities: [
          {
            id: 'milestone',
            label: 'Company milestone led',
            credits: 10,
            description:
              'A goal set by the board or the founders, reached under this person’s lead.',
          },
          { id: 'project', label: 'Project finished', credits: 5 },
        ],
      },
      {
        id: 'team',
        label: 'Team',
        cap: 30,
        color: 'var(--chart-2)',
        activities: [
          { id: 'hire', label: 'Key hire brought in', credits: 8, perUnit: 'hire' },
          { id: 'mentoring', label: 'Colleague mentored', credits: 2, perUnit: 'month' },
        ],
      },
      {
        id: 'operations',
        label: 'Operations',
        cap: 30,
        color: 'var(--chart-3)',
        activities: [
          { id: 'process', label: 'Lasting process set up', credits: 5 },
          { id: 'savings', label: 'Yearly cost cut by 1%', credits: 3, perUnit: '1%' },
        ],
      },
    ],
  },
  technical_advisor: {
    name: 'Technical contribution',
    overallCap: 100,
    fullPct: 0.5,
    categories: [
      {
        id: 'architecture',
        label: 'Architecture',
        cap: 35,
        color: 'var(--chart-1)',
        activities: [
          {
            id: 'design',
            label: 'System design adopted',
            credits: 10,
            description: 'A written design that the team builds on.',
          },
          { id: 'review', label: 'Design review', credits: 2, perUnit: 'review' },
        ],
      },
      {
        id: 'product',
        label: 'Product',
        cap: 40,
        color: 'var(--chart-2)',
        activities: [
          { id: 'release', label: 'Major release shipped', credits: 10 },
          { id: 'patent', label: 'Patent filed', credits: 15, perUnit: 'filing' },
        ],
      },
      {
        id: 'quality',
        label: 'Reliability and security',
        cap: 25,
        color: 'var(--chart-3)',
        activities: [
          { id: 'audit', label: 'Security audit passed', credits: 10 },
          { id: 'uptime', label: 'Month within the uptime goal', credits: 1, perUnit: 'month' },
        ],
      },
    ],
  },
  sales_gtm: {
    name: 'Sales contribution',
    overallCap: 100,
    fullPct: 0.5,
    categories: [
      {
        id: 'revenue',
        label: 'New revenue',
        cap: 50,
        color: 'var(--chart-1)',
        activities: [
          {
            id: 'quota',
            label: 'Quarterly target reached',
            credits: 10,
            perUnit: 'quarter',
            description: 'Booked and invoiced, not only signed.',
          },
          { id: 'key_account', label: 'Key account won', credits: 8 },
        ],
      },
      {
        id: 'retention',
        label: 'Retained revenue',
        cap: 30,
        color: 'var(--chart-2)',
        activities: [
          { id: 'renewal', label: 'Key account renewed', credits: 5 },
          { id: 'expansion', label: 'Account grown by half', credits: 5 },
        ],
      },
      {
        id: 'market',
        label: 'New markets',
        cap: 20,
        color: 'var(--chart-3)',
        activities: [
          { id: 'partner', label: 'Sales partner signed', credits: 5 },
          { id: 'region', label: 'First customer in a new region', credits: 10 },
        ],
      },
    ],
  },
  marketing_brand: {
    name: 'Marketing contribution',
    overallCap: 100,
    fullPct: 0.5,
    categories: [
      {
        id: 'pipeline',
        label: 'Pipeline',
        cap: 45,
        color: 'var(--chart-1)',
        activities: [
          { id: 'leads', label: 'Quarterly lead goal reached', credits: 10, perUnit: 'quarter' },
          { id: 'launch', label: 'Launch led', credits: 8 },
        ],
      },
      {
        id: 'reach',
        label: 'Reach',
        cap: 30,
        color: 'var(--chart-2)',
        activities: [
          { id: 'press', label: 'Feature in leading press', credits: 5 },
          { id: 'event', label: 'Talk at an industry event', credits: 4 },
        ],
      },
      {
        id: 'brand',
        label: 'Brand',
        cap: 25,
        color: 'var(--chart-3)',
        activities: [
          { id: 'identity', label: 'Brand identity delivered', credits: 10 },
          { id: 'case_study', label: 'Customer story published', credits: 3 },
        ],
      },
    ],
  },
  advisor_milestone: {
    name: 'Advisor milestones',
    overallCap: 100,
    fullPct: 1,
    categories: [
      {
        id: 'introductions',
        label: 'Introductions',
        cap: 40,
        color: 'var(--chart-1)',
        activities: [
          {
            id: 'investor',
            label: 'Investor who joined a round',
            credits: 15,
            description: 'Counts once the money has arrived.',
          },
          { id: 'customer', label: 'Customer who signed', credits: 10 },
        ],
      },
      {
        id: 'advice',
        label: 'Advice',
        cap: 35,
        color: 'var(--chart-2)',
        activities: [
          { id: 'session', label: 'Working session', credits: 2, perUnit: 'session' },
          { id: 'review', label: 'Plan or contract reviewed', credits: 4 },
        ],
      },
      {
        id: 'recruiting',
        label: 'Recruiting',
        cap: 25,
        color: 'var(--chart-3)',
        activities: [
          { id: 'candidate', label: 'Key hire referred', credits: 10, perUnit: 'hire' },
          { id: 'interview', label: 'Candidate interviewed', credits: 1, perUnit: 'interview' },
        ],
      },
    ],
  },
}
