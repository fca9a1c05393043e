/*
 * Makes a view of each entry in a table of keys and labels. They share one icon and one screen,
 * which differs only in its title, so a line in the table is all that a further view needs.
 */
import { Compass } from 'lucide-react'
import { createElement } from 'react'
import type { AppView } from '#core/frame/appViews.ts'
import { ComingSoonView } from './ComingSoonView.tsx'

/** Their addresses are known, and nothing leads there yet. */
const titles = {
  deck: 'Pitch Deck',
  financials: 'Financials',
  integrations: 'Integrations',
  diligence: 'Due Diligence',
  qa: 'Q&A War Room',
  heatmap: 'Relationship Heatmap',
  round_report: 'Round Report',
  readiness: 'Raise Readiness',
  narrative: 'Narrative Builder',
  investor_onboarding: 'Investor Onboarding & KYC',
  ic_memo: 'IC Memo Generator',
  investor_matchmaker: 'Investor Matchmaker',
  portfolio_analyzer: 'Portfolio Analyzer',
  allocation_strategy: 'Allocation Strategy',
  investor_dossier: 'Investor Dossier',
  investor_report: 'Investor Report',
} as const

export const laterViews: readonly AppView[] = Object.entries(titles).map(([key, label]) => ({
  key,
  label,
  icon: Compass,
  isUnlisted: true,
  // Made with createElement because a .ts file can't hold JSX.
  screen: () => createElement(ComingSoonView, { title: label }),
}))
