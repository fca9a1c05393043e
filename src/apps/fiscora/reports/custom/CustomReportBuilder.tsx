import { ArrowLeft, Save } from 'lucide-react'
import { lazy, Suspense, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  aggregateCustomReport,
  type CustomReportConfig,
  customReportSources,
  normalizeCustomReport,
  type ReportSource,
  type SavedCustomReport,
  sourceOf,
} from '#lib/reports/customReport.ts'
import { customReportBook } from '#lib/reports/customReportBook.ts'
import { type PeriodPreset, periodPresets, resolveReportPeriod } from '#lib/reports/period.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { useLeaveGuard } from '../../kit/leaving.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportDateRange } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportSheet } from '../kit/ReportSheet.tsx'
import { ReportLoading } from '../kit/reportStates.tsx'
import { customReports, useCustomReportData } from './customReports.ts'
import { ReportStatusFilter } from './ReportStatusFilter.tsx'

const CustomReportChart = lazy(() => import('./CustomReportChart.tsx'))

const optionsOf = (all: readonly { key: string; label: string }[]) =>
  all.map(({ key, label }) => ({ value: key, label }))
const sources = Object.entries(customReportSources).map(([value, { label }]) => ({
  value: value as ReportSource,
  label,
}))
const presets = Object.entries(periodPresets).map(([value, label]) => ({
  value: value as PeriodPreset,
  label,
}))

/** A question put together from what the books hold, answered at once. */
export function CustomReportBuilder({ report }: { report?: SavedCustomReport | undefined }) {
  const { companyId } = useCompanyContext()
  const { open } = useFrame()
  const { money, locale } = useFinanceFormats()
  const canEdit = useMay('reports.edit')
  const [name, setName] = useState(report?.name ?? '')
  const [config, setConfig] = useState(() => normalizeCustomReport(report ?? {}))
  const [view, setView] = useState<'table' | 'chart'>('table')
  const nameField = useRef<HTMLInputElement>(null)
  const state = JSON.stringify([name, config])
  const [saved, setSaved] = useState(state)
  useLeaveGuard('custom report', canEdit && saved !== state)

  const source = sourceOf(config.source)
  const query = useCustomReportData(config)
  const { data } = query
  const result = useMemo(() => data && aggregateCustomReport(data, config), [data, config])
  const named = { ...config, name: name.trim() || 'Untitled report' }
  const change = (next: Partial<CustomReportConfig>) =>
    setConfig(normalizeCustomReport({ ...config, ...next }))
  const write = (value: number) =>
    result?.measure.isMoney ? money(value) : value.toLocaleString(locale)

  const saveCustomReport = async () => {
    if (!name.trim()) {
      financeToast.error('Give the report a name before saving')
      nameField.current?.focus()
      return
    }
    const { name: title, ...definition } = named
    const row = { name: title, config: definition }
    if (report) await customReports.update({ id: report.id, ...row })
    else await customReports.add({ company_id: companyId!, ...row })
    financeToast.success(report ? 'Report updated' : 'Report saved')
    // Known as saved before the way out asks.
    flushSync(() => setSaved(state))
    open('reports/custom')
  }
  const save: Command = {
    id: 'report.save',
    label: report ? 'Save changes' : 'Save report',
    icon: Save,
    shortcut: '⌘S',
    available: canEdit,
    run: saveCustomReport,
  }
  useCommands([save])

  return (
    <>
      <section className="shrink-0 rounded-lg border bg-card p-4">
        <div className="mb-4 flex flex-wrap items-end gap-3">
          <Field label="Report name" className="min-w-56 flex-1">
            <Input
              ref={nameField}
              aria-label="Report name"
              placeholder="Untitled report"
              value={name}
              onValueChange={setName}
            />
          </Field>
          <Link
            to="/fiscora/reports/custom"
            className="flex h-8 items-center gap-1 rounded-sm text-muted-foreground text-sm hover:text-foreground"
          >
            <ArrowLeft aria-hidden className="size-3.5" />
            Saved reports
          </Link>
          {canEdit && <CommandButton command={save} variant="default" />}
        </div>
        <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,11rem),1fr))] items-end gap-3">
          <Field label="Look at">
            <Select
              options={sources}
              value={config.source}
              onValueChange={(next) => setConfig(normalizeCustomReport({ source: next }))}
            />
          </Field>
          <Field label="Grouped by">
            <Select
              options={optionsOf(source.groupings)}
              value={config.groupBy}
              onValueChange={(groupBy) => change({ groupBy })}
            />
          </Field>
          <Field label="Measured by">
            <Select
              options={optionsOf(source.measures)}
              value={config.measure}
              onValueChange={(measure) => change({ measure })}
            />
          </Field>
          {source.isDated && (
            <Field label="Period">
              <Select
                options={presets}
                value={config.preset}
                onValueChange={(preset) =>
                  // The days that were shown are where one's own begin.
                  change({ preset, ...(preset === 'custom' && resolveReportPeriod(config)) })
                }
              />
            </Field>
          )}
          {source.statuses.length > 0 && (
            <Field label="Statuses">
              <ReportStatusFilter
                options={source.statuses}
                selected={config.statuses}
                onChange={(statuses) => change({ statuses })}
              />
            </Field>
          )}
          {config.source === 'journal_lines' && (
            <Checkbox
              className="h-8"
              label="With drafts"
              checked={config.includeUnposted}
              onCheckedChange={(includeUnposted) => change({ includeUnposted })}
            />
          )}
          {!source.isDated && (
            <Checkbox
              className="h-8"
              label="With inactive ones"
              checked={config.includeInactive}
              onCheckedChange={(includeInactive) => change({ includeInactive })}
            />
          )}
        </div>
        {config.preset === 'custom' && (
          <div className="mt-3">
            <ReportDateRange
              value={config}
              onChange={({ from = '', to = '' }) => change({ from, to })}
            />
          </div>
        )}
      </section>
      <ReportPage
        query={{ data: result, error: query.error, refetch: query.refetch }}
        controls={
          <SegmentedControl
            label="View"
            options={[
              { value: 'table', label: 'Table' },
              { value: 'chart', label: 'Chart' },
            ]}
            value={view}
            onValueChange={setView}
          />
        }
        emptyText="Nothing matches this report"
        csv={({ rows }) => ({
          filename: `${customReportBook(named, result!).filename}.csv`,
          rows: rows.map(({ key, ...row }) => row),
        })}
        report={(found) => customReportBook(named, found)}
      >
        {({ rows, grouping, measure, ...found }) => (
          <ReportCard title={`${measure.label} by ${grouping.label.toLowerCase()}`}>
            {view === 'chart' ? (
              <Suspense fallback={<ReportLoading />}>
                <CustomReportChart
                  rows={rows}
                  isMoney={measure.isMoney ?? false}
                  formatValue={write}
                  chronological={grouping.period !== undefined}
                />
              </Suspense>
            ) : (
              <ReportSheet
                sheet={customReportBook(named, { rows, grouping, measure, ...found }).sheets[0]!}
              />
            )}
          </ReportCard>
        )}
      </ReportPage>
    </>
  )
}
