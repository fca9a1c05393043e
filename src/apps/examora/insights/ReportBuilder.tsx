/*
 * Lets people put together reports out of widgets, and stores each report as a title with an
 * ordered list of widgets. The list of reports comes from a shared entry store; one report is
 * current, and each edit, be it a rename, an added, changed, removed or reordered widget, builds a
 * new list or title and goes through save. The figures themselves are not part of a report: a
 * widget stores only the key of what it shows, and useReportData supplies the values at display
 * time. Preview and print hide the editing controls.
 */
import { Eye, FileBarChart, Pencil, Plus, Printer, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { useExamora } from '../parts/useExamora.ts'
import { entryList } from '../records/entries.ts'
import { catalogue, ReportWidget, type Widget } from './ReportWidget.tsx'
import { useReportData } from './useReportData.ts'

interface Report {
  id: string
  title: string
  /**
   * The array order is the order on the page, and the sortable list saves it as a whole.
   */
  widgets: Widget[]
}

const reports = entryList<Report>('report')

/**
 * The starting size and data of a new widget by type. The toolbar makes one add button for each
 * key, and the record type demands an entry for each widget type. Headings and lines show no data
 * and so have no dataKey.
 */
const kinds: Record<Widget['type'], { label: string; size: Widget['size']; dataKey?: string }> = {
  text: { label: 'Heading', size: 'full' },
  divider: { label: 'Line', size: 'full' },
  figure: { label: 'Figure', size: 'small', dataKey: 'candidates' },
  chart: { label: 'Chart', size: 'medium', dataKey: 'scores' },
}

/**
 * The random id is what changes, removals, sorting and React keys go by, so two widgets with the
 * same type and title stay apart.
 */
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
  const { rows, query } = reports.useList(workspaceId)
  const [chosen, setChosen] = useState<string>()
  const [isPreview, setPreview] = useState(false)
  // Falls back to the first report when nothing is chosen yet or the chosen id is not in the list,
  // as after a deletion, so the choice needs no reset.
  const report = rows.find(({ id }) => id === chosen) ?? rows[0]
  // Loaded once here and handed to each widget, so widgets with the same key show the same value.
  const data = useReportData(workspaceId)
  // Starts a report with a heading, four figures and two charts, so that it is not empty. The keys
  // listed here must exist in the catalogue, because the lookup of their labels assumes a match.
  // The dataKey comes after the spread to override the default of its type; the Scores chart keeps
  // that default.
  const add = async () => {
    const made = await reports.add(workspaceId, {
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
    // The id is known only after the store has answered; choosing it brings the new report up
    // instead of the first.
    setChosen(made.id)
  }
  // Without a report there is nothing to edit, so the query view covers loading, failure and the
  // empty list. Its child draws nothing, and the code below can rely on a report being there.
  if (!report) {
    return (
      <QueryView
        query={query}
        failure="The reports could not be loaded."
        empty={
          <EmptyState
            icon={FileBarChart}
            title="No reports yet"
            description="Put figures and charts together for a meeting. They are up to date whenever you open them."
            actionLabel="New report"
            onAction={add}
          />
        }
      >
        {() => null}
      </QueryView>
    )
  }
  // Title and widgets are written together, so a partial change is first laid over the current
  // report: save({ title }) sends the existing widgets along and does not lose them.
  const save = (values: Partial<Report>) => {
    const { title, widgets } = { ...report, ...values }
    return reports.save(workspaceId, report.id, { title, widgets })
  }
  // Replaces just the widget with this id and keeps the others and their order.
  const change = (id: string, values: Partial<Widget>) =>
    save({
      widgets: report.widgets.map((widget) =>
        widget.id === id ? { ...widget, ...values } : widget,
      ),
    })
  // The name field is keyed by the report id, so that switching reports mounts it anew and a
  // half-typed title cannot carry over to another report.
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
            onClick={async () => {
              const isSure = await confirm({
                title: `Delete “${report.title}”?`,
                description: 'The figures that it shows stay where they are.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              // Deletes only after a yes.
              if (isSure) await reports.remove(report.id)
            }}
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
      <div className="grid @2xl/view:grid-cols-4 grid-cols-2 items-start gap-3">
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

/**
 * Holds the typed title as a draft, apart from the stored one, and passes it on through onSave.
 */
function Name({ title, onSave }: { title: string; onSave: (title: string) => void }) {
  // Spaces around the title are cut, and a blank one is not saved: "  Spring  " stores "Spring",
  // while "   " stores nothing.
  const draft = useDraft(title, (text) => text.trim() && onSave(text.trim()))
  return <Input aria-label="Name of the report" className="w-48" {...draft} />
}
