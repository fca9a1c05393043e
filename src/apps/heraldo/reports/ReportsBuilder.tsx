/*
 * Shows a workspace's reports as a register, or a single one as a canvas when the address names
 * it. A canvas brings together two things with separate lives: the snapshot of figures stored with
 * the report, and the widgets and schedule, which are edited locally until somebody saves. Widgets
 * are drawn from the edited list over the stored snapshot, so a new title, size or metric shows at
 * once without new figures. The commands for CSV, image, renewing and saving are built on each
 * render from that same state.
 */
import { Field as BaseField } from '@base-ui/react/field'
import {
  FileChartColumn,
  FileImage,
  FileSpreadsheet,
  Plus,
  RefreshCw,
  Save,
  Trash,
} from 'lucide-react'
import { useRef, useState } from 'react'
import { downloadElementAsPng } from '#core/files/elementImage.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { writeDate, writeMoment } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import { dayOf } from '#lib/day.ts'
import { readList } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { useCampaignResults } from '../figures/parts/figureQueries.ts'
import { dayName } from '../figures/parts/pieces.tsx'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { ReportWidget, spanOf } from './ReportWidget.tsx'
import {
  generateReport,
  metrics,
  type Report,
  readSnapshot,
  readWidgets,
  reports,
  saveReport,
  schedules,
  type Widget,
  widgetSizes,
  widgetTypes,
} from './reports.ts'

/**
 * Fields with form: false appear in the list but can't be typed in: the time of the figures and
 * the schedule belong to the canvas of a report. The campaigns are the other way round, in the
 * form and not in the list.
 */
const register = defineRegister<Report>({
  id: 'report',
  noun: 'report',
  icon: FileChartColumn,
  hint: 'Put the figures together that your colleagues ask for, and have them renewed each week.',
  records: reports,
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'description', label: 'Description', kind: 'long' },
    { key: 'date_range_start', label: 'Sent from', kind: 'moment', list: 'more' },
    { key: 'date_range_end', label: 'Sent until', kind: 'moment', list: 'more' },
    {
      key: 'campaign_ids',
      label: 'Campaigns',
      kind: 'data',
      initial: '[]',
      isWide: true,
      list: false,
      help: 'All of them, if you choose none.',
      input: (props) => <CampaignChoices {...props} />,
    },
    {
      key: 'last_generated_at',
      label: 'Figures',
      form: false,
      width: 120,
      // Null means that figures were never generated for this report.
      cell: ({ last_generated_at }) =>
        last_generated_at ? relativeTime(last_generated_at) : 'None yet',
    },
    {
      key: 'is_scheduled',
      label: 'Renewed',
      form: false,
      width: 180,
      // Both a report that isn't scheduled and one whose schedule_cron matches none of the known
      // schedules read “By hand”, because the lookup then gives undefined.
      cell: ({ is_scheduled, schedule_cron }) =>
        (is_scheduled && schedules.find(({ value }) => value === schedule_cron)?.label) ||
        'By hand',
    },
  ],
})

/**
 * Edits the campaign_ids field as JSON text. Ticking b when the value is ["a"] hands back
 * ["a","b"], and taking a away again leaves ["b"]. With nothing ticked the text is [], the same as
 * the field's initial value, which stands for all campaigns.
 */
function CampaignChoices({
  value,
  onChange,
}: {
  /**
   * JSON text of a list of ids; an empty text is read as an empty list.
   */
  value: string
  onChange: (value: string) => void
}) {
  const { data = [] } = useCampaignResults()
  // Only the id that was toggled is added or removed. An id whose campaign isn't among the loaded
  // results therefore stays in the value, though it has no checkbox.
  const chosen = readList(JSON.parse(value || '[]')).map(String)
  return (
    <div className="flex max-h-40 flex-col gap-2 overflow-y-auto rounded-md border p-2.5">
      {data.map(({ id, name, sent_at }) => (
        // Each is named by its own words, and not by those of the field.
        <BaseField.Item key={id}>
          <Checkbox
            label={name}
            description={sent_at && dayName(dayOf(new Date(sent_at)))}
            checked={chosen.includes(id)}
            onCheckedChange={(isOn) =>
              onChange(
                JSON.stringify(isOn ? [...chosen, id] : chosen.filter((other) => other !== id)),
              )
            }
          />
        </BaseField.Item>
      ))}
    </div>
  )
}

/** Reports that a workspace keeps: their list, and the one that the address names. */
export default function ReportsBuilder() {
  const { workspaceId, canEdit } = useMarketing()
  const { detail, open } = useFrame()
  const { rows, query } = reports.useList(workspaceId)
  // Falsy both when the address names no report and when the named one isn't in the list; the
  // lines below tell these cases apart.
  const report = detail && rows.find(({ id }) => id === detail)
  // The key starts a fresh canvas for each report, or the widget chosen in one would still be
  // remembered in the next.
  if (report) return <ReportCanvas key={report.id} report={report} canEdit={canEdit} />
  // While the list is loading, a named report may yet turn up, so nothing is drawn instead of a
  // brief look at the register. Once the list has arrived without it, or has failed, the register
  // is shown.
  if (detail && !query.data && !query.error) return null
  return (
    <RegisterView
      register={register}
      scopeId={workspaceId}
      canEdit={canEdit}
      onOpen={({ id }) => open(`revenue-reports/reports/${id}`)}
    />
  )
}

/** Of which time a report tells, and when its figures were written. */
function periodOf({ date_range_start: from, date_range_end: to, last_generated_at: at }: Report) {
  // Either end may be missing and is then dropped: a start alone gives “From …”, both give “From …
  // until …”, and neither gives “All that was sent so far”.
  const period = [from && `from ${writeDate(from)}`, to && `until ${writeDate(to)}`]
  // Stays null for a report without figures, and is then written as an empty text.
  const written = at && ` · as of ${writeMoment(at)}`
  return `${capitalize(period.filter(Boolean).join(' ') || 'all that was sent so far')}${written ?? ''}`
}

/**
 * Holds the edits of one report and shows them over its last figures. Without a snapshot there is
 * neither grid nor settings, only a hint to renew the figures. Those who can't edit see the
 * widgets and can export them, but get no schedule, no selection and no side panel.
 */
function ReportCanvas({ report, canEdit }: { report: Report; canEdit: boolean }) {
  const { open } = useFrame()
  const canvas = useRef<HTMLDivElement>(null)
  // The report's id is part of the name of these edits, which keeps those of different reports
  // apart. For the schedule an empty text means renewed by hand, so is_scheduled and schedule_cron
  // become one value that the select can hold.
  const { values, changed, opened, edit, settle } = useEdits(`report ${report.id}`, {
    widgets: readWidgets(report.config),
    schedule: report.is_scheduled ? (report.schedule_cron ?? '') : '',
  })
  // The id is kept and not the widget itself, because each edit replaces the widget's object.
  const [chosen, setChosen] = useState<string>()
  const editWidgets = (widgets: Widget[]) => edit({ widgets })
  // Read from the stored report and not from the edits, so changing widgets never alters the
  // figures.
  const snapshot = readSnapshot(report.generated_data)
  // After a widget is deleted its id finds nothing here, so the side panel goes back to the
  // library without chosen being cleared.
  const widget = values.widgets.find(({ id }) => id === chosen)
  // Puts new values into the chosen widget alone: with { size: 'lg' } its title and metric stay,
  // and the other widgets are passed on as they are.
  const change = (next: Partial<Widget>) =>
    editWidgets(values.widgets.map((each) => (each.id === chosen ? { ...each, ...next } : each)))
  // Each run of white space becomes one underscore, so “Spring  sales” is saved as
  // Spring_sales_report.csv or .png.
  const fileName = report.name.replace(/\s+/g, '_')

  const commands: Command[] = [
    {
      id: 'report.csv',
      label: 'CSV',
      icon: FileSpreadsheet,
      // Writes the rows of the snapshot, whichever widgets are on the canvas. Campaigns that sent
      // nothing are included too, unlike in the table widget.
      run: () => {
        if (!snapshot?.rows.length) return void toast.error('Generate report data first')
        const lines = snapshot.rows.map((row) => [
          row.name,
          row.status,
          row.sent,
          row.delivered,
          row.opened,
          row.clicked,
          `${row.openRate}%`,
          `${row.clickRate}%`,
        ])
        // Must keep the order of the cells above, since the two are matched by position alone; a
        // new column has to be added in both places.
        const head = [
          'Campaign',
          'Status',
          'Sent',
          'Delivered',
          'Opened',
          'Clicked',
          'Open Rate',
          'Click Rate',
        ]
        // The byte order mark helps spreadsheets to recognise the text as UTF-8, so that names
        // with accents or in other alphabets come out right.
        saveTextFile(
          `${fileName}_report.csv`,
          writeCsv([head, ...lines], { byteOrderMark: true }),
          'text/csv',
        )
        toast.success('CSV exported')
      },
    },
    {
      id: 'report.png',
      label: 'Image',
      icon: FileImage,
      run: async () => {
        // The grid is mounted only when there is a snapshot, so before the first figures the ref
        // is still null.
        if (!canvas.current) return void toast.error('No report canvas found')
        // Captures the grid with its header but not the side panel, which lies outside the ref. A
        // failed capture is turned into a message here and doesn't reject the command.
        await downloadElementAsPng(canvas.current, `${fileName}_report.png`, {
          forceLight: true,
        }).then(
          () => toast.success('Report exported as image'),
          () => toast.error('Export failed'),
        )
      },
    },
    ...(canEdit
      ? [
          {
            id: 'report.generate',
            label: 'Renew the figures',
            icon: RefreshCw,
            // Passes the id alone, so edits that aren't saved yet have no part in it.
            run: () => generateReport(report.id),
          },
          {
            id: 'report.save',
            label: 'Save',
            icon: Save,
            shortcut: '⌘S',
            available: changed.length > 0,
            // The order matters: the edits are settled only after the save has succeeded. If
            // saveReport throws, settle is never reached.
            run: async () => {
              // Hands over the widgets as they were when editing began as well as those of now, so
              // that the two can be compared.
              await saveReport(report, opened.widgets, values.widgets, values.schedule)
              await settle('heraldo_reports')
            },
          },
        ]
      : []),
  ]
  // The same list feeds the buttons of the toolbar, so a command added above turns up in both
  // places. Those who can't edit have only the two exports in it.
  useCommands(commands)

  return (
    <>
      <Toolbar>
        <Button variant="ghost" size="sm" onClick={() => open('revenue-reports/reports')}>
          All reports
        </Button>
        {!snapshot && <h2 className="truncate font-semibold text-base">{report.name}</h2>}
        {report.last_generated_at && <Badge>{relativeTime(report.last_generated_at)}</Badge>}
        <div className="ml-auto flex flex-wrap items-center gap-2">
          {canEdit && (
            <Select
              aria-label="Renewed"
              className="w-44"
              value={values.schedule}
              onValueChange={(schedule) => edit({ schedule })}
              options={[{ value: '', label: 'Renewed by hand' }, ...schedules]}
            />
          )}
          {commands.map((command) => (
            <CommandButton key={command.id} command={command} />
          ))}
        </div>
      </Toolbar>
      {!snapshot ? (
        <EmptyHint
          icon={FileChartColumn}
          title="No figures yet"
          hint="Renew the figures to fill this report with what your campaigns brought."
        />
      ) : (
        <div className={cn('grid items-start gap-4', canEdit && 'lg:grid-cols-[1fr_16rem]')}>
          <div ref={canvas} id="report-canvas" className="grid min-w-0 grid-cols-4 gap-3">
            {/* It also stands in the image, which goes to people who have nothing else. */}
            <header className="col-span-4">
              <h2 className="font-semibold text-base">{report.name}</h2>
              <p className="text-muted-foreground text-xs">{periodOf(report)}</p>
            </header>
            {values.widgets.map((each) => (
              <div key={each.id} className={cn('relative min-w-0', spanOf(each.size))}>
                <ReportWidget widget={each} snapshot={snapshot} />
                {canEdit && (
                  <button
                    type="button"
                    aria-label={`Change ${each.title || each.type}`}
                    aria-pressed={each.id === chosen}
                    data-html2canvas-ignore
                    onClick={() => setChosen(each.id === chosen ? undefined : each.id)}
                    className={cn(
                      'absolute inset-0 rounded-lg',
                      each.id === chosen && 'ring-2 ring-primary',
                    )}
                  />
                )}
              </div>
            ))}
          </div>
          {canEdit && (
            // Beside whatever was chosen, however far down.
            <Card className="sticky top-0 flex flex-col gap-3">
              {widget ? (
                <>
                  <h3 className="flex items-center justify-between font-medium">
                    Widget Settings
                    <IconButton
                      icon={Trash}
                      label="Delete widget"
                      variant="ghost"
                      size="icon-sm"
                      onClick={() => editWidgets(values.widgets.filter(({ id }) => id !== chosen))}
                    />
                  </h3>
                  <Field label="Title">
                    <Input
                      value={widget.title}
                      placeholder="Widget title"
                      onValueChange={(title) => change({ title })}
                    />
                  </Field>
                  {widget.type === 'kpi' && (
                    <Field label="Metric">
                      <Select
                        value={widget.metric}
                        onValueChange={(metric) => change({ metric })}
                        options={metrics}
                      />
                    </Field>
                  )}
                  <Field label="Size">
                    <Select
                      value={widget.size}
                      onValueChange={(size) => change({ size })}
                      options={widgetSizes}
                    />
                  </Field>
                  <Badge>
                    {widgetTypes.find(({ value }) => value === widget.type)?.label ?? widget.type}
                  </Badge>
                </>
              ) : (
                <>
                  <h3 className="font-medium">Widget Library</h3>
                  {widgetTypes.map(({ value, label, description }) => (
                    <Button
                      key={value}
                      variant="outline"
                      className="h-auto justify-start py-2 text-left"
                      onClick={() =>
                        editWidgets([
                          ...values.widgets,
                          {
                            id: crypto.randomUUID(),
                            type: value,
                            title: '',
                            metric: 'total_sent',
                            size: value === 'kpi' ? 'sm' : 'md',
                          },
                        ])
                      }
                    >
                      <Plus aria-hidden />
                      <span>
                        <span className="block">{label}</span>
                        <span className="block font-normal text-muted-foreground text-xs">
                          {description}
                        </span>
                      </span>
                    </Button>
                  ))}
                </>
              )}
            </Card>
          )}
        </div>
      )}
    </>
  )
}
