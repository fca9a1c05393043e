import { suiteApps } from '#core/apps/suiteApps.ts'

export interface FeatureInfo {
  status?: 'coming-soon'
  tagline: string
  highlights?: string[]
  featureGroups?: { title: string; features: string[] }[]
}

/** What an item does, as far as it does it today. */
const features: Record<string, FeatureInfo | undefined> = {
  jotwell: {
    tagline: 'Pages that hang together: notes, tables and tasks in one tree.',
    highlights: ['A tree of pages', 'Tables inside pages', 'An assistant that reads along'],
    featureGroups: [
      {
        title: 'Writing',
        features: ['Slash menu for every block', 'Two people in one text', 'Comments on a passage'],
      },
      {
        title: 'Tables',
        features: [
          'Boards, calendars and galleries of the same rows',
          'Relations and formulas',
          'Templates for new rows',
        ],
      },
      {
        title: 'Sharing',
        features: [
          'Private, workspace and public pages',
          'Links that end',
          'A history to go back to',
        ],
      },
    ],
  },
  gridmere: {
    tagline: 'Tables that know what stands in them.',
    highlights: ['Typed cells', 'Formulas', 'Charts and dashboards'],
    featureGroups: [
      {
        title: 'Core Spreadsheet',
        features: ['Typed columns with checks', 'Conditional formats', 'Several people at once'],
      },
      { title: 'Formula Engine', features: ['Formulas over cells and columns', 'Exact sums'] },
      {
        title: 'Advanced Views',
        features: ['Grid, board, calendar, gallery and timeline of the same rows'],
      },
      { title: 'Interactive Dashboards', features: ['Charts that follow the rows'] },
      {
        title: 'Data Enrichment',
        features: ['Fills a column from outside services or AI, row by row'],
      },
      {
        title: 'Import & Export',
        features: ['CSV and XLSX, in and out', 'Columns are matched before anything is stored'],
      },
      {
        title: 'API & Webhooks',
        features: ['Keys kept as digests', 'Signed deliveries with retries'],
      },
    ],
  },
  scrivana: {
    tagline: 'Documents with pages, versions and signing fields.',
    highlights: ['Word files in and out', 'Comments and versions', 'Signing fields in the text'],
    featureGroups: [
      {
        title: 'Writing',
        features: [
          'Page layout with headers and footers',
          'Tables of contents that follow',
          'Styles',
        ],
      },
      { title: 'Working together', features: ['Comments', 'Versions to compare', 'Shared links'] },
    ],
  },
  sharewick: {
    tagline: 'Who owns the company, right to the share.',
    highlights: ['Cap table', 'Grants and vesting', 'Rounds and exits'],
    featureGroups: [
      {
        title: 'Ownership',
        features: [
          'Share classes, holders and certificates',
          'SAFEs, notes and warrants',
          'Every change in the audit log',
        ],
      },
      { title: 'People', features: ['Grants with vesting', 'A portal for employees', 'Exercises'] },
      { title: 'Modelling', features: ['Rounds', 'Exit waterfalls', 'Valuations'] },
    ],
  },
  inkseal: {
    tagline: 'Agreements that are signed in order, with proof.',
    highlights: [
      'Signing in order or in person',
      'Templates and bulk sending',
      'A chain of custody',
    ],
  },
  fiscora: {
    tagline: 'Double-entry books, from the invoice to the balance sheet.',
    highlights: ['Invoices and bills', 'Bank reconciliation', 'Payroll and stock'],
  },
  heraldo: {
    tagline: 'Newsletters that reach every reader once.',
    highlights: [
      'Audiences and segments',
      'Approval before sending',
      'Readers leave with one click',
    ],
  },
  dealwright: {
    tagline: 'Customers and deals, and what comes next.',
    highlights: ['Pipelines', 'Works without a connection', 'Duplicates found and merged'],
  },
  proselo: {
    tagline: 'Checks spelling, grammar and style, here and in the other apps.',
    highlights: ['On this device or by AI', 'Rules of your own', 'A history of checks'],
  },
  suitery: {
    tagline: 'Goals for the quarter, and who works on them.',
    highlights: ['Objectives and key results', 'Weekly check-ins', 'Teams and announcements'],
  },
  runnel: {
    tagline: 'Draw a workflow and try it out. Nothing of it runs yet.',
    highlights: ['Triggers, actions and logic', 'Test runs with made-up data', 'Breakpoints'],
  },
}

/** Its own text, or what the app says of itself. */
export function featureInfoOf(id: string): FeatureInfo | undefined {
  const app = suiteApps().find((candidate) => candidate.id === id)
  return features[id] ?? (app && { tagline: app.description })
}

/** These have a page of numbered sections, each in a colour of its own. */
export const numberedPages: Record<string, string | undefined> = {
  gridmere: 'bg-primary-fill text-white',
  jotwell: 'bg-amber-600 text-white',
  calendar: 'bg-blue-600 text-white',
  scrivana: 'bg-cyan-700 text-white',
  sharewick: 'bg-indigo-600 text-white',
}

interface SpecGroup {
  category: string
  specs: { label: string; value: string }[]
}

/** Who does what in an app, as it says itself. */
export function specsOf(id: string): SpecGroup[] {
  const app = suiteApps().find((candidate) => candidate.id === id)
  if (!app) return []
  const { opens = {} } = app
  const roles = (['guest', 'viewer', 'editor', 'admin'] as const).flatMap((role) =>
    opens[role] ? [{ label: `As ${role}`, value: opens[role] }] : [],
  )
  return [
    {
      category: 'App',
      specs: [
        { label: 'Address', value: app.route },
        { label: 'Kind', value: app.category },
      ],
    },
    ...(roles.length > 0 ? [{ category: 'What people can do', specs: roles }] : []),
  ]
}

const shades: Record<string, [string, string, string] | undefined> = {
  productivity: ['3b82f6', '2563eb', '1d4ed8'],
  'ai-tools': ['8b5cf6', '7c3aed', '6d28d9'],
  communication: ['22c55e', '16a34a', '15803d'],
  utilities: ['f97316', 'ea580c', 'c2410c'],
  automation: ['f59e0b', 'd97706', 'b45309'],
  data: ['06b6d4', '0891b2', '0e7490'],
  documents: ['f43f5e', 'e11d48', 'be123c'],
  models: ['ec4899', 'db2777', 'be185d'],
  agents: ['14b8a6', '0d9488', '0f766e'],
}

interface Pictured {
  name: string
  category: string
  screenshots?: string[]
}

/** An item's own pictures once there are three, and until then plain ones with its name. */
export function picturesOf({ name, category, screenshots = [] }: Pictured): string[] {
  if (screenshots.length >= 3) return screenshots
  const colors = shades[category] ?? ['6b7280', '4b5563', '374151']
  return ['Overview', 'Features', 'Settings'].map((part, i) => {
    const text = `${name} - ${part}`.replace(/[<&]/g, '')
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 800 500"><rect width="800" height="500" fill="#${colors[i]}"/><text x="400" y="262" fill="#fff" font-family="sans-serif" font-size="40" text-anchor="middle">${text}</text></svg>`
    return `data:image/svg+xml,${encodeURIComponent(svg)}`
  })
}
