/*
 * Draws the analytics screen of one pipeline: a bar of tabs with the period picker and the export
 * menu, and under it the panels of figures. Deals pass through useCountedDeals to become `all`,
 * and the period narrows `all` to `chosen`, from which the summary is computed. Panels that depend
 * on the period get `chosen`; those with a span of their own get `all`, and a few take no deals
 * from here and read their own data. One clock from useClock serves the filter and the panels
 * alike, so that their figures refer to the same moment.
 */
import { ChartColumn } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { preloadCharts } from '#core/ui/ChartCard.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import {
  computeAnalyticsSummary,
  filterDealsByPeriod,
  type Period,
  periods,
} from '#lib/deals/figures.ts'
import { CrmView } from '../parts/CrmView.tsx'
import { useDesk } from '../parts/desk.ts'
import { MissingRates } from '../parts/MissingRates.tsx'
import { useCrm } from '../records/crm.ts'
import { ActivityEffectiveness } from './ActivityEffectiveness.tsx'
import { BestTimeToSend } from './BestTimeToSend.tsx'
import { ExportMenu } from './ExportMenu.tsx'
import { useClock, useCountedDeals } from './figuresOf.ts'
import { Later } from './Later.tsx'
import { LeadSourceRoiPanel } from './LeadSourceRoiPanel.tsx'
import { Overview } from './Overview.tsx'
import { PipelineComparison } from './PipelineComparison.tsx'
import { RepScorecard } from './RepScorecard.tsx'
import { RevenueForecastPanel } from './RevenueForecastPanel.tsx'
import { StageConversionFlow } from './StageConversionFlow.tsx'
import { StageHealthPanel } from './StageHealthPanel.tsx'
import { WinLossAnalysis } from './WinLossAnalysis.tsx'

// Runs once, when the module is first evaluated and before anything here is rendered, not each
// time the view is drawn.
preloadCharts()

/**
 * `as const` keeps each value a literal, from which Tab is derived. A new tab needs an entry here,
 * a TabPanel with the same value, and a decision whether it belongs in the list behind
 * `hasPeriod`.
 */
const tabs = [
  { value: 'overview', label: 'Overview' },
  { value: 'forecast', label: 'Forecast' },
  { value: 'stages', label: 'Stages' },
  { value: 'outcomes', label: 'Won & lost' },
  { value: 'people', label: 'People' },
  { value: 'sources', label: 'Sources' },
  { value: 'activity', label: 'Activity' },
] as const
type Tab = (typeof tabs)[number]['value']

/**
 * The child is a function, so LoadedAnalytics is created only when CrmView calls it, and its hooks
 * run below that gate.
 */
export default function AnalyticsView() {
  return <CrmView needsActivities>{() => <LoadedAnalytics />}</CrmView>
}

/** What came in, what will, and where deals get stuck. */
function LoadedAnalytics() {
  const { pipelineDeals, stages, activities, canEdit, pipeline, deals } = useCrm()
  const { ask } = useDesk()
  const [tab, setTab] = useState<Tab>('overview')
  const [period, setPeriod] = useState<Period>('all')
  const clock = useClock()
  const all = useCountedDeals(pipelineDeals)
  // The picker shows `period` at once, while the figures follow `shownPeriod` in a render of lower
  // priority. For a moment the picker may therefore name the new period above figures of the old
  // one.
  const shownPeriod = useDeferredValue(period)
  const chosen = useMemo(
    () => filterDealsByPeriod(all, shownPeriod, clock.now),
    [all, shownPeriod, clock],
  )
  const summary = useMemo(() => computeAnalyticsSummary(chosen), [chosen])

  // This stands after the hooks because they must run in the same order on every render. The test
  // is on `deals`, not on the `pipelineDeals` that feed the figures, so a lack of the latter alone
  // doesn't bring up this invitation.
  if (deals.length === 0) {
    return (
      <EmptyState
        icon={ChartColumn}
        title="Add deals to unlock insights"
        description="Analytics will show win rates, pipeline velocity, forecasts, and more once you have deals in your pipeline."
        actionLabel={canEdit ? 'Create a Deal' : undefined}
        onAction={() => ask({ kind: 'deal' })}
        tips={['Track win rate and conversion over time', 'See pipeline value by stage']}
      />
    )
  }

  // Built once and placed in one of two spots: beside the tabs or, on the Stages tab, inside
  // PipelineComparison.
  const choice = (
    <Select
      size="sm"
      aria-label="Period"
      className="w-40"
      value={period}
      onValueChange={setPeriod}
      options={[...periods]}
    />
  )
  // These say themselves what they are about.
  const hasPeriod = !['sources', 'people', 'forecast', 'activity'].includes(tab)
  // A new object on each render, but it is spread into props, so a memoized panel compares the
  // four fields and not this wrapper.
  const counted = { deals: chosen, stages, activities, clock }
  return (
    <div className="mx-auto flex w-full max-w-7xl flex-col gap-4">
      <Tabs
        label="Analytics"
        tabs={[...tabs]}
        value={tab}
        onValueChange={setTab}
        // On a phone, the tabs have a line of their own.
        className="max-sm:[&>div:first-child]:flex-wrap"
        end={
          <div className="ml-auto flex min-w-0 flex-wrap items-center justify-end gap-2 max-sm:pb-2 sm:shrink-0">
            <MissingRates />
            {hasPeriod && tab !== 'stages' && choice}
            <ExportMenu deals={hasPeriod ? chosen : all} all={all} />
          </div>
        }
      >
        <TabPanel value="overview">
          <Overview {...counted} all={all} summary={summary} />
        </TabPanel>
        <TabPanel value="forecast">
          <RevenueForecastPanel deals={all} stages={stages} clock={clock} />
        </TabPanel>
        <TabPanel value="stages" className="flex flex-col gap-4">
          <PipelineComparison {...counted} all={all} choice={choice} />
          <Later>
            <div className="grid grid-cols-1 gap-4 @4xl/view:grid-cols-2">
              <StageConversionFlow deals={chosen} stages={stages} />
              <StageHealthPanel deals={chosen} stages={stages} now={clock.now} />
            </div>
          </Later>
        </TabPanel>
        <TabPanel value="outcomes">
          <WinLossAnalysis deals={chosen} stages={stages} />
        </TabPanel>
        <TabPanel value="people">
          <RepScorecard />
        </TabPanel>
        <TabPanel value="sources">
          <LeadSourceRoiPanel deals={all} clock={clock} />
        </TabPanel>
        <TabPanel value="activity" className="flex flex-col gap-4">
          <ActivityEffectiveness deals={all} activities={activities} />
          <BestTimeToSend />
        </TabPanel>
      </Tabs>
      <p className="text-muted-foreground text-xs">
        Figures of {tab === 'people' ? 'all pipelines' : `“${pipeline?.name}”`}. Days and months are
        those of {clock.zone.replaceAll('_', ' ')}.
      </p>
    </div>
  )
}
