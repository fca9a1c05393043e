import { Download, FileImage, FileSpreadsheet, FileText, PieChart } from 'lucide-react'
import { useCallback, useMemo, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { addMonths, type Day } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { readNumber, readObject, readOneOf } from '#lib/read.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { TermedGrant } from '../../grants/useGrantBook.ts'
import { UtilizationChart, VestingChart } from './PoolChart.tsx'
import { PoolGrants } from './PoolGrants.tsx'
import { ComparisonTable, TotalsTable, VestingTable } from './PoolTables.tsx'
import { poolCoursesOf } from './poolCourses.ts'
import { exportPoolCsv, exportPoolPdf, exportPoolPng, type PoolReport } from './poolExports.ts'
import { type PoolClass, poolIdOf } from './poolGrants.ts'
import {
  comparePoolStates,
  defaultThresholds,
  evaluatePoolThresholds,
  normalizeThresholds,
  type PoolThresholds,
} from './poolThresholds.ts'
import { buildUtilizationRows, type GroupBy } from './poolUtilization.ts'
import { buildPoolVestingBreakdown } from './poolVesting.ts'
import { groupings, showsBreakdown, type ViewMode } from './poolView.ts'
import { ThresholdAlertBadge } from './ThresholdAlertBadge.tsx'
import { ThresholdsPopover } from './ThresholdsPopover.tsx'
import { usePersistentState } from './usePersistentState.ts'

const groupingFormat = {
  deserialize: (text: string): GroupBy =>
    readOneOf(text, ['pool', 'planType', 'grantYear', 'status'], 'pool'),
}
const modeFormat = {
  deserialize: (text: string): ViewMode => readOneOf(text, ['totals', 'breakdown'], 'totals'),
}
const thresholdsFormat = {
  serialize: (value: PoolThresholds) => JSON.stringify(value),
  deserialize: (text: string) => {
    const { warningPct, criticalPct } = readObject(JSON.parse(text))
    return normalizeThresholds({
      warningPct: readNumber(warningPct, defaultThresholds.warningPct),
      criticalPct: readNumber(criticalPct, defaultThresholds.criticalPct),
    })
  },
}

interface PoolUtilizationPanelProps {
  /** The pools, in the company's order. */
  pools: PoolClass[]
  grants: TermedGrant[]
  today: Day
}

/** How full the option pools are, how long they last, and who holds what came out of them. */
export function PoolUtilizationPanel({ pools, grants, today }: PoolUtilizationPanelProps) {
  const { canEdit, navigate, format } = useEquity()
  const [selected, setSelected] = useState('all')
  const [cutoff, setCutoff] = useState<Day | null>(null)
  const [isComparing, setComparing] = useState(false)
  const [compared, setCompared] = useState<Day | null>(() => addMonths(today, -12))
  const [groupBy, setGroupBy] = usePersistentState<GroupBy>(
    'sharewick.pool.groupBy',
    'pool',
    groupingFormat,
  )
  const [viewMode, setViewMode] = usePersistentState<ViewMode>(
    'sharewick.pool.viewMode',
    'totals',
    modeFormat,
  )
  const [thresholds, setThresholds] = usePersistentState(
    'sharewick.pool.thresholds',
    defaultThresholds,
    thresholdsFormat,
  )
  const panel = useRef<HTMLDivElement>(null)

  const fallbackPoolId = pools[0]?.id ?? ''
  const selectedPoolId = pools.some(({ id }) => id === selected) ? selected : 'all'
  const cutoffISO = cutoff ?? undefined
  const compareISO = (isComparing && compared) || undefined

  const shownPools = useMemo(
    () => pools.filter(({ id }) => selectedPoolId === 'all' || id === selectedPoolId),
    [pools, selectedPoolId],
  )
  const shownGrants = useMemo(
    () =>
      selectedPoolId === 'all'
        ? grants
        : grants.filter((grant) => poolIdOf(grant, fallbackPoolId) === selectedPoolId),
    [grants, selectedPoolId, fallbackPoolId],
  )
  const listed = useMemo(() => grants.filter((grant) => !grant.archived_at), [grants])
  const rowsOn = useCallback(
    (day: Day | undefined) => buildUtilizationRows(shownPools, shownGrants, day, groupBy),
    [shownPools, shownGrants, groupBy],
  )
  const rows = useMemo(() => rowsOn(cutoffISO), [rowsOn, cutoffISO])
  const evaluation = useMemo(() => evaluatePoolThresholds(rows, thresholds), [rows, thresholds])
  const comparison = useMemo(
    () => (compareISO ? comparePoolStates(rows, rowsOn(compareISO), thresholds) : undefined),
    [rows, rowsOn, compareISO, thresholds],
  )
  const breakdown = useMemo(
    () => buildPoolVestingBreakdown(shownPools, shownGrants, cutoffISO, today),
    [shownPools, shownGrants, cutoffISO, today],
  )
  const courses = useMemo(
    () => poolCoursesOf(groupBy === 'pool' ? pools : [], grants, cutoffISO ?? today),
    [groupBy, pools, grants, cutoffISO, today],
  )

  const report: PoolReport = {
    selectedPoolId,
    rows,
    cutoffISO,
    compareISO,
    groupBy,
    viewMode,
    breakdown,
    comparison,
  }
  const exports: Command[] = [
    {
      id: 'pool.export.csv',
      label: 'Export pool as CSV',
      icon: FileSpreadsheet,
      run: () => exportPoolCsv(report),
    },
    {
      id: 'pool.export.png',
      label: 'Export pool as PNG',
      icon: FileImage,
      run: () => exportPoolPng(panel.current, report),
    },
    {
      id: 'pool.export.pdf',
      label: 'Export pool as PDF',
      icon: FileText,
      run: () => exportPoolPdf(panel.current, report),
    },
  ]
  useCommands(exports)

  if (pools.length === 0) {
    return (
      <EmptyState
        icon={PieChart}
        title="No option pool yet"
        description="Once the company has one, this shows how full it is and how long it lasts."
        {...(canEdit && {
          actionLabel: 'Add a pool to the share classes',
          onAction: () => navigate('cap_table'),
        })}
      />
    )
  }

  const heading = groupings.find(({ value }) => value === groupBy)?.label ?? 'Pool'
  const dayText = (day: Day | undefined) => (day ? format.formatDate(day) : 'Today')
  const unknown = sum(breakdown.map((row) => row.unknown))
  return (
    <>
      <Toolbar>
        {pools.length > 1 && (
          <Select
            aria-label="Pool"
            className="w-44"
            value={selectedPoolId}
            onValueChange={setSelected}
            options={[
              { value: 'all', label: 'All pools' },
              ...pools.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        )}
        <SegmentedControl
          label="Group by"
          options={groupings}
          value={groupBy}
          onValueChange={setGroupBy}
        />
        {groupBy === 'pool' && !comparison && (
          <SegmentedControl
            label="View"
            options={[
              { value: 'totals', label: 'Totals' },
              { value: 'breakdown', label: 'Vesting' },
            ]}
            value={viewMode}
            onValueChange={setViewMode}
          />
        )}
        <DatePicker
          aria-label="As of"
          placeholder="As of today"
          className="w-40"
          max={today}
          value={cutoff}
          onValueChange={setCutoff}
        />
        <Switch label="Compare with" checked={isComparing} onCheckedChange={setComparing} />
        {isComparing && (
          <DatePicker
            aria-label="Compare with"
            className="w-40"
            max={today}
            value={compared}
            onValueChange={setCompared}
          />
        )}
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <ThresholdAlertBadge evaluation={evaluation} />
          <ThresholdsPopover value={thresholds} onChange={setThresholds} />
          <DropdownMenu
            align="end"
            trigger={
              <Button variant="outline" size="sm">
                <Download aria-hidden />
                Export
              </Button>
            }
          >
            {exports.map((command) => (
              <CommandItem key={command.id} command={command} />
            ))}
          </DropdownMenu>
        </div>
      </Toolbar>
      <div ref={panel} className="flex shrink-0 flex-col gap-3">
        <Card>
          {showsBreakdown(report) && !comparison ? (
            <VestingChart rows={breakdown} />
          ) : (
            <UtilizationChart rows={rows} />
          )}
        </Card>
        {comparison ? (
          <ComparisonTable
            rows={comparison}
            heading={heading}
            days={[dayText(cutoffISO), dayText(compareISO)]}
          />
        ) : showsBreakdown(report) ? (
          <VestingTable rows={breakdown} />
        ) : (
          <TotalsTable rows={evaluation.rows} courses={courses} heading={heading} />
        )}
      </div>
      {unknown > 0 && showsBreakdown(report) && (
        <Notice tone="warning">
          {format.formatNumber(unknown)} shares are in grants without a vesting start. Enter it to
          see how much of them has vested.
        </Notice>
      )}
      <PoolGrants
        grants={listed}
        selectedPoolId={selectedPoolId}
        fallbackPoolId={fallbackPoolId}
        cutoffISO={cutoffISO}
      />
    </>
  )
}
