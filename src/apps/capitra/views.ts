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
          { key: 'command', label: 'Command Center' },
          { key: 'warroom', label: 'Alerts' },
          { key: 'timeline', label: 'Timeline' },
        ],
      },
      {
        key: 'pipeline',
        label: 'Investors',
        icon: SquareKanban,
        tabs: [
          { key: 'board', label: 'Board' },
          { key: 'investors', label: 'List' },
          { key: 'scorecard', label: 'Scorecard' },
          { key: 'network', label: 'Network Map' },
          { key: 'relationship_graph', label: 'Introducers' },
        ],
      },
      {
        key: 'analytics',
        label: 'Analytics',
        icon: ChartNoAxesCombined,
        tabs: [
          { key: 'funnel', label: 'Funnel' },
          { key: 'outreach_analytics', label: 'Outreach' },
          { key: 'momentum', label: 'Momentum' },
          { key: 'health_score', label: 'Health Score' },
        ],
      },
      { key: 'playbook', label: 'Playbook', icon: BookOpenCheck },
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
          { key: 'followup_queue', label: 'Follow-Ups' },
          { key: 'cadence', label: 'Cadence' },
          { key: 'tracker', label: 'Tracker' },
          { key: 'email_sequences', label: 'Sequences' },
          { key: 'meetings', label: 'Meetings' },
          { key: 'intros', label: 'Intros' },
          { key: 'email_templates', label: 'Templates' },
        ],
      },
      {
        key: 'updates',
        label: 'Updates',
        icon: Megaphone,
        tabs: [
          { key: 'compose', label: 'Compose' },
          { key: 'history', label: 'History' },
          { key: 'insights', label: 'Insights' },
        ],
      },
      {
        key: 'health',
        label: 'Relationships',
        icon: HeartHandshake,
        tabs: [
          { key: 'relationships', label: 'Health' },
          { key: 'sentiment', label: 'Sentiment' },
          { key: 'signal_intel', label: 'Signals' },
          { key: 'comm_timeline', label: 'Timeline' },
        ],
      },
      {
        key: 'meetingprep',
        label: 'Preparation',
        icon: MessagesSquare,
        tabs: [
          { key: 'briefs', label: 'Briefs' },
          { key: 'meeting_notes', label: 'Notes' },
          { key: 'objections', label: 'Objections' },
          { key: 'qabank', label: 'Q&A Bank' },
          { key: 'pitch_practice', label: 'Pitch Practice' },
          { key: 'refcheck', label: 'References' },
        ],
      },
      {
        key: 'intelligence',
        label: 'Research',
        icon: ScanSearch,
        tabs: [
          { key: 'fit', label: 'Investor Fit' },
          { key: 'comparables', label: 'Comparables' },
          { key: 'personas', label: 'Personas' },
          { key: 'lp_intel', label: 'LPs' },
          { key: 'fund_matcher', label: 'Fund Matcher' },
          { key: 'syndicate', label: 'Syndicate' },
        ],
      },
      { key: 'automations', label: 'Automations', icon: Workflow },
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
          { key: 'portal', label: 'Investor Portal' },
          { key: 'dd_center', label: 'Due Diligence' },
        ],
      },
      {
        key: 'board',
        label: 'Board',
        icon: Users,
        tabs: [
          { key: 'management', label: 'Board' },
          { key: 'board_prep', label: 'Next Meeting' },
        ],
      },
      {
        key: 'competitive',
        label: 'Market',
        icon: Swords,
        tabs: [
          { key: 'competitors', label: 'Competitors' },
          { key: 'benchmarks', label: 'Benchmarks' },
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
          { key: 'round', label: 'Round' },
          { key: 'scenarios', label: 'Scenarios' },
          { key: 'captable', label: 'Cap Table' },
          { key: 'convertible_modeler', label: 'Convertibles' },
          { key: 'waterfall', label: 'Waterfall' },
          { key: 'exits', label: 'Exits' },
          { key: 'round_economics', label: 'Economics' },
          { key: 'equity_vesting', label: 'Vesting' },
        ],
      },
      {
        key: 'termsheet',
        label: 'Term Sheets',
        icon: FileSignature,
        tabs: [
          { key: 'terms', label: 'Terms' },
          { key: 'ts_compare', label: 'Compare' },
          { key: 'ts_analyzer', label: 'Analyzer' },
          { key: 'val_defense', label: 'Valuation Defense' },
        ],
      },
      {
        key: 'closing',
        label: 'Closing',
        icon: Banknote,
        tabs: [
          { key: 'overview', label: 'Overview' },
          { key: 'commitment_ledger', label: 'Ledger' },
          { key: 'closing_tracker', label: 'Documents' },
          { key: 'round_close_ops', label: 'Checklist' },
          { key: 'war_room', label: 'Workstreams' },
          { key: 'postclose', label: 'After the Close' },
        ],
      },
      {
        key: 'legal',
        label: 'Legal & Risks',
        icon: Gavel,
        tabs: [
          { key: 'entities', label: 'Legal' },
          { key: 'compliance', label: 'Compliance' },
          { key: 'risks', label: 'Risk Register' },
        ],
      },
      {
        key: 'journal',
        label: 'Journal',
        icon: NotebookPen,
        tabs: [
          { key: 'diary', label: 'Journal' },
          { key: 'expenses', label: 'Expenses' },
          { key: 'retro', label: 'Funnel in Retrospect' },
          { key: 'fundraise_retro', label: 'Retrospective' },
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
export function placeOfTab(key: string): string | undefined {
  const all = views.flatMap((group) => group.views)
  if (all.some((view) => view.key === key)) return undefined
  const place = all.find(({ tabs }) => tabs?.some((tab) => tab.key === key))
  return place && `${place.key}/${key}`
}
