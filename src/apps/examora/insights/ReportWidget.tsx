/*
 * Draws one widget of a report in the grid and, outside the preview, the buttons to change or
 * remove it. The type decides the form, and the dataKey picks the value or the chart from the
 * report data passed in, so the widget loads nothing itself. Changes are made in a dialog on a
 * private copy and reach the owner through onUpdate on submit; removal goes straight to onRemove.
 */
import { Pencil, X } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Figure } from '#core/ui/Figure.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { ReportData } from './useReportData.ts'

export interface Widget {
  id: string
  /**
   * Decides which of the data is looked up: a figure reads data.figures, a chart data.charts, and
   * the other two read neither.
   */
  type: 'text' | 'divider' | 'figure' | 'chart'
  title: string
  size: 'small' | 'medium' | 'large' | 'full'
  /**
   * A catalogue key that suits the type; headings and lines go without it.
   */
  dataKey?: string
  /**
   * Shown under the title of a text widget when it is not empty.
   */
  config: { subtitle?: string }
}

/** What a part of a report can show. */
export const catalogue = [
  { key: 'candidates', label: 'Candidates', compatibleWith: ['figure'] },
  { key: 'completed', label: 'Completed tests', compatibleWith: ['figure'] },
  { key: 'average', label: 'Average score', compatibleWith: ['figure'] },
  { key: 'passed', label: 'Passed', compatibleWith: ['figure'] },
  { key: 'scores', label: 'Scores', compatibleWith: ['chart'] },
  { key: 'activity', label: 'Activity of 90 days', compatibleWith: ['chart'] },
  { key: 'assessments', label: 'Average by assessment', compatibleWith: ['chart'] },
]

/**
 * Spans for a grid of two columns that grows to four in a wide view. Large therefore takes both
 * columns when narrow and three of four when wide, while medium stays at two. Each size of Widget
 * needs an entry, since the lookup in ReportWidget assumes a match.
 */
const sizes = [
  { value: 'small' as const, label: 'S', span: 'col-span-1' },
  { value: 'medium' as const, label: 'M', span: 'col-span-2' },
  { value: 'large' as const, label: 'L', span: 'col-span-2 @2xl/view:col-span-3' },
  { value: 'full' as const, label: 'XL', span: 'col-span-full' },
]

interface ReportWidgetProps {
  widget: Widget
  data: ReportData
  isPreview: boolean
  onRemove: () => void
  /**
   * Takes only the changed fields; the promise lets the dialog wait for the save.
   */
  onUpdate: (values: Partial<Widget>) => Promise<unknown>
}

/** One part of a report, with what changes it unless it is only looked at. */
export function ReportWidget({ widget, data, isPreview, onRemove, onUpdate }: ReportWidgetProps) {
  // A missing dataKey becomes an empty string, so that the lookups below always have a string to
  // index with.
  const { type, title, size, dataKey = '', config } = widget
  const [isOpen, setOpen] = useState(false)
  // Headings and lines take the full row whatever size is stored; only figures and charts follow
  // their own.
  const span = type === 'figure' || type === 'chart' ? size : 'full'
  // Undefined for a key without a chart. The chart is then left out, but its buttons still appear,
  // so the widget can be pointed at other data or removed. A figure in the same case reads as no
  // data.
  const chart = data.charts[dataKey]
  return (
    <div className={cn('relative min-w-0', sizes.find(({ value }) => value === span)!.span)}>
      {type === 'divider' && <hr className="my-4 mr-16" />}
      {type === 'text' && (
        <>
          <h2 className="mr-16 font-semibold text-lg">{title}</h2>
          {config.subtitle && <p className="text-muted-foreground">{config.subtitle}</p>}
        </>
      )}
      {type === 'figure' && (
        <Card className="p-0">
          <dl>
            <Figure label={title} value={data.figures[dataKey] ?? 'No data'} />
          </dl>
        </Card>
      )}
      {type === 'chart' && chart && <ChartCard title={title} hideLegend {...chart} />}
      {!isPreview && (
        <span
          className={cn(
            'absolute right-1 flex print:hidden',
            type === 'figure' ? 'bottom-2' : type === 'chart' ? 'top-2' : 'top-0',
          )}
        >
          {type !== 'divider' && (
            <IconButton
              size="icon-sm"
              icon={Pencil}
              label={`Change ${title}`}
              onClick={() => setOpen(true)}
            />
          )}
          <IconButton size="icon-sm" icon={X} label={`Remove ${title}`} onClick={onRemove} />
        </span>
      )}
      {isOpen && <WidgetDialog widget={widget} onSave={onUpdate} onClose={() => setOpen(false)} />}
    </div>
  )
}

interface WidgetDialogProps {
  widget: Widget
  onSave: ReportWidgetProps['onUpdate']
  onClose: () => void
}

/**
 * Edits the title of a widget and, where the catalogue has something for its type, what it shows
 * and how wide it is.
 */
function WidgetDialog({ widget, onSave, onClose }: WidgetDialogProps) {
  // The widget is only the starting value. Typing changes this copy alone, and since the dialog is
  // mounted anew on each opening, closing it without saving drops the edits.
  const [draft, setDraft] = useState(widget)
  const change = (values: Partial<Widget>) => setDraft({ ...draft, ...values })
  // A chart gets the three chart entries and a figure the four others. A text widget gets none,
  // which hides both the data and the width, as its width is fixed anyway.
  const shown = catalogue.filter(({ compatibleWith }) => compatibleWith.includes(widget.type))
  return (
    <FormDialog
      title={widget.title}
      submitLabel="Save"
      size="sm"
      className="grid-cols-1"
      onClose={onClose}
      onSubmit={async () => void (await onSave(draft))}
    >
      <Field label="Title">
        <Input
          required
          maxLength={200}
          value={draft.title}
          onValueChange={(title) => change({ title })}
        />
      </Field>
      {shown.length > 0 && (
        <>
          <Field label="Shows">
            <Select
              value={draft.dataKey ?? ''}
              options={shown.map(({ key, label }) => ({ value: key, label }))}
              onValueChange={(dataKey) => change({ dataKey })}
            />
          </Field>
          <SegmentedControl
            label="Width"
            value={draft.size}
            options={sizes.map(({ value, label }) => ({ value, label }))}
            onValueChange={(size) => change({ size })}
          />
        </>
      )}
    </FormDialog>
  )
}
