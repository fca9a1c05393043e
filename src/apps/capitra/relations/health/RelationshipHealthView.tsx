/*
 * Lists the open investors with their computed health, the lowest score first, under four summary
 * figures. Each investor is paired with its RelationshipHealth in a Line; the search text and the
 * chosen trend then narrow those lines for the table, while the figures go on counting them all.
 * Opening a row stores the investor's id in the shared fundraise state. The columns stand below
 * the component as a module constant, which works because they are read only when it renders.
 */
import { Search } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { mean } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { choicesOf } from '../../parts/looks.ts'
import { LookBadge, StageBadge } from '../../parts/marks.tsx'
import { hues } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { contactText } from '../contactText.ts'
import { investorColumn } from '../investorColumn.tsx'
import { NoInvestors } from '../NoInvestors.tsx'
import { computeRelationshipHealth, type RelationshipHealth } from './computeRelationshipHealth.ts'
import { healthTrends, riskLevels } from './healthLooks.ts'

/**
 * Keeps the investor beside its health, so that cells and sort keys can use both without computing
 * the health again.
 */
interface Line {
  investor: FundraiseInvestor
  health: RelationshipHealth
}

/**
 * Text classes for the next action, by its urgency.
 */
const urgencies: Record<string, string> = {
  low: 'text-muted-foreground',
  medium: hues.amber.color,
  high: hues.red.color,
}

/**
 * The first threshold reached decides, so they must run from high to low: 80 gives green, 79 blue,
 * 59 amber and 39 red.
 */
const bandOf = (score: number) =>
  score >= 80 ? '#10b981' : score >= 60 ? '#3b82f6' : score >= 40 ? '#f59e0b' : '#ef4444'

/** Whom the founders are losing, the most endangered first. */
export default function RelationshipHealthView() {
  const { openInvestors, now, setSelectedInvestorId } = useFundraiseState()
  const [search, setSearch] = useState('')
  const [trend, setTrend] = useState('')
  // `map` builds a new array, so the in-place sort leaves the shared `openInvestors` in its own
  // order.
  const lines = useMemo(
    () =>
      openInvestors
        .map((investor): Line => ({ investor, health: computeRelationshipHealth(investor, now) }))
        .sort((a, b) => a.health.overallScore - b.health.overallScore),
    [openInvestors, now],
  )
  // Both conditions must hold. An empty `trend` is the "Any trend" choice and lets every line
  // pass; a missing firm is searched as empty text.
  const shown = useMemo(
    () =>
      lines.filter(
        ({ investor, health }) =>
          (!trend || health.trend === trend) &&
          matchesSearch(search, [investor.name, investor.firm ?? '']),
      ),
    [lines, search, trend],
  )
  // Tests `lines` and not `shown`: a search without a hit must keep the toolbar on screen so that
  // it can be changed. The return comes after the hooks, which have to run in the same order on
  // each render.
  if (lines.length === 0) {
    return <NoInvestors>How well each relationship holds up is worked out here.</NoInvestors>
  }
  // Counts over `lines`, so the figures stay put while someone searches or filters.
  const count = (wanted: RelationshipHealth['trend']) =>
    lines.filter(({ health }) => health.trend === wanted).length
  return (
    <>
      <FigureRow>
        <Figure
          label="Average health"
          value={Math.round(mean(lines.map(({ health }) => health.overallScore)))}
          detail="of 100"
        />
        <Figure label="At risk" value={count('critical')} detail="Long silence or little warmth" />
        <Figure label="Declining" value={count('declining')} detail="Write before it gets worse" />
        <Figure label="Rising" value={count('rising')} detail="Ask them for more" />
      </FigureRow>
      <Toolbar>
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Trend"
          className="w-40"
          value={trend}
          onValueChange={setTrend}
          options={[
            { value: '', label: 'Any trend' },
            ...choicesOf(healthTrends).map(({ value, label }) => ({ value, label })),
          ]}
        />
      </Toolbar>
      <DataTable
        label="Relationships"
        columns={columns}
        rows={shown}
        rowId={({ investor }) => investor.id}
        fill
        onOpen={({ investor }) => setSelectedInvestorId(investor.id)}
        empty={<EmptyState icon={Search} title="Nobody fits" />}
      />
    </>
  )
}

/**
 * The hidden columns at the end show three of the parts that make up the overall score.
 */
const columns: Column<Line>[] = [
  investorColumn(),
  {
    id: 'score',
    header: 'Health',
    width: 110,
    sort: ({ health }) => health.overallScore,
    // The bar takes a fraction from 0 to 1, hence the division: a score of 69 fills 0.69 of it, in
    // blue.
    cell: ({ health }) => (
      <span className="flex items-center gap-2">
        <span className="w-6 text-right font-semibold tabular-nums">{health.overallScore}</span>
        <Bar fraction={health.overallScore / 100} color={bandOf(health.overallScore)} />
      </span>
    ),
  },
  {
    id: 'trend',
    header: 'Trend',
    width: 110,
    sort: ({ health }) => health.trend,
    cell: ({ health }) => <LookBadge look={healthTrends[health.trend]} />,
  },
  {
    id: 'risk',
    header: 'Risk',
    width: 140,
    // Ranks by severity, because the names in alphabetical order would put critical before high
    // and low. A new risk level has to be added here too, or `indexOf` gives -1 and it ranks below
    // low.
    sort: ({ health }) => ['low', 'medium', 'high', 'critical'].indexOf(health.riskLevel),
    cell: ({ health }) => <LookBadge look={riskLevels[health.riskLevel]} />,
  },
  {
    id: 'contact',
    header: 'Last contact',
    width: 130,
    // Investors without a contact date carry 30 days in their health. The 9999 sets them apart
    // from those who really were last contacted 30 days ago.
    sort: ({ investor, health }) => (investor.lastContactDate ? health.daysSinceContact : 9999),
    cell: ({ investor, health }) => (
      <span className={cn(health.daysSinceContact > 7 && hues.amber.color)}>
        {contactText(investor, health.daysSinceContact)}
      </span>
    ),
  },
  {
    id: 'next',
    header: 'Next',
    width: 230,
    cell: ({ health }) => (
      <span className={urgencies[health.nextActionUrgency]}>{health.nextAction}</span>
    ),
  },
  {
    id: 'stage',
    header: 'Stage',
    width: 130,
    hidden: true,
    cell: ({ investor }) => <StageBadge stage={investor.stage} />,
  },
  ...(
    [
      ['engagementScore', 'Engagement', 'Pipeline stage engagement'],
      ['responsiveness', 'Response', 'Warmth-based responsiveness'],
      ['momentum', 'Fit', 'Thesis fit momentum'],
    ] as const
  ).map(
    ([key, header, meaning]): Column<Line> => ({
      id: key,
      header,
      width: 100,
      align: 'right',
      hidden: true,
      // The key picks the score out of the health object, and `as const` above keeps it narrow
      // enough for that lookup to type-check. Note that the `momentum` score appears under the
      // header "Fit".
      sort: ({ health }) => health[key],
      cell: ({ health }) => <span title={meaning}>{health[key]}</span>,
    }),
  ),
]
