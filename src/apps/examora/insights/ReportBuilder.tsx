import { Eye, FileBarChart, Pencil, Plus, Printer, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { useExamora } from '../parts/useExamora.ts'
import { entryList } from '../records/entries.ts'
import { type ReportData, useReportData } from './useReportData.ts'

interface Widget {
  id: string
  type: 'text' | 'divider' | 'figure' | 'chart'
  title: string
  size: 'small' | 'medium' | 'large' | 'full'
  dataKey?: string
  config: { subtitle?: string }
}

interface Report {
  id: string
  title: string
  widgets: Widget[]
}

const reports = entryList<Report>('report')

const catalogue = [
  { key: 'candidates', label: 'Candidates', compatibleWith: ['figure'] },
  { key: 'completed', label: 'Completed tests', compatibleWith: ['figure'] },
  { key: 'average', label: 'Average score', compatibleWith: ['figure'] },
  { key: 'passed', label: 'Passed', compatibleWith: ['figure'] },
  { key: 'scores', label: 'Scores', compatibleWith: ['chart'] },
  { key: 'activity', label: 'Activity of 90 days', compatibleWith: ['chart'] },
  { key: 'assessments', label: 'Average by assessment', compatibleWith: ['chart'] },
]

const sizes = [
  { value: 'small' as const, label: 'S', span: 'col-span-1' },
  { value: 'medium' as const, label: 'M', span: 'col-span-2' },
  { value: 'large' as const, label: 'L', span: 'col-span-3' },
  { value: 'full' as const, label: 'XL', span: 'col-span-4' },
]

const kinds: Record<Widget['type'], { label: string; size: Widget['size']; dataKey?: string }> = {
  text: { label: 'Heading', size: 'full' },
  divider: { label: 'Line', size: 'full' },
  figure: { label: 'Figure', size: 'small', dataKey: 'candidates' },
  chart: { label: 'Chart', size: 'medium', dataKey: 'scores' },
}

const widgetOf = (type: Widget['type'], title = kinds[type].label): Widget => ({
  id: crypto.randomUUID(),
  type,
  title,
  size: kinds[type].size,
  dataKey: kinds[type].dataKey,
  config: {},
})

/** Reports that always show how things stand when they are opened. */
export default function ReportBuilder() {
  const { workspaceId } = useExamora()
  const { rows } = reports.useList(workspaceId)
  const [chosen, setChosen] = useState<string>()
  const [isPreview, setPreview] = useState(false)
  const report = rows.find(({ id }) => id === chosen) ?? rows[0]
  const data = useReportData(workspaceId)
  const add = () =>
    reports.save(workspaceId, undefined, {
      title: 'Hiring report',
      widgets: [
        widgetOf('text', 'Hiring report'),
        ...['candidates', 'completed', 'average', 'passed'].map((dataKey) => ({
          ...widgetOf('figure', catalogue.find(({ key }) => key === dataKey)!.label),
          dataKey,
        })),
        widgetOf('chart', 'Scores'),
        { ...widgetOf('chart', 'Activity'), dataKey: 'activity' },
      ],
    })
  if (!report) {
    return (
      <EmptyState
        icon={FileBarChart}
        title="No reports yet"
        description="Put figures and charts together for a meeting. They are up to date whenever you open them."
        actionLabel="New report"
        onAction={add}
      />
    )
  }
  const save = (values: Partial<Report>) => {
    const { title, widgets } = { ...report, ...values }
    return reports.save(workspaceId, report.id, { title, widgets })
  }
  const change = (id: string, values: Partial<Widget>) =>
    save({
      widgets: report.widgets.map((widget) =>
        widget.id === id ? { ...widget, ...values } : widget,
      ),
    })
  return (
    <>
      <Toolbar className="print:hidden">
        <Select
          aria-label="Report"
          className="w-56"
          value={report.id}
          onValueChange={setChosen}
          options={rows.map(({ id, title }) => ({ value: id, label: title }))}
        />
        {!isPreview && (
          <>
            <Name key={report.id} title={report.title} onSave={(title) => save({ title })} />
            {(Object.keys(kinds) as Widget['type'][]).map((type) => (
              <Button
                key={type}
                size="sm"
                variant="outline"
                onClick={() => save({ widgets: [...report.widgets, widgetOf(type)] })}
              >
                <Plus aria-hidden /> {kinds[type].label}
              </Button>
            ))}
          </>
        )}
        <span className="ml-auto flex gap-1">
          <IconButton icon={Plus} label="New report" onClick={add} />
          <IconButton
            icon={Trash2}
            label="Delete this report"
            onClick={() => reports.remove(report.id)}
          />
          <IconButton icon={Printer} label="Print" onClick={() => print()} />
          <IconButton
            icon={isPreview ? Pencil : Eye}
            label={isPreview ? 'Edit' : 'Preview'}
            onClick={() => setPreview(!isPreview)}
          />
        </span>
      </Toolbar>
      {!isPreview && (
        <details>
          <summary className="cursor-pointer text-muted-foreground">Order</summary>
          <SortableList
            items={report.widgets}
            itemId={({ id }) => id}
            itemName={({ title }) => title}
            onReorder={(widgets) => void save({ widgets })}
            className="mt-2 max-w-md gap-1"
          >
            {({ title }, handle) => (
              <div className="flex items-center gap-2 rounded-md border bg-card px-1 py-1">
                {handle}
                <span className="truncate">{title}</span>
              </div>
            )}
          </SortableList>
        </details>
      )}
      <div className="grid grid-cols-4 items-start gap-3">
        {report.widgets.map((widget) => (
          <ReportWidget
            key={widget.id}
            widget={widget}
            data={data}
            isPreview={isPreview}
            onRemove={() => save({ widgets: report.widgets.filter(({ id }) => id !== widget.id) })}
            onUpdate={(values) => change(widget.id, values)}
          />
        ))}
      </div>
    </>
  )
}

function Name({ title, onSave }: { title: string; onSave: (title: string) => void }) {
  const draft = useDraft(title, (text) => text.trim() && onSave(text.trim()))
  return <Input aria-label="Name of the report" className="w-48" {...draft} />
}

interface ReportWidgetProps {
  widget: Widget
  data: ReportData
  isPreview: boolean
  onRemove: () => void
  onUpdate: (values: Partial<Widget>) => void
}

function ReportWidget({ widget, data, isPreview, onRemove, onUpdate }: ReportWidgetProps) {
  const { type, title, size, dataKey = '', config } = widget
  const heading = useDraft(title, (text) => onUpdate({ title: text }))
  const span = sizes.find(({ value }) => value === size)!.span
  if (type === 'divider') {
    return (
      <span className="col-span-4 flex items-center gap-2">
        <hr className="flex-1" />
        {!isPreview && (
          <IconButton size="icon-sm" icon={X} label="Remove line" onClick={onRemove} />
        )}
      </span>
    )
  }
  const keys = catalogue.filter(({ compatibleWith }) => compatibleWith.includes(type))
  const tools = !isPreview && (
    <span className="flex items-center gap-1 print:hidden">
      <Input aria-label="Title" className="h-7 min-w-0 flex-1 text-xs" {...heading} />
      {type !== 'text' && (
        <Select
          aria-label="Size"
          size="sm"
          value={size}
          options={sizes.map(({ value, label }) => ({ value, label }))}
          onValueChange={(next) => onUpdate({ size: next })}
        />
      )}
      {keys.length > 0 && (
        <Select
          aria-label="Data"
          size="sm"
          value={dataKey}
          options={keys.map(({ key, label }) => ({ value: key, label }))}
          onValueChange={(next) => onUpdate({ dataKey: next })}
        />
      )}
      <IconButton size="icon-sm" icon={X} label={`Remove ${title}`} onClick={onRemove} />
    </span>
  )
  if (type === 'text') {
    return (
      <div className={cn('col-span-4', !isPreview && 'rounded-md border border-dashed p-3')}>
        {tools}
        <h2 className="font-semibold text-lg">{title}</h2>
        {config.subtitle && <p className="text-muted-foreground">{config.subtitle}</p>}
      </div>
    )
  }
  const chart = data.charts[dataKey]
  return (
    <div className={cn('flex min-w-0 flex-col gap-1', span)}>
      {tools}
      {type === 'figure' ? (
        <Card className="p-0">
          <dl>
            <Figure label={title} value={data.figures[dataKey] ?? 'No data'} />
          </dl>
        </Card>
      ) : (
        chart && <ChartCard title={title} hideLegend {...chart} />
      )}
    </div>
  )
}
