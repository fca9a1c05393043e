import { LayoutDashboard } from 'lucide-react'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { isReadyToDraw } from '#lib/charts/chartConfig.ts'
import { readObject } from '#lib/read.ts'
import type { DashboardProps } from '../../workbook/sheetParts.ts'
import { workbookTabs } from '../../workbook/workbooks.ts'
import { ChartDialog } from '../ChartDialog.tsx'
import { ChartPictureItems } from '../ChartPictureItems.tsx'
import { ChartPreview } from '../ChartRenderer.tsx'
import { AddFilterDialog } from './AddFilterDialog.tsx'
import { AddTableWidgetDialog } from './AddTableWidgetDialog.tsx'
import { freePlace } from './arrange.ts'
import { DashboardHeader } from './DashboardHeader.tsx'
import { type ActiveFilter, applyDashboardFilters } from './dashboardFilters.ts'
import { FilterControlWidget } from './FilterControlWidget.tsx'
import { MiniTableWidget } from './MiniTableWidget.tsx'
import { useFullScreen } from './useFullScreen.ts'
import { useLayoutSaving } from './useLayoutSaving.ts'
import { type TableFeed, useTableFeeds } from './useTableFeeds.tsx'
import { WidgetBoard, type WidgetHandle } from './WidgetBoard.tsx'
import { WidgetFrame } from './WidgetFrame.tsx'
import { type ChartWidget, type DashboardWidget, sizeOf, type TextWidget } from './widgets.ts'

interface Asked {
  type: DashboardWidget['type']
  databaseId: string
  /** The chart that is changed; without one, a widget is added. */
  widget?: ChartWidget
}

/** A board of charts, figures and tables that follows the workbook's data. */
export default function GridmereDashboardView({
  dashboard,
  canEdit,
  onUpdateLayout,
  onOpenTable,
  onRename,
  onDelete,
}: DashboardProps) {
  const [widgets, change] = useLayoutSaving(dashboard.layout, onUpdateLayout)
  const [isEditing, setEditing] = useState(canEdit && widgets.length === 0)
  const [isFull, toggleFull] = useFullScreen()
  const [asked, setAsked] = useState<Asked>()
  const [isRenaming, setRenaming] = useState(false)
  const [values, setValues] = useStoredValue(`gridmere-filters-${dashboard.id}`, readObject)

  const tabs = workbookTabs.useList(dashboard.sheet_id)
  const tables = tabs.rows.map(({ database_id, tab_name }) => ({
    databaseId: database_id,
    name: tab_name || 'Table',
  }))
  /** One that was made before widgets named their table draws the workbook's first. */
  const tableOf = (widget: DashboardWidget): string | undefined =>
    ('databaseId' in widget.config && widget.config.databaseId) || tables[0]?.databaseId
  const used = new Set(widgets.flatMap((widget) => tableOf(widget) ?? []))
  if (asked?.databaseId) used.add(asked.databaseId)
  const { tables: feeds, feeds: readers } = useTableFeeds(
    tables.map(({ databaseId }) => databaseId).filter((id) => used.has(id)),
  )

  const filters = widgets.flatMap((widget): ActiveFilter[] => {
    const databaseId = widget.type === 'filter' && tableOf(widget)
    if (!databaseId || values[widget.id] === undefined) return []
    const { propertyId, filterType } = widget.config as { propertyId: string; filterType: string }
    const property = feeds.get(databaseId)?.properties.find(({ id }) => id === propertyId)
    return property ? [{ databaseId, property, filterType, value: values[widget.id] }] : []
  })
  const filterKey = JSON.stringify(filters)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the filters are the same while their text is.
  const passed = useMemo(
    () =>
      new Map(
        [...feeds].map(([id, { rows, properties, linked }]) => [
          id,
          applyDashboardFilters(id, rows, properties, filters, linked),
        ]),
      ),
    [feeds, filterKey],
  )

  const add = (widget: Pick<DashboardWidget, 'type' | 'title' | 'config'>) =>
    change((held) => [
      ...held,
      {
        ...widget,
        id: crypto.randomUUID(),
        grid: freePlace(held, sizeOf(widget)),
      } as DashboardWidget,
    ])
  const update = (id: string, changes: Partial<DashboardWidget>) =>
    change((held) =>
      held.map((each) => (each.id === id ? ({ ...each, ...changes } as DashboardWidget) : each)),
    )
  const remove = (id: string) => void change((held) => held.filter((each) => each.id !== id))

  const draw = (widget: DashboardWidget, handle: WidgetHandle | undefined) => {
    const databaseId = tableOf(widget)
    const frame = { title: widget.title, handle, isEditing, onRemove: () => remove(widget.id) }
    if (widget.type === 'text') {
      return (
        <WidgetFrame {...frame} isBare>
          <TextBlock
            widget={widget}
            isEditing={isEditing}
            onChange={(text) => void update(widget.id, { config: { text } })}
          />
        </WidgetFrame>
      )
    }
    const feed = databaseId ? feeds.get(databaseId) : undefined
    const isGone = tabs.query.data && !tables.some((table) => table.databaseId === databaseId)
    if (!feed || !databaseId || isGone || feed.isLoading) {
      return (
        <WidgetFrame {...frame} isBare={widget.type === 'filter'}>
          <Waiting feed={feed} isGone={isGone === true} />
        </WidgetFrame>
      )
    }
    const { properties, linked } = feed
    const rows = passed.get(databaseId) ?? feed.rows
    if (widget.type === 'filter') {
      return (
        <WidgetFrame {...frame} isBare>
          <FilterControlWidget
            config={widget.config}
            properties={properties}
            rows={feed.rows}
            value={values[widget.id]}
            onChange={(value) => setValues({ ...values, [widget.id]: value })}
          />
        </WidgetFrame>
      )
    }
    if (widget.type === 'table') {
      return (
        <WidgetFrame {...frame}>
          <MiniTableWidget
            config={widget.config}
            rows={rows}
            properties={properties}
            linked={linked}
            onViewAll={() => onOpenTable(databaseId)}
          />
        </WidgetFrame>
      )
    }
    return (
      <ChartOnBoard
        frame={frame}
        widget={widget}
        data={{ rows, properties, linked }}
        onEdit={canEdit ? () => setAsked({ type: 'chart', databaseId, widget }) : undefined}
      />
    )
  }

  const askedFeed = asked && feeds.get(asked.databaseId)
  const isAsking = askedFeed !== undefined && !askedFeed.isLoading
  const close = useCallback(() => setAsked(undefined), [])
  const editing = useMemo(
    () => asked?.widget && { name: asked.widget.title, config: asked.widget.config },
    [asked],
  )
  return (
    <div
      className={cn(
        'flex min-h-0 flex-1 flex-col bg-background text-sm',
        isFull && 'fixed inset-0 z-40',
      )}
    >
      {readers}
      <DashboardHeader
        name={dashboard.name}
        canEdit={canEdit}
        isEditing={isEditing}
        isFull={isFull}
        tables={tables}
        onAddWidget={(type, databaseId) =>
          type === 'text'
            ? void add({ type, title: '', config: { text: '' } })
            : setAsked({ type, databaseId })
        }
        onToggleEditing={() => setEditing(!isEditing)}
        onRefresh={() => Promise.all([...feeds.values()].map(({ reload }) => reload()))}
        onToggleFull={toggleFull}
        onRename={() => setRenaming(true)}
        onDelete={async () => {
          const agreed = await confirm({
            title: `Delete “${dashboard.name}”?`,
            description: 'Its tables stay as they are.',
            confirmLabel: 'Delete',
            destructive: true,
          })
          if (agreed) onDelete()
        }}
      />
      <div className="min-h-0 flex-1 overflow-y-auto p-3">
        {widgets.length === 0 ? (
          <EmptyState
            icon={LayoutDashboard}
            title="Nothing on this board yet"
            description={
              isEditing
                ? 'Add charts, tables and filters with “Add Widget”.'
                : 'Charts, tables and filters will stand here.'
            }
            className="mt-16"
          />
        ) : (
          <WidgetBoard
            widgets={widgets}
            isEditing={isEditing}
            onChange={(next) => void change(() => next)}
          >
            {draw}
          </WidgetBoard>
        )}
      </div>
      {asked && askedFeed && (
        <ChartDialog
          open={isAsking && asked?.type === 'chart'}
          onOpenChange={(open) => !open && close()}
          rows={askedFeed.rows}
          properties={askedFeed.properties}
          linked={askedFeed.linked}
          editingChart={editing}
          onSave={(title, chart) => {
            const config = { ...chart, databaseId: asked.databaseId }
            if (asked.widget) void update(asked.widget.id, { title, config })
            else void add({ type: 'chart', title, config })
          }}
        />
      )}
      {isAsking && asked?.type === 'filter' && (
        <AddFilterDialog
          databaseId={asked.databaseId}
          properties={askedFeed.properties}
          onAdd={(title, config) => void add({ type: 'filter', title, config })}
          onClose={close}
        />
      )}
      {isAsking && asked?.type === 'table' && (
        <AddTableWidgetDialog
          databaseId={asked.databaseId}
          properties={askedFeed.properties}
          onAdd={(title, config) => void add({ type: 'table', title, config })}
          onClose={close}
        />
      )}
      {isRenaming && (
        <RenameDialog
          name={dashboard.name}
          onRename={onRename}
          onClose={() => setRenaming(false)}
        />
      )}
    </div>
  )
}

/** In place of a widget whose table isn't there yet, or no longer. */
function Waiting({ feed, isGone }: { feed: TableFeed | undefined; isGone: boolean }) {
  if (isGone) return <p className="text-muted-foreground">The table of this widget was deleted.</p>
  if (feed?.error) return <LoadFailure error={feed.error} onRetry={feed.reload} />
  return <Skeleton className="size-full" />
}

interface ChartOnBoardProps {
  frame: Omit<Parameters<typeof WidgetFrame>[0], 'children'>
  widget: ChartWidget
  data: Pick<TableFeed, 'rows' | 'properties' | 'linked'>
  onEdit: (() => void) | undefined
}

function ChartOnBoard({ frame, widget, data, onEdit }: ChartOnBoardProps) {
  const drawing = useRef<HTMLDivElement>(null)
  const isReady = isReadyToDraw(widget.config)
  return (
    <WidgetFrame
      {...frame}
      onEdit={onEdit}
      menu={isReady ? <ChartPictureItems chart={drawing} name={widget.title} /> : undefined}
    >
      <div ref={drawing} className="relative size-full bg-card">
        <ChartPreview {...data} config={widget.config} />
        {!isReady && onEdit && (
          <Button size="sm" onClick={onEdit} className="absolute inset-x-0 bottom-0 mx-auto w-fit">
            Set up chart
          </Button>
        )}
      </div>
    </WidgetFrame>
  )
}

interface TextBlockProps {
  widget: TextWidget
  isEditing: boolean
  onChange: (text: string) => void
}

function TextBlock({ widget, isEditing, onChange }: TextBlockProps) {
  const { text } = widget.config
  const [typed, setTyped] = useState(text)
  useEffect(() => setTyped(text), [text])
  const field = useRef<HTMLTextAreaElement>(null)
  // One that was just added is written into at once. The menu that added it takes the focus back before.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it appears.
  useEffect(() => {
    if (text) return
    const timer = setTimeout(() => field.current?.focus(), 200)
    return () => clearTimeout(timer)
  }, [])
  if (!isEditing) {
    return <div className="h-full overflow-y-auto whitespace-pre-wrap break-words">{text}</div>
  }
  return (
    <Textarea
      ref={field}
      aria-label="Text"
      placeholder="Write something..."
      value={typed}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => typed !== text && onChange(typed)}
      className="h-full max-h-full min-h-0 resize-none border-transparent bg-muted/50 pr-14"
    />
  )
}

interface RenameDialogProps {
  name: string
  onRename: (name: string) => void
  onClose: () => void
}

function RenameDialog({ name, onRename, onClose }: RenameDialogProps) {
  const [typed, setTyped] = useState(name)
  return (
    <FormDialog
      title="Rename Dashboard"
      submitLabel="Rename"
      size="sm"
      canSubmit={typed.trim() !== ''}
      onSubmit={async () => onRename(typed.trim())}
      onClose={onClose}
    >
      <Field label="Dashboard Name">
        <Input value={typed} onValueChange={setTyped} />
      </Field>
    </FormDialog>
  )
}
