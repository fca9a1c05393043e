import { ChartColumn, Gauge, ShieldCheck, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Section } from '#core/ui/Page.tsx'
import { periodLabels } from '#lib/signing/periods.ts'
import { readReportSettings, settingsPeriod } from '#lib/signing/reports/makeReport.ts'
import {
  type MetricCategory,
  metricCategories,
  reportMetrics,
} from '#lib/signing/reports/metrics.ts'
import type { SigningAuditEntry } from '../records/audit.ts'
import type { SigningDocument } from '../records/documents.ts'
import { metricPreviewValue } from './metricPreviewValue.ts'
import { ReportControls } from './ReportControls.tsx'

const categoryLooks: Record<MetricCategory, { icon: typeof Gauge; ink: string }> = {
  volume: { icon: ChartColumn, ink: 'text-blue-600 dark:text-blue-400' },
  performance: { icon: Gauge, ink: 'text-green-600 dark:text-green-400' },
  signers: { icon: Users, ink: 'text-violet-600 dark:text-violet-400' },
  compliance: { icon: ShieldCheck, ink: 'text-amber-600 dark:text-amber-400' },
}

const periods = [
  ...(['last_month', '7d', '30d', '90d', 'ytd'] as const).map((value) => ({
    value,
    label: periodLabels[value],
  })),
  { value: 'custom' as const, label: 'Custom Range' },
]

interface ReportBuilderProps {
  workspaceId: string
  agreements: readonly SigningDocument[]
  entries: readonly SigningAuditEntry[]
}

/** Puts a report together from single metrics, with their values at a glance. */
export function ReportBuilder({ workspaceId, agreements, entries }: ReportBuilderProps) {
  const [settings, setSettings] = useState(() =>
    readReportSettings({
      metrics: ['total_docs', 'docs_completed', 'completion_rate', 'avg_turnaround'],
    }),
  )
  const { metrics } = settings
  const chosen = reportMetrics.filter(({ id }) => metrics.includes(id))
  const within = useMemo(() => {
    if (settings.period === 'custom' && !(settings.start && settings.end)) {
      return { agreements: [], entries: [] }
    }
    const { from, to } = settingsPeriod(settings, new Date())
    const isWithin = ({ created_at }: { created_at: string }) => {
      const moment = Date.parse(created_at)
      return moment >= from.getTime() && moment < to.getTime()
    }
    return { agreements: agreements.filter(isWithin), entries: entries.filter(isWithin) }
  }, [settings, agreements, entries])
  const toggle = (id: string, isOn: boolean) =>
    setSettings({ ...settings, metrics: isOn ? [...metrics, id] : metrics.filter((m) => m !== id) })

  return (
    <div className="grid items-start gap-7 lg:grid-cols-[minmax(0,1fr)_22rem]">
      <div className="grid grid-cols-2 gap-x-6 gap-y-7">
        {Object.entries(metricCategories).map(([category, label]) => (
          <Section key={category} title={label}>
            <ul className="flex flex-col gap-2.5">
              {reportMetrics
                .filter((metric) => metric.category === category)
                .map((metric) => (
                  <li key={metric.id}>
                    <Checkbox
                      label={metric.label}
                      description={metric.description}
                      checked={metrics.includes(metric.id)}
                      onCheckedChange={(isOn) => toggle(metric.id, isOn)}
                    />
                  </li>
                ))}
            </ul>
          </Section>
        ))}
      </div>
      <Card className="flex flex-col gap-5 lg:sticky lg:top-0">
        <ReportControls
          workspaceId={workspaceId}
          report={{ name: 'Signing report', kind: 'report' }}
          settings={settings}
          onChange={(change) => setSettings({ ...settings, ...change })}
          periods={periods}
          isReady={chosen.length > 0}
        />
        <Section title="Preview">
          {chosen.length === 0 && <p className="text-muted-foreground">Choose a metric.</p>}
          <dl className="divide-y">
            {chosen.map(({ id, label, category }) => {
              const { icon: CategoryIcon, ink } = categoryLooks[category]
              return (
                <div key={id} className="flex min-h-9 items-center gap-2.5">
                  <CategoryIcon aria-hidden className={`size-4 shrink-0 ${ink}`} />
                  <dt className="min-w-0 flex-1 truncate">{label}</dt>
                  <dd className="font-medium tabular-nums">
                    {metricPreviewValue(id, within.agreements, within.entries)}
                  </dd>
                </div>
              )
            })}
          </dl>
          <p className="text-muted-foreground text-xs">
            The finished report counts everything, also what shows “—” here.
          </p>
        </Section>
      </Card>
    </div>
  )
}
