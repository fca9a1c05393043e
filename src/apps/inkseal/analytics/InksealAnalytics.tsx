import { useQuery } from '@tanstack/react-query'
import { ChartNoAxesCombined } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { StatCard } from '#core/ui/StatCard.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { Figures } from '#lib/signing/figures.ts'
import { customPeriod, type Period, periodBefore, periodOf } from '#lib/signing/periods.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { type SigningDocument, useInksealDocuments } from '../records/documents.ts'
import { figuresQuery } from '../records/figures.ts'
import { AnalyticsRangePicker, type Range } from './AnalyticsRangePicker.tsx'
import { CohortTable } from './CohortTable.tsx'
import { DonutCard } from './DonutCard.tsx'
import { InsightList } from './InsightList.tsx'
import { KpiRow } from './KpiRow.tsx'
import { SignerFunnel } from './SignerFunnel.tsx'
import { buildDailyVolume, sendVolume } from './series.ts'
import { toSigningAnalytics } from './signingAnalytics.ts'
import { VolumeChart } from './VolumeChart.tsx'

/** How long agreements take, and where they get stuck. */
export default function InksealAnalytics() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  const { documents } = useInksealDocuments(workspaceId)
  const { newAgreement } = useAgreementPlaces()
  const [range, setRange] = useState<Range>('30d')
  const [days, setDays] = useState<{ start: string; end: string }>()
  const [period, setPeriod] = useState(() => periodOf('30d', new Date()))
  const now = useQuery(figuresQuery(workspaceId, period))
  const before = useQuery(figuresQuery(workspaceId, periodBefore(period)))
  const query = {
    data: now.data && before.data && { now: now.data, before: before.data },
    error: now.error ?? before.error,
    refetch: () => Promise.all([now.refetch(), before.refetch()]),
  }

  return (
    <>
      <Toolbar>
        <AnalyticsRangePicker
          value={range}
          start={days?.start ?? null}
          end={days?.end ?? null}
          onPreset={(preset) => {
            setRange(preset)
            setPeriod(periodOf(preset, new Date()))
          }}
          onCustom={(start, end) => {
            setRange('custom')
            setDays({ start, end })
            setPeriod(customPeriod(start, end))
          }}
        />
      </Toolbar>
      <QueryView
        query={query}
        failure="The figures could not be loaded."
        isEmpty={() => documents.length === 0}
        empty={
          <EmptyState
            icon={ChartNoAxesCombined}
            title="No figures yet"
            description="Once agreements are sent, you see here how long they take and where they wait."
            command={newAgreement}
          />
        }
      >
        {(both) => (
          <Dashboard
            now={both.now}
            before={both.before}
            period={period}
            documents={documents}
            workspaceId={workspaceId ?? ''}
          />
        )}
      </QueryView>
    </>
  )
}

interface DashboardProps {
  now: Figures
  before: Figures
  period: Period
  documents: SigningDocument[]
  workspaceId: string
}

const responseLabels = ['< 1 hour', '1–24 hours', '1–3 days', '3–7 days', '> 7 days']

function Dashboard({ now, before, period, documents, workspaceId }: DashboardProps) {
  const figures = useMemo(() => toSigningAnalytics(now, before), [now, before])
  const volume = useMemo(() => {
    const days = Math.ceil((period.to.getTime() - period.from.getTime()) / 86_400_000)
    return buildDailyVolume(documents, Math.min(days, 731), new Date(period.to.getTime() - 1))
  }, [documents, period])
  const { asked, opened, agreed, signed } = now.signers
  return (
    <>
      <KpiRow figures={figures} />
      <div className="grid grid-cols-1 gap-4 xl:grid-cols-[minmax(0,2fr)_minmax(0,1fr)]">
        <VolumeChart volume={volume} />
        <TimeSteps steps={now.steps} />
      </div>
      <InsightList figures={figures} workspaceId={workspaceId} />
      <div className="grid grid-cols-2 gap-4 max-lg:grid-cols-1">
        <DonutCard title="Status" slices={figures.statusDistribution} />
        <DonutCard title="Document types" slices={figures.typeDistribution} />
        <ChartCard
          title="Send Volume"
          kind="bar"
          data={sendVolume(volume)}
          xKey="label"
          series={[
            { key: 'sent', label: 'Sent' },
            { key: 'completed', label: 'Completed' },
          ]}
        />
        <LengthCard
          title="Response Time"
          unit="Signers"
          lengths={now.responses.map((count, i) => ({
            label: responseLabels[i] ?? '',
            value: count,
            text: String(count),
          }))}
        />
      </div>
      <div className="grid grid-cols-3 gap-3 max-md:grid-cols-1">
        <StatCard
          icon={ChartNoAxesCombined}
          label="Completion Rate"
          value={`${figures.completionRate}% of documents`}
        />
        <StatCard
          icon={ChartNoAxesCombined}
          label="Avg Reminders"
          value={`${figures.avgReminders} per signer`}
        />
        <StatCard
          icon={ChartNoAxesCombined}
          label="Avg Turnaround"
          value={`${writeFigure(figures.avgTurnaround, 1)} days`}
        />
      </div>
      <div className="grid grid-cols-1 items-start gap-4 xl:grid-cols-2">
        <SignerFunnel
          stages={[
            { stage: 'Asked to sign', count: asked, fill: chartColor(0) },
            { stage: 'Opened', count: opened, fill: chartColor(1) },
            { stage: 'Agreed to sign electronically', count: agreed, fill: chartColor(2) },
            { stage: 'Signed', count: signed, fill: chartColor(3) },
          ]}
        />
        <CohortTable agreements={documents} />
      </div>
    </>
  )
}

const days = (value: number | null) => (value === null ? '—' : `${writeFigure(value, 1)} days`)

/** The three waits of an agreement, so that the longest one shows. */
const TimeSteps = ({ steps }: { steps: Figures['steps'] }) => (
  <LengthCard
    title="Where the time goes"
    unit="Average"
    lengths={[
      { label: 'Being prepared', value: steps.prepare ?? 0, text: days(steps.prepare) },
      { label: 'Waiting to be opened', value: steps.open ?? 0, text: days(steps.open) },
      { label: 'Waiting for the signature', value: steps.sign ?? 0, text: days(steps.sign) },
    ]}
  />
)

interface LengthCardProps {
  title: string
  unit: string
  lengths: { label: string; value: number; text: string }[]
}

function LengthCard({ title, unit, lengths }: LengthCardProps) {
  const most = Math.max(...lengths.map(({ value }) => value)) || 1
  return (
    <Card className="flex flex-col gap-4">
      <div className="flex justify-between gap-4">
        <h2 className="font-medium">{title}</h2>
        <span className="text-muted-foreground text-xs">{unit}</span>
      </div>
      <ul className="flex flex-col gap-3.5">
        {lengths.map(({ label, value, text }, i) => (
          <li key={label}>
            <p className="mb-1.5 flex justify-between gap-3">
              {label} <span className="font-medium tabular-nums">{text}</span>
            </p>
            <Bar fraction={value / most} color={chartColor(i)} className="h-2" />
          </li>
        ))}
      </ul>
    </Card>
  )
}
