/*
 * Gathers four views on investor fit behind one tab control: the ranked list, advice, conflicts
 * with competitors, and comparable deals. Conflicts are found by holding the open investors
 * against the competitor records of the current scope. That one result feeds the count in the tab
 * label, the advice and the conflict list, so the three agree. Comparable deals come from their
 * own register and don't depend on the investors, although the whole page gives way to a
 * placeholder while no investor is open.
 */
import { ShieldCheck } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { lookOf, looksOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { NoteBox } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { hues } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { competitors } from '../market/competitors.ts'
import { NoInvestors } from '../NoInvestors.tsx'
import { comparableDeals, relevances } from './comparableDeals.ts'
import { InvestorFitList } from './InvestorFitList.tsx'
import { type PortfolioConflict, portfolioConflicts } from './portfolioConflicts.ts'
import { recommendationsFor } from './recommendations.ts'

/**
 * Keyed by the severity of a `PortfolioConflict`, which `Conflicts` uses directly as an index. A
 * new severity there needs an entry here.
 */
const severities = looksOf({
  high: { label: 'High risk', hue: 'red' },
  medium: { label: 'Medium risk', hue: 'amber' },
  low: { label: 'Low risk', hue: 'blue' },
})
/**
 * The keys are the values of the tab state and their order is the order of the control. A key
 * added here shows up as a tab at once, but has no content until a branch for it is added in the
 * render below.
 */
const tabs = {
  fit: 'Fit',
  advice: 'What to do',
  conflicts: 'Conflicts',
  deals: 'Comparable deals',
} as const

/** Who fits this round, and who holds a competitor. */
export default function InvestorIntelligence() {
  const { openInvestors, scopeId } = useFundraiseState()
  const { short } = useMoney()
  const [tab, setTab] = useState<keyof typeof tabs>('fit')
  // The competitors are read from the records of the market register, limited to `scopeId`, so a
  // change to that list changes the conflicts here.
  const { rows } = competitors.records.useList(scopeId)
  // Worked out whichever tab is open, because the label of the conflicts tab shows the count and
  // the advice uses the result too.
  const conflicts = useMemo(() => portfolioConflicts(openInvestors, rows), [openInvestors, rows])
  // Comes after every hook, since returning earlier would change the number of hooks once the
  // first investor is added.
  if (openInvestors.length === 0) {
    return <NoInvestors>How well each fits your round, and why, is worked out here.</NoInvestors>
  }
  // Only the chosen tab is mounted. Leaving the fit tab therefore discards the state of
  // `InvestorFitList`, and its search is empty on return. The conflict count is added to the label
  // only when it isn't 0: three conflicts read as "Conflicts 3", none as "Conflicts". Relevance is
  // looked up through `lookOf` because a deal stores it as a plain string, not as one of the known
  // keys.
  return (
    <>
      <SegmentedControl
        label="Show"
        options={Object.entries(tabs).map(([value, label]) => ({
          value: value as keyof typeof tabs,
          label: value === 'conflicts' && conflicts.length ? `${label} ${conflicts.length}` : label,
        }))}
        value={tab}
        onValueChange={setTab}
      />
      {tab === 'fit' && <InvestorFitList />}
      {tab === 'advice' && (
        <ul className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2">
          {recommendationsFor(openInvestors, conflicts, short).map(
            ({ icon: Icon, hue, title, description, priority }) => (
              <li key={title}>
                <Card className="flex h-full gap-3">
                  <span
                    className={cn(
                      'flex size-9 shrink-0 items-center justify-center rounded-md',
                      hues[hue].color,
                      hues[hue].tint,
                    )}
                  >
                    <Icon aria-hidden className="size-4" />
                  </span>
                  <div className="min-w-0 flex-1">
                    <h2 className="flex items-center gap-2 font-medium">
                      {title}
                      {priority === 'high' && <Badge tone="destructive">Action Needed</Badge>}
                    </h2>
                    <p className="text-muted-foreground">{description}</p>
                  </div>
                </Card>
              </li>
            ),
          )}
        </ul>
      )}
      {tab === 'conflicts' &&
        (conflicts.length > 0 ? (
          <Conflicts conflicts={conflicts} />
        ) : (
          <EmptyState
            icon={ShieldCheck}
            title="No conflicts found"
            description="Investors who hold one of your competitors would stand here."
          />
        ))}
      {tab === 'deals' && (
        <OpenEntries
          register={comparableDeals}
          head={({ company, relevance, round, amount, date, leadInvestor }) => (
            <span className="flex items-center gap-3">
              <span className="truncate">{company}</span>
              <LookBadge look={lookOf(relevances, relevance)} />
              <span className="min-w-0 flex-1 truncate font-normal text-muted-foreground">
                {round} <span className="text-success">{amount}</span> {date && `• ${date}`}
              </span>
              <span className="truncate font-normal text-muted-foreground text-xs">
                {leadInvestor}
              </span>
            </span>
          )}
          body={({ insight, leadInvestor }) =>
            insight && (
              <NoteBox
                title={leadInvestor ? `Lead: ${leadInvestor}` : 'What it tells you'}
                hue="blue"
              >
                💡 {insight}
              </NoteBox>
            )
          }
        />
      )}
    </>
  )
}

/**
 * One investor can hold several competitors and so appear more than once, which is why the key
 * joins the investor's id with the company. Expects at least one conflict: the caller shows its
 * own placeholder for none, and an empty array would give an empty list.
 */
const Conflicts = ({ conflicts }: { conflicts: readonly PortfolioConflict[] }) => (
  <ul className="flex flex-col gap-3">
    {conflicts.map(({ investor, severity, conflictCompany, analysis }) => (
      <li key={`${investor.id} ${conflictCompany}`}>
        <Card className="flex flex-col gap-1">
          <h2 className="flex items-center gap-2 font-medium">
            <span className="min-w-0 truncate">
              {investor.name} {investor.firm && `(${investor.firm})`}
            </span>
            <LookBadge look={severities[severity]} />
          </h2>
          <p>Conflict: {conflictCompany} in portfolio</p>
          <p className="text-muted-foreground">{analysis}</p>
        </Card>
      </li>
    ))}
  </ul>
)
