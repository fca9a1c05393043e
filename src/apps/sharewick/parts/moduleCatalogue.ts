import type { equityNavigation } from '../frame/navigation/equityNavigation.ts'

export interface ModuleInfo {
  subtitle?: string
  quickTips?: string[]
}

/** A screen of the equity product: one that a section names, or one of the cap table itself. */
export type ModuleKey =
  | 'cap_table'
  | 'stakeholders'
  | 'rounds'
  | 'share_classes'
  | (typeof equityNavigation)[number]['subTabs'][number]['oldView']

/** What a screen says about itself, and what is good to know there. */
export const moduleCatalogue: Record<ModuleKey, ModuleInfo> = {
  cap_table: {
    subtitle: 'Who owns the company, now and fully diluted.',
    quickTips: [
      'Fully diluted counts options, warrants and the free pool as if they were shares.',
      'Compare the totals with the signed share register before you share them.',
      'Take a snapshot once the numbers match your records.',
    ],
  },
  stakeholders: {
    subtitle: 'Everyone who holds shares.',
    quickTips: [
      'Archive a holder who has left. Their history stays, and you can bring them back.',
      'An e-mail address lets holders see their own rows, and nobody else’s.',
    ],
  },
  rounds: {
    subtitle: 'How the company was financed.',
    quickTips: [
      'A SAFE or note round has a cap and a discount. Its price comes with the next priced round.',
      'Pre-money valuation plus the money raised is the post-money valuation.',
    ],
  },
  share_classes: {
    subtitle: 'The kinds of shares and their rights.',
    quickTips: [
      'Copy preferences, caps and ranks from the founding documents: payouts follow them exactly.',
    ],
  },

  company: { subtitle: 'Name, jurisdiction and share figures.' },
  portfolio: { subtitle: 'Your companies side by side.' },

  options: {
    subtitle: 'Options, RSUs and other equity for the team.',
    quickTips: [
      'A grant needs the board’s approval before it counts.',
      'Set the strike price from a current valuation, not from the last round.',
      'Vesting can start earlier than the grant, for example on the first day of work.',
    ],
  },
  exercises: {
    subtitle: 'Requests to turn vested options into shares.',
    quickTips: [
      'Approve only after the payment has arrived: the shares are issued at once.',
      'People who have left can exercise only until their window closes.',
    ],
  },
  tax_estimates: {
    subtitle: 'What an exercise may cost in tax.',
    quickTips: ['These are estimates. Ask a tax adviser before you withhold or pay.'],
  },
  stock_comp_expense: {
    subtitle: 'The cost of equity grants, month by month.',
    quickTips: ['A grant is valued on its grant date and booked over the time in which it vests.'],
  },

  safes: {
    subtitle: 'SAFEs and convertible notes that are not shares yet.',
    quickTips: [
      'Check whether a cap is pre-money or post-money: it changes how many shares it gives.',
      'Notes bear interest, which turns into shares as well.',
    ],
  },
  warrants: {
    subtitle: 'Rights to buy shares at a fixed price.',
    quickTips: ['Enter the expiry date: an expired warrant no longer dilutes anyone.'],
  },
  safe_activity: { subtitle: 'Every conversion, step by step.' },

  ledger: {
    subtitle: 'Every movement of shares.',
    quickTips: ['A mistake is undone by a reversal, so that the history stays complete.'],
  },
  snapshots: {
    subtitle: 'The cap table as it was on a day.',
    quickTips: ['Take one before a round closes, and one after.'],
  },
  audit: { subtitle: 'Who changed what, and when.' },
  reversibility: { subtitle: 'What can be undone, and what was.' },

  documents: {
    subtitle: 'The company’s papers in one place.',
    quickTips: ['Link a document to its holder, round or grant to find it there again.'],
  },
  debug: { subtitle: 'What was read from documents, and how surely.' },

  charts: { subtitle: 'Ownership as a picture.' },
  analytics: { subtitle: 'What stands out in the figures.' },

  scenarios: {
    subtitle: 'What the next rounds would do to everyone’s part.',
    quickTips: ['A scenario never changes the cap table.'],
  },
  waterfall: {
    subtitle: 'Who receives what when the company is sold.',
    quickTips: [
      'Preferences are paid first, by rank. Common shares get what is left.',
      'Fees, escrow and carve-outs come off before anyone is paid.',
    ],
  },
  equity_calc: { subtitle: 'What a grant could be worth.' },

  board: {
    subtitle: 'Directors, observers and their terms.',
    quickTips: ['Mark independent directors: committees and auditors ask for them.'],
  },
  consents: {
    subtitle: 'Decisions of the board in writing.',
    quickTips: ['Grants, new shares and rounds need one before they take effect.'],
  },

  alerts: { subtitle: 'What needs attention, and by when.' },
  valuations: {
    subtitle: 'What a share is worth, and how long that holds.',
    quickTips: [
      'In the US, a 409A valuation protects new grants for 12 months at most.',
      'A new round usually calls for a new valuation.',
    ],
  },
  issuance_compliance: {
    subtitle: 'Equity issued in the last twelve months, against the limits of your region.',
  },

  investors: {
    subtitle: 'Investors who can look in.',
    quickTips: [
      'Invite people by name where you can. A domain lets in everyone who has its address.',
    ],
  },
  portal: { subtitle: 'What investors see.' },
  investor_update: { subtitle: 'News and figures for your investors.' },
  public_profile: { subtitle: 'What anyone can read about the company.' },

  crewden_sync: { subtitle: 'People who joined or left, and what that means for their equity.' },
  ledgra_sync: { subtitle: 'Equity expense, handed over to the books.' },

  import_export: {
    subtitle: 'Your data, in and out.',
    quickTips: ['Download a full backup before a large import.'],
  },
  external_import: { subtitle: 'Bring a cap table over from another provider.' },
}

export const findModule = (key: string): ModuleInfo | undefined =>
  Object.hasOwn(moduleCatalogue, key) ? moduleCatalogue[key as ModuleKey] : undefined
