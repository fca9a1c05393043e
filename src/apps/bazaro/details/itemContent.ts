/*
 * Gathers what can be told about an item under its id: texts on what it does, counted figures,
 * roles with an address, a colour class and pictures. Fixed texts stand in tables within the
 * module, while facts about an app are asked of suiteApps() at the time of the call. The lookups
 * don't depend on each other and change no shared state, so they can be called in any order. An
 * unknown id isn't an error: the feature text is then undefined, and the figures and specs are
 * empty lists. Pictures need no id, because they are made from the item's own name and category.
 */
import { suiteApps } from '#core/apps/suiteApps.ts'
import { chartTypes } from '#lib/charts/chartConfig.ts'
import { enrichmentProviderCatalogue } from '#lib/databases/enrichmentProviders.ts'
import { operatorLabels } from '#lib/databases/operatorLabels.ts'
import { propertyTypes } from '#lib/databases/propertyTypes.ts'
import { summaryKinds } from '#lib/databases/summaries.ts'
import { functionGuide } from '#lib/formula/functionGuide.ts'

/**
 * One shape for two sources: the entries written by hand in the table below, and the short form
 * that featureInfoOf builds from an app's description. That short form has a tagline and nothing
 * else, so whoever shows a FeatureInfo must cope without the other three fields. Entries written
 * by hand vary too: glyphen, for instance, has highlights but no groups.
 */
export interface FeatureInfo {
  /**
   * Leaving it out is the ordinary case, both for the table's entries and for the fallback, so
   * undefined must not be read as an error. The type admits a single literal; a second status has
   * to be added here before an entry can use it, and a misspelled one fails to compile.
   */
  status?: 'coming-soon'
  /**
   * The one required field, since it is also the one that the fallback can fill, from
   * app.description. Code that reads a FeatureInfo may therefore show it without a check.
   */
  tagline: string
  /**
   * Where the table gives highlights, it gives two or three short phrases, in the order in which
   * they are kept. The fallback leaves the field undefined rather than empty, so test for it
   * before reading its length.
   */
  highlights?: string[]
  /**
   * Both levels keep the order in which they are written. A phrase can stand in the highlights and
   * again in a group: dealwright has 'Duplicates found and merged' in both places. The text alone
   * thus tells entries apart within one list, but not across a whole FeatureInfo.
   */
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
        title: 'Overview',
        features: [
          'Workbooks with tabs, in folders',
          'Works for one list and for fifty thousand rows',
        ],
      },
      {
        title: 'Core Spreadsheet',
        features: [
          'Typed columns, and checks that refuse what can’t be right',
          'Conditional formats',
          'Frozen columns, filling, find and replace',
        ],
      },
      {
        title: 'Formula Engine',
        features: [
          'Formulas over cells, columns and named cells',
          'Lookups in other tables',
          'Exact sums',
        ],
      },
      {
        title: 'Advanced Views',
        features: ['Grid, board, calendar, gallery and timeline of the same rows', 'Saved filters'],
      },
      {
        title: 'Interactive Dashboards',
        features: ['Charts and tables that follow the rows', 'Filters for all of them at once'],
      },
      {
        title: 'Automation Builder',
        features: ['Changed rows tell your own systems by webhook; steps are built there'],
      },
      {
        title: 'Data Enrichment',
        features: ['Fills a column from outside services or AI, row by row', 'Finds duplicates'],
      },
      {
        title: 'Forms & Submissions',
        features: ['Each row opens as a form with all its fields and comments'],
      },
      {
        title: 'Import & Sync',
        features: [
          'CSV, Excel files and pasted tables',
          'Columns are matched before anything is stored',
        ],
      },
      {
        title: 'Real-Time Collaboration',
        features: [
          'See who is in which cell',
          'Comments on cells',
          'Undo takes back only your own',
        ],
      },
      {
        title: 'API & Webhooks',
        features: ['Keys kept as digests', 'Signed deliveries with retries'],
      },
      {
        title: 'Export & Formatting',
        features: ['Excel with colours and real numbers, or CSV', 'Charts as pictures'],
      },
      {
        title: 'Showcase Templates',
        features: ['A budget, an issue tracker, a content calendar and others to begin with'],
      },
    ],
  },
  postara: {
    tagline: 'All mailboxes in one place, each letter sent once.',
    highlights: [
      'One mail found among 200,000',
      'Letters that can be taken back',
      'Nobody reads along',
    ],
    featureGroups: [
      {
        title: 'Reading',
        features: ['Any mailbox, by address and password', 'Put off until Monday, and back on top'],
      },
      {
        title: 'Writing',
        features: ['Leaves also when the window closes', 'Waits on the train for a connection'],
      },
      {
        title: 'Going on',
        features: [
          'Filters, sequences and answers while you are away',
          'Tasks, contracts and deals out of a mail',
        ],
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
    featureGroups: [
      {
        title: 'Sending',
        features: [
          'Fields placed on the page or in the text',
          'Templates, and one agreement for many people',
          'Reminders, and an end date',
        ],
      },
      {
        title: 'Signing',
        features: [
          'By link, with a code, or in person',
          'Signers pass it on to somebody else where you allow it',
        ],
      },
      {
        title: 'Proof',
        features: ['An audit trail for each agreement', 'The signed PDF with its certificate'],
      },
    ],
  },
  fiscora: {
    tagline: 'Double-entry books, from the invoice to the balance sheet.',
    highlights: ['Invoices and bills', 'Bank reconciliation', 'Payroll and stock'],
    featureGroups: [
      {
        title: 'Sales and purchases',
        features: [
          'Invoices, bills, orders and reminders',
          'A portal where customers see their invoices',
        ],
      },
      {
        title: 'Bank and stock',
        features: [
          'Statements matched with what is open',
          'Warehouses, deliveries and their value',
        ],
      },
      { title: 'People and pay', features: ['Payroll, timesheets and expense claims'] },
      {
        title: 'Reports',
        features: ['Balance sheet, result, cash flow and budgets', 'Tax returns by jurisdiction'],
      },
    ],
  },
  heraldo: {
    tagline: 'Newsletters that reach every reader once.',
    highlights: [
      'Audiences and segments',
      'Approval before sending',
      'Readers leave with one click',
    ],
    featureGroups: [
      {
        title: 'Writing',
        features: ['Blocks, snippets and a brand kit', 'Approval by a colleague'],
      },
      {
        title: 'Readers',
        features: [
          'Forms and landing pages',
          'Segments, tags and custom fields',
          'Suppression lists that hold',
        ],
      },
      {
        title: 'By itself',
        features: ['Automations and drip sequences', 'Letters from your own programs'],
      },
    ],
  },
  dealwright: {
    tagline: 'Customers and deals, and what comes next.',
    highlights: ['Pipelines', 'Works without a connection', 'Duplicates found and merged'],
    featureGroups: [
      {
        title: 'Selling',
        features: ['A pipeline with stages of your own', 'Activities and their calendar'],
      },
      {
        title: 'Customers',
        features: ['Contacts and companies with all that was said', 'Duplicates found and merged'],
      },
      { title: 'Insight', features: ['Forecasts, and where deals stop', 'Figures by team'] },
    ],
  },
  deckora: {
    tagline: 'One talk, built by a team and shown on two screens.',
    highlights: [
      'PowerPoint in and out',
      'Notes on your own screen',
      'Slides that come from words',
    ],
    featureGroups: [
      {
        title: 'Building',
        features: ['Templates, layouts, charts and diagrams', 'Colleagues on the same slide'],
      },
      {
        title: 'Showing',
        features: ['Notes and the next slide for whoever speaks', 'A link that opens on a phone'],
      },
      {
        title: 'Taking along',
        features: ['PowerPoint files that can still be edited', 'PDF and pictures'],
      },
    ],
  },
  proselo: {
    tagline: 'Checks spelling, grammar and style, here and in the other apps.',
    highlights: ['On this device or by AI', 'Rules of your own', 'A history of checks'],
    featureGroups: [
      {
        title: 'Checking',
        features: [
          'While you write, in documents, notes and newsletters',
          'Suggestions with their reason',
        ],
      },
      { title: 'Your rules', features: ['Words of your house', 'What is left alone'] },
    ],
  },
  suitery: {
    tagline: 'Goals for the quarter, and who works on them.',
    highlights: ['Objectives and key results', 'Weekly check-ins', 'Teams and announcements'],
    featureGroups: [
      {
        title: 'Goals',
        features: [
          'Objectives in cycles, measured by key results',
          'Risks, dependencies and a timeline',
        ],
      },
      {
        title: 'People',
        features: ['Teams with their leads', 'A directory, roles and permissions'],
      },
    ],
  },
  assistra: {
    tagline: 'What customers ask, and who answers.',
    highlights: ['Mail and forms in one list', 'Notes that stay inside', 'A help page of your own'],
    featureGroups: [
      {
        title: 'Tickets',
        features: [
          'One ticket for each conversation',
          'Boards, saved views and tags',
          'Macros and prepared replies',
        ],
      },
      {
        title: 'Promises',
        features: ['Deadlines by priority', 'Rules that share out tickets and act on them'],
      },
      {
        title: 'Insight',
        features: ['Reports by agent that stay true', 'One question to the customer afterwards'],
      },
    ],
  },
  calendar: {
    tagline: 'A link, and the hour is found.',
    highlights: [
      'Times that suit both clocks',
      'Whichever colleague is free',
      'Moved and cancelled by letter',
    ],
    featureGroups: [
      {
        title: 'Booking',
        features: [
          'Event types with their own questions',
          'Requests that keep their hour until you answer',
        ],
      },
      {
        title: 'Hours',
        features: [
          'Your week, your absences and your other calendars',
          'Buffers and limits by day and week',
        ],
      },
    ],
  },
  capitra: {
    tagline: 'A financing round, from the first name to the last wire.',
    highlights: [
      'Whom to write to this morning',
      'A data room that says who read what',
      'Term sheets compared clause by clause',
    ],
    featureGroups: [
      {
        title: 'Raising',
        features: ['Investors by stage, priority and fit', 'Letters that end with an answer'],
      },
      {
        title: 'Deciding',
        features: ['Who gets what in a sale', 'What a round does to everybody’s share'],
      },
      {
        title: 'Closing',
        features: ['Every wire against its promise', 'The next round begins with whom you choose'],
      },
    ],
  },
  purselo: {
    tagline: 'A fund’s deals, from the first call to the exit.',
    highlights: [
      'One pipeline for all partners',
      'Who decided, and when',
      'What every holding is worth',
    ],
    featureGroups: [
      {
        title: 'Finding',
        features: [
          'Companies and people with all that happened',
          'Your old spreadsheet in a minute',
        ],
      },
      {
        title: 'Deciding',
        features: ['Deals side by side', 'A drafted memo beside your own'],
      },
      {
        title: 'Following',
        features: ['Reported figures by quarter', 'Promises of the fund’s own partners'],
      },
    ],
  },
  slatewell: {
    tagline: 'One board on which a whole team thinks.',
    highlights: [
      'Twenty people at once',
      'Diagrams that hold together',
      'Frames that become slides',
    ],
    featureGroups: [
      {
        title: 'Thinking',
        features: [
          'Notes by the dozen',
          'Twenty frameworks to fill in',
          'Goes on without a connection',
        ],
      },
      {
        title: 'Drawing',
        features: ['Arrows that follow their boxes', 'Shapes for networks, processes and software'],
      },
      {
        title: 'Showing',
        features: [
          'Presented frame by frame',
          'Links that end',
          'Pictures that look like the board',
        ],
      },
    ],
  },
  versalo: {
    tagline: 'Every file goes back as it came, only in another language.',
    highlights: ['No sentence twice', 'Terms that hold', 'Files of 50,000 texts'],
    featureGroups: [
      {
        title: 'Translating',
        features: [
          'Similar sentences beside each new one',
          'Several people in one file, also on a train',
          'Proposals by a model',
        ],
      },
      {
        title: 'Checking',
        features: ['Numbers, tags and terms', 'Rules of your own'],
      },
      {
        title: 'Handing over',
        features: ['The same file in its new language', 'XLIFF for outside translators and back'],
      },
    ],
  },
  meet: {
    tagline: 'What was said, and who promised what.',
    highlights: [
      'Each second kept on your device',
      'Every sentence found again',
      'Tasks with their names',
    ],
    featureGroups: [
      {
        title: 'Recording',
        features: ['Goes on after a lost connection', 'For the workspace, or for you alone'],
      },
      {
        title: 'Afterwards',
        features: ['Texts, summaries and highlights', 'Links for people outside that end'],
      },
    ],
  },
  offerly: {
    tagline: 'Proposals and sales pages by link, and what people read of them.',
    highlights: ['Three pages, written in sections', 'A link for each reader', 'Who read what'],
    featureGroups: [
      {
        title: 'Writing',
        features: [
          'A proposal, a sales page and a documentation',
          'Templates to begin with',
          'Comments on a section',
          'Changes that appear at a set time',
        ],
      },
      {
        title: 'Sharing',
        features: ['Links that end on the day you choose', 'Visits and reading time'],
      },
    ],
  },
  pactora: {
    tagline: 'Contracts, from the first draft to the last day.',
    highlights: ['Drafts from your own clauses', 'Approvals in order', 'No notice period missed'],
    featureGroups: [
      {
        title: 'Drawing up',
        features: ['Templates that ask for what they need', 'Clauses to choose from'],
      },
      {
        title: 'Agreeing',
        features: ['Negotiation round by round', 'Chains of people who approve'],
      },
      {
        title: 'Keeping',
        features: ['Obligations and renewals in one calendar', 'A log of who changed what'],
      },
    ],
  },
  juriva: {
    tagline: 'A matter with its papers, hours and deadlines in one place.',
    highlights: [
      'Conflicts found among all matters',
      'Deadlines in the court’s own time',
      'No source that does not exist',
    ],
    featureGroups: [
      {
        title: 'Working',
        features: [
          'Briefs with their pages',
          'Two texts compared word by word',
          'Hours billed once',
        ],
      },
      {
        title: 'Keeping clients informed',
        features: ['A page by link', 'Messages', 'Papers to sign'],
      },
    ],
  },
  examora: {
    tagline: 'The same fair test for everyone who applies.',
    highlights: ['A bank of questions', 'Grading without names', 'No score that nobody measured'],
    featureGroups: [
      {
        title: 'Testing',
        features: [
          'Nine types of questions',
          'More time for those who need it',
          'Practice by link',
        ],
      },
      {
        title: 'Deciding',
        features: ['Scorecards that open after one’s own', 'Candidates side by side'],
      },
    ],
  },
  inquira: {
    tagline: 'Forms answered one question at a time, in any language.',
    highlights: [
      'Questions that follow from answers',
      'Your own look',
      'Every answer arrives once',
    ],
    featureGroups: [
      {
        title: 'Asking',
        features: ['Templates to begin with', 'Translations', 'Two versions tried side by side'],
      },
      {
        title: 'Answers',
        features: ['As table, summary, CSV and PDF', 'Workflows that begin with an answer'],
      },
    ],
  },
  workstep: {
    tagline: 'Projects, tasks and who does what by when.',
    highlights: ['Boards, lists and timelines', 'Workload by person', 'Timesheets'],
    featureGroups: [
      {
        title: 'Tasks',
        features: ['Subtasks, dependencies and fields of your own', 'Rules that move tasks along'],
      },
      { title: 'Planning', features: ['Workload and timeline', 'Templates for what comes again'] },
    ],
  },
  crewden: {
    tagline: 'Everyone who works here, from first day to last payslip.',
    highlights: ['Records and org chart', 'Hiring and leaving', 'Rooms, desks and visitors'],
    featureGroups: [
      {
        title: 'People',
        features: [
          'A record for each person, open to those whom it concerns',
          'Contracts, letters and permits',
        ],
      },
      { title: 'Growing', features: ['Reviews, goals and training', 'Succession'] },
      { title: 'Workplace', features: ['Bookings and requests', 'Safety and incidents'] },
    ],
  },
  emblaro: {
    tagline: 'Logos, app icons and all that a website needs.',
    highlights: ['Logos and their variants', 'Favicons in all sizes', 'Mockups'],
    featureGroups: [
      {
        title: 'Your brand',
        features: [
          'Colours and font pairings as a style sheet',
          'How people with another colour vision see it',
        ],
      },
      { title: 'Pictures', features: ['Watermarks on many pictures at once'] },
    ],
  },
  glyphen: {
    tagline: 'Fifty thousand icons, and those of your house.',
    highlights: ['Nine collections, without a network', 'Palettes to share', 'Your own icons'],
  },
  huewell: {
    tagline: 'How the suite looks: colours, type and shapes.',
    highlights: ['A library of themes', 'Your own, saved as a file', 'Light and dark'],
  },
  retrivo: {
    tagline: 'Logos and colours of other companies, by their domain.',
    highlights: ['One domain or a whole list', 'All sizes in one archive'],
  },
  cubera: {
    tagline: 'Which blocks your editors offer, and how.',
    highlights: ['Favourites first', 'Shortcuts of your own', 'Presets'],
  },
  choosel: {
    tagline: 'How your apps are shown and arranged.',
    highlights: ['Folders and favourites', 'The same on all your devices'],
  },
  runnel: {
    tagline: 'Draw a workflow and try it out. Nothing of it runs yet.',
    highlights: ['Triggers, actions and logic', 'Test runs with made-up data', 'Breakpoints'],
  },
}

/** Its own text, or what the app says of itself. */
export function featureInfoOf(id: string): FeatureInfo | undefined {
  // The app is looked up even when the table has an entry for the id, because the next line may
  // need it. The match is exact, capitals included, and find gives undefined when nothing fits.
  const app = suiteApps().find((candidate) => candidate.id === id)
  // An entry in the table wins as a whole; its fields are not mixed with those of the app. For
  // 'jotwell' the app's description is ignored. For an id without an entry, the result is a
  // tagline alone if suiteApps() lists it, and undefined if it doesn't. The && keeps an unknown
  // app from being read for its description.
  return features[id] ?? (app && { tagline: app.description })
}

/** How much there is of something, counted where it is defined. */
export function figuresOf(id: string): { label: string; value: string }[] {
  // Every other id gets an empty list, not undefined, so the result can be mapped without a check,
  // and an empty length says that there is nothing to show. A second item with figures needs a
  // branch of its own here, since the list below counts what belongs to this one id.
  if (id !== 'gridmere') return []
  // Turns a number into the text that the return type asks for. String() adds no separators and
  // follows no locale, so 1234 becomes '1234', and zero becomes '0' rather than an empty text.
  const count = (label: string, counted: number) => ({ label, value: String(counted) })
  // The numbers are taken from the imported definitions on each call, so an entry added there
  // changes the figure without an edit here. Lists are counted by length and keyed records by
  // Object.keys, which counts keys whatever their values are. The first figure takes the sheet
  // part of the guide alone. The order here is the order in which the caller gets them.
  return [
    count('Functions', functionGuide.sheet.length),
    count('Kinds of column', Object.keys(propertyTypes).length),
    count('Kinds of chart', chartTypes.length),
    count('Ways to sum up a column', Object.keys(summaryKinds).length),
    count('Filters', Object.keys(operatorLabels).length),
    count('Services that fill columns', enrichmentProviderCatalogue.length),
  ]
}

/** These have a page of numbered sections, each in a colour of its own. */
export const numberedPages: Record<string, string | undefined> = {
  gridmere: 'bg-primary-fill text-white',
  jotwell: 'bg-amber-600 text-white',
  calendar: 'bg-blue-600 text-white',
  scrivana: 'bg-cyan-700 text-white',
  sharewick: 'bg-indigo-600 text-white',
}

/**
 * One heading with its rows. It isn't exported, but it is the return type of specsOf, so a change
 * of its fields reaches the callers of that function although they can't import the name.
 */
interface SpecGroup {
  /**
   * The heading of the group. specsOf uses two fixed ones, 'App' and 'What people can do', so it
   * can tell the groups apart within one result. It has nothing to do with app.category, which
   * turns up as the value of the row 'Kind'.
   */
  category: string
  /**
   * Rows keep their order, and both halves are finished text. Labels don't repeat within a group
   * that specsOf builds: they are either 'Address' and 'Kind', or one 'As …' for each role.
   */
  specs: { label: string; value: string }[]
}

/** Who does what in an app, as it says itself. */
export function specsOf(id: string): SpecGroup[] {
  // The same lookup as in featureInfoOf, but here the app is the sole source: an id with an entry
  // in the features table still gets no specs unless suiteApps() lists it too.
  const app = suiteApps().find((candidate) => candidate.id === id)
  // Leaves before anything of the app is read. The empty list differs from what a known app gets,
  // which has at least the group 'App'.
  if (!app) return []
  // An app may come without opens. The default puts an empty object in its place, so the role
  // lookups below find nothing instead of failing on undefined.
  const { opens = {} } = app
  // The fixed tuple sets the order of the rows, whatever the order of the keys in opens, and as
  // const keeps the names as literals so that they can index it. Returning [] from flatMap drops a
  // role without a text, an empty text included. With texts for editor and guest, the rows are 'As
  // guest' and then 'As editor'. A role beyond these four would not show until it is added to the
  // tuple.
  const roles = (['guest', 'viewer', 'editor', 'admin'] as const).flatMap((role) =>
    opens[role] ? [{ label: `As ${role}`, value: opens[role] }] : [],
  )
  // The group 'App' always comes first. The second is spread in only when at least one role has a
  // text, so that no heading stands over an empty list. The result for a known app therefore has
  // one group or two.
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

/**
 * Three fills for each category, one for each drawn picture, going from lighter to darker. They
 * are written without the #, which picturesOf puts in front; adding it here would double it. The
 * tuple type makes the compiler insist on three, and the undefined in the record type makes it
 * insist on a fallback for categories that aren't listed. Keys must match the category exactly.
 */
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

/**
 * The part of an item that picturesOf needs. Types are matched by shape, so a larger object with
 * these fields can be passed as it is.
 */
interface Pictured {
  /**
   * Used as the caption of the drawn pictures. It has no influence on the result when the item has
   * enough pictures of its own.
   */
  name: string
  /**
   * Chooses the colours and does not appear in the picture. It is a plain string, so a category
   * without shades is accepted and ends up grey.
   */
  category: string
  /**
   * May be left out, which counts the same as an empty list. The entries are handed on untouched,
   * so each must already be something the caller can use as the source of an image.
   */
  screenshots?: string[]
}

/** An item's own pictures once there are three, and until then plain ones with its name. */
export function picturesOf({ name, category, screenshots = [] }: Pictured): string[] {
  // Own pictures are used all together or not at all. With two, both are left aside and three
  // drawn ones are returned; with five, all five come back. Either way the caller gets at least
  // three. The array returned here is the item's own and not a copy, so sorting or changing it
  // would change the item.
  if (screenshots.length >= 3) return screenshots
  // Greys for a category without an entry, again three and again without the #, so that the index
  // below finds a colour in either case.
  const colors = shades[category] ?? ['6b7280', '4b5563', '374151']
  // There are as many words as there are colours, and i ties them together: 'Overview' takes the
  // first and lightest shade, 'Settings' the third and darkest. A fourth word would need a fourth
  // colour in every row of shades and in the greys, or its fill would read '#undefined'.
  return ['Overview', 'Features', 'Settings'].map((part, i) => {
    // The caption becomes text inside XML, where < would open a tag and & an entity, and either
    // could keep the picture from being drawn. Both are removed rather than escaped: 'Q&A <Pro>'
    // becomes 'QA Pro> - Overview'. The > may stay, as it is harmless in such text. The encoding
    // further down doesn't replace this step, because it is undone before the SVG is parsed.
    const text = `${name} - ${part}`.replace(/[<&]/g, '')
    // The xmlns is required, since an SVG loaded as an image is parsed as XML and is not drawn
    // without it. The rectangle fills the whole 800 by 500 box. With text-anchor at middle, x=400
    // centres the caption, but y sets its baseline: 262 lies 12 below the middle of 250, so that
    // letters of size 40 look centred in height.
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 800 500"><rect width="800" height="500" fill="#${colors[i]}"/><text x="400" y="262" fill="#fff" font-family="sans-serif" font-size="40" text-anchor="middle">${text}</text></svg>`
    // The picture travels inside the address itself, so nothing has to be fetched or stored.
    // Encoding is needed above all for the # of the colour, which would otherwise begin a fragment
    // and cut the image off there: fill="#3b82f6" becomes fill%3D%22%233b82f6%22. It also writes
    // letters beyond ASCII as UTF-8, which the charset in the prefix announces.
    return `data:image/svg+xml,${encodeURIComponent(svg)}`
  })
}
