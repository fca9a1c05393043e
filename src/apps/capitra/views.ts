import {
  Banknote,
  BookOpenCheck,
  Calculator,
  ChartNoAxesCombined,
  FileSignature,
  FolderLock,
  Gavel,
  HeartHandshake,
  House,
  Mails,
  Megaphone,
  MessagesSquare,
  NotebookPen,
  ScanSearch,
  SquareKanban,
  Swords,
  Users,
  Workflow,
} from 'lucide-react'
import type { ViewGroup } from '#core/frame/appViews.ts'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'
import { laterViews } from './later/laterViews.ts'

/** Every place of the app. A place, or a tab of one, shows once a folder beside this file lists a screen for it. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      {
        key: 'dashboard',
        label: 'Dashboard',
        icon: House,
        tabs: [
          { key: 'today', label: 'Today' },
          { key: 'command', label: 'Command Center', title: 'Command Center' },
          { key: 'warroom', label: 'Alerts', title: 'War Room' },
          { key: 'timeline', label: 'Timeline', title: 'Fundraising Timeline' },
        ],
      },
      {
        key: 'pipeline',
        label: 'Investors',
        icon: SquareKanban,
        tabs: [
          { key: 'board', label: 'Board', title: 'Pipeline' },
          { key: 'investors', label: 'List', title: 'Investors' },
          { key: 'scorecard', label: 'Scorecard', title: 'Investor Scorecard' },
          { key: 'network', label: 'Network Map', title: 'Network Map' },
          { key: 'relationship_graph', label: 'Introducers', title: 'Relationship Graph' },
        ],
      },
      {
        key: 'analytics',
        label: 'Analytics',
        icon: ChartNoAxesCombined,
        tabs: [
          { key: 'funnel', label: 'Funnel' },
          { key: 'outreach_analytics', label: 'Outreach', title: 'Outreach Analytics' },
          { key: 'momentum', label: 'Momentum', title: 'Momentum Tracker' },
          { key: 'health_score', label: 'Health Score', title: 'Health Score' },
        ],
      },
      { key: 'playbook', label: 'Playbook', title: 'Fundraise Playbook', icon: BookOpenCheck },
    ],
  },
  {
    label: 'Outreach',
    views: [
      {
        key: 'outreach',
        label: 'Outreach',
        icon: Mails,
        tabs: [
          { key: 'followup_queue', label: 'Follow-Ups', title: 'Follow-Up Queue' },
          { key: 'cadence', label: 'Cadence', title: 'Follow-up Cadence' },
          { key: 'tracker', label: 'Tracker' },
          { key: 'email_sequences', label: 'Sequences', title: 'Email Sequence Builder' },
          { key: 'meetings', label: 'Meetings' },
          { key: 'intros', label: 'Intros' },
          { key: 'email_templates', label: 'Templates', title: 'Email Templates' },
        ],
      },
      {
        key: 'updates',
        label: 'Updates',
        icon: Megaphone,
        tabs: [
          { key: 'compose', label: 'Compose', title: 'Investor Update Composer' },
          { key: 'history', label: 'History' },
          { key: 'insights', label: 'Insights' },
        ],
      },
      {
        key: 'health',
        label: 'Relationships',
        icon: HeartHandshake,
        tabs: [
          { key: 'relationships', label: 'Health', title: 'Relationship Health' },
          { key: 'sentiment', label: 'Sentiment', title: 'Sentiment Analysis' },
          { key: 'signal_intel', label: 'Signals', title: 'Signal Intelligence' },
          { key: 'comm_timeline', label: 'Timeline', title: 'Communication Timeline' },
        ],
      },
      {
        key: 'meetingprep',
        label: 'Preparation',
        icon: MessagesSquare,
        tabs: [
          { key: 'briefs', label: 'Briefs', title: 'Meeting Prep Briefs' },
          { key: 'meeting_notes', label: 'Notes', title: 'Meeting Notes' },
          { key: 'objections', label: 'Objections', title: 'Objection Handler' },
          { key: 'qabank', label: 'Q&A Bank', title: 'Investor Q&A Bank' },
          { key: 'pitch_practice', label: 'Pitch Practice', title: 'Pitch Practice Room' },
          { key: 'refcheck', label: 'References', title: 'Reference Check Prep' },
        ],
      },
      {
        key: 'intelligence',
        label: 'Research',
        icon: ScanSearch,
        tabs: [
          { key: 'fit', label: 'Investor Fit', title: 'Investor Intelligence' },
          { key: 'comparables', label: 'Comparables', title: 'Investor Comparables' },
          { key: 'personas', label: 'Personas', title: 'Investor Personas' },
          { key: 'lp_intel', label: 'LPs', title: 'LP Intelligence' },
          { key: 'fund_matcher', label: 'Fund Matcher', title: 'Fund Mandate Matcher' },
          { key: 'syndicate', label: 'Syndicate', title: 'Syndicate Builder' },
        ],
      },
      { key: 'automations', label: 'Automations', title: 'Fundraise Automations', icon: Workflow },
    ],
  },
  {
    label: 'Materials',
    views: [
      {
        key: 'dataroom',
        label: 'Data Room',
        icon: FolderLock,
        tabs: [
          { key: 'documents', label: 'Documents' },
          { key: 'access', label: 'Who Read What' },
          { key: 'portal', label: 'Investor Portal', title: 'Investor Portal' },
          { key: 'dd_center', label: 'Due Diligence', title: 'Due Diligence Response Center' },
        ],
      },
      {
        key: 'board',
        label: 'Board',
        icon: Users,
        tabs: [
          { key: 'management', label: 'Board', title: 'Board Management' },
          { key: 'board_prep', label: 'Next Meeting', title: 'Board Meeting Prep' },
        ],
      },
      {
        key: 'competitive',
        label: 'Market',
        icon: Swords,
        tabs: [
          { key: 'competitors', label: 'Competitors', title: 'Competitive Landscape' },
          { key: 'benchmarks', label: 'Benchmarks', title: 'Deal Benchmarking' },
        ],
      },
    ],
  },
  {
    label: 'Tools',
    views: [
      {
        key: 'simulator',
        label: 'Modelling',
        icon: Calculator,
        tabs: [
          { key: 'round', label: 'Round', title: 'Round Simulator' },
          { key: 'scenarios', label: 'Scenarios', title: 'Scenario War Room' },
          { key: 'captable', label: 'Cap Table', title: 'Cap Table' },
          { key: 'convertible_modeler', label: 'Convertibles', title: 'Convertible Modeler' },
          { key: 'waterfall', label: 'Waterfall', title: 'Liquidation Waterfall' },
          { key: 'exits', label: 'Exits', title: 'Exit & Returns Modeling' },
          { key: 'round_economics', label: 'Economics', title: 'Round Economics' },
          { key: 'equity_vesting', label: 'Vesting', title: 'Equity & Vesting' },
        ],
      },
      {
        key: 'termsheet',
        label: 'Term Sheets',
        icon: FileSignature,
        tabs: [
          { key: 'terms', label: 'Terms', title: 'Term Sheet Builder' },
          { key: 'ts_compare', label: 'Compare', title: 'Term Sheet Compare' },
          { key: 'ts_analyzer', label: 'Analyzer', title: 'Term Sheet Analyzer' },
          { key: 'val_defense', label: 'Valuation Defense', title: 'Valuation Defense Kit' },
        ],
      },
      {
        key: 'closing',
        label: 'Closing',
        icon: Banknote,
        tabs: [
          { key: 'overview', label: 'Overview' },
          { key: 'commitment_ledger', label: 'Ledger', title: 'Commitment Ledger' },
          { key: 'closing_tracker', label: 'Documents', title: 'Closing Tracker' },
          { key: 'round_close_ops', label: 'Checklist', title: 'Round Close Ops' },
          { key: 'war_room', label: 'Workstreams', title: 'Deal Room War Room' },
          { key: 'postclose', label: 'After the Close', title: 'Post-Close 90-Day Playbook' },
        ],
      },
      {
        key: 'legal',
        label: 'Legal & Risks',
        icon: Gavel,
        tabs: [
          { key: 'entities', label: 'Legal', title: 'Legal & Compliance' },
          { key: 'compliance', label: 'Compliance', title: 'Compliance & Regulatory' },
          { key: 'risks', label: 'Risk Register', title: 'Risk Register' },
        ],
      },
      {
        key: 'journal',
        label: 'Journal',
        icon: NotebookPen,
        tabs: [
          { key: 'diary', label: 'Journal', title: 'Fundraise Journal' },
          { key: 'expenses', label: 'Expenses', title: 'Fundraise Expenses' },
          { key: 'retro', label: 'Funnel in Retrospect', title: 'Fundraise Retrospective' },
          { key: 'fundraise_retro', label: 'Retrospective', title: 'Retrospective' },
        ],
      },
    ],
  },
]

export const views: readonly ViewGroup[] = [
  ...withScreens(
    places,
    import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
  ),
  { views: laterViews },
]

/** Where a view stands that is a tab of another place: "waterfall" is "simulator/waterfall". */
export function placeOfTab(asked: string): string | undefined {
  // One view had two names.
  const key = asked === 'command_center' ? 'command' : asked
  const all = views.flatMap((group) => group.views)
  if (all.some((view) => view.key === key)) return undefined
  const place = all.find(({ tabs }) => tabs?.some((tab) => tab.key === key))
  return place && `${place.key}/${key}`
}
