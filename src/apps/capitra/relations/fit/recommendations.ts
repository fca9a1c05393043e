/*
 * Turns a list of investors and their portfolio conflicts into five summary cards, in a fixed
 * order and present even when a count is zero. The function first picks out the groups it needs by
 * warmth, type and stage; each card then takes its title, text and priority from the size of its
 * group. Groups may overlap: a hot lead at the term sheet stage is named in two cards. Amounts are
 * written by the caller's own formatter.
 */
import {
  CircleCheck,
  FileSignature,
  Flame,
  type LucideIcon,
  Network,
  Snowflake,
} from 'lucide-react'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import type { Hue } from '../../parts/looks.ts'
import type { PortfolioConflict } from './portfolioConflicts.ts'

export interface Recommendation {
  icon: LucideIcon
  hue: Hue
  title: string
  description: string
  priority: 'high' | 'medium' | 'low'
}

/**
 * Zero takes the plural as well: 0 gives "Hot Leads", 1 gives "Hot Lead".
 */
const s = (count: number) => (count === 1 ? '' : 's')

/** What the pipeline asks for, in five cards. */
export function recommendationsFor(
  investors: readonly FundraiseInvestor[],
  conflicts: readonly Pick<PortfolioConflict, 'severity'>[],
  money: (amount: number) => string,
): Recommendation[] {
  // An investor whose firm is null or undefined is listed under their own name.
  const firms = (some: readonly FundraiseInvestor[]) =>
    some.map(({ firm, name }) => firm ?? name).join(', ')
  // Warmth alone isn't enough: a hot investor of another type is left out of this card.
  const hot = investors.filter(({ warmth, type }) => warmth === 'hot' && type === 'lead')
  const cold = investors.filter(({ warmth }) => warmth === 'cold')
  // An investor has one stage, so nobody is both here and among the term sheets.
  const committed = investors.filter(({ stage }) => stage === 'committed' || stage === 'wired')
  const sheets = investors.filter(({ stage }) => stage === 'term_sheet')
  // The overlap card gives both numbers: of 5 conflicts with 2 high ones it says 5 and 2. One high
  // conflict is enough to raise its priority.
  const serious = conflicts.filter(({ severity }) => severity === 'high').length
  return [
    {
      icon: Flame,
      hue: 'emerald',
      title: `${hot.length} Hot Lead${s(hot.length)} Active`,
      description:
        hot.length > 0
          ? `${firms(hot)} showing strong interest. Prioritize partner meetings and due diligence support.`
          : 'No lead is hot yet — find out who could set the terms.',
      priority: hot.length > 0 ? 'high' : 'low',
    },
    {
      icon: Snowflake,
      hue: 'amber',
      title: `${cold.length} Cold Relationship${s(cold.length)}`,
      description:
        cold.length > 0
          ? `${firms(cold)} haven't been engaged. Consider re-evaluating or warming up with content sharing.`
          : 'All relationships are warm or hot — excellent engagement.',
      priority: cold.length > 2 ? 'high' : 'low',
    },
    {
      icon: CircleCheck,
      hue: 'blue',
      title: `${committed.length} Committed Investor${s(committed.length)}`,
      description:
        committed.length > 0
          ? `${committed.map(({ firm, name, committedAmount = 0 }) => `${firm ?? name} (${money(committedAmount)})`).join(', ')} locked in.`
          : 'No commitments yet — focus on advancing pipeline.',
      priority: committed.length > 0 ? 'high' : 'medium',
    },
    {
      icon: FileSignature,
      hue: 'emerald',
      title: `${sheets.length} Term Sheet${s(sheets.length)} In Play`,
      description:
        sheets.length > 0
          ? `${firms(sheets)} at term sheet stage. Use for competitive tension with other investors.`
          : 'No term sheets yet — focus on moving investors through DD.',
      priority: sheets.length > 0 ? 'high' : 'medium',
    },
    {
      icon: Network,
      hue: 'violet',
      title: 'Portfolio Overlap Insight',
      description: `${conflicts.length} potential conflicts detected. ${serious} are high severity. Review the Conflicts tab for details.`,
      priority: serious > 0 ? 'high' : 'low',
    },
  ]
}
