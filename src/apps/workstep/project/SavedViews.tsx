import { Bookmark, Check, Share2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { wideOnly } from './ViewOptions.tsx'
import { readViewSettings, storedView, type ViewSettings } from './viewSettings.ts'

type WorkstepSavedView = Row<'workstep_views'>

const viewRecords = defineRecords({
  table: 'workstep_views',
  key: 'workstep-views',
  scope: 'project_id',
  order: [['created_at', 'asc']],
  messages: { updated: 'View updated', removed: 'View deleted' },
})

interface SavedViewsProps {
  projectId: string
  viewType: string
  settings: ViewSettings
  onSelect: (viewType: string, settings: ViewSettings) => void
}

/** Views under a name: the reader's own, and those that colleagues share. */
export function SavedViews({ projectId, viewType, settings, onSelect }: SavedViewsProps) {
  const { userId, canManage } = useWorkstepApp()
  const { rows } = viewRecords.useList(projectId)
  const [activeId, setActiveId] = useState<string>()
  const [isOpen, setOpen] = useState(false)
  const [isNaming, setNaming] = useState(false)
  const [name, setName] = useState('')
  const [busy, run] = useBusy()

  const isStill = ({ view_type, ...stored }: WorkstepSavedView) =>
    view_type === viewType &&
    JSON.stringify(storedView(readViewSettings(stored))) === JSON.stringify(storedView(settings))
  const active = rows.find((view) => view.id === activeId && isStill(view))

  const save = () =>
    run(async () => {
      const trimmed = name.trim()
      if (!trimmed) return
      const row = { project_id: projectId, name: trimmed, view_type: viewType }
      const stored = await viewRecords.add({ ...row, ...storedView(settings) } as never)
      toast.success(`View "${trimmed}" saved`)
      setActiveId(stored.id)
      setName('')
      setNaming(false)
    })
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        setOpen(open)
        if (!open) setNaming(false)
      }}
      align="end"
      className="w-72"
      title={isNaming ? 'Save current view' : 'Saved Views'}
      trigger={
        <Button size="sm" variant="ghost" className={cn(active && 'text-primary')}>
          <Bookmark aria-hidden fill={active ? 'currentColor' : 'none'} />
          <span className={wideOnly}>{active?.name ?? 'Views'}</span>
          {rows.length > 0 && (
            <span className="rounded-full bg-accent px-1.5 text-muted-foreground tabular-nums">
              {rows.length}
            </span>
          )}
        </Button>
      }
    >
      {isNaming ? (
        <div className="flex flex-col gap-3">
          <p className="text-muted-foreground text-xs">
            Saves your current filters, sort order, and grouping.
          </p>
          <Input
            autoFocus
            aria-label="View name"
            placeholder="View name..."
            value={name}
            maxLength={300}
            onChange={(event) => setName(event.target.value)}
            onKeyDown={(event) => event.key === 'Enter' && save()}
          />
          <div className="flex justify-end gap-2">
            <Button size="sm" variant="ghost" onClick={() => setNaming(false)}>
              Cancel
            </Button>
            <Button size="sm" disabled={!name.trim() || busy} onClick={save}>
              {busy ? 'Saving...' : 'Save'}
            </Button>
          </div>
        </div>
      ) : (
        <div className="flex flex-col">
          {rows.length === 0 && (
            <p className="pb-2 text-muted-foreground text-xs">
              No saved views yet. Save your current filters to create one.
            </p>
          )}
          {rows.map((view) => (
            <div key={view.id} className="group/view flex items-center">
              <button
                type="button"
                aria-current={view === active || undefined}
                onClick={() => {
                  setActiveId(view.id)
                  setOpen(false)
                  onSelect(view.view_type, readViewSettings(view))
                }}
                className="flex h-8 min-w-0 flex-1 items-center gap-2 rounded-md px-1.5 text-left hover:bg-accent"
              >
                <Check
                  aria-hidden
                  className={cn('size-4 shrink-0 text-primary', view !== active && 'invisible')}
                />
                <span className="min-w-0 flex-1 truncate">{view.name}</span>
                {view.is_shared && view.user_id !== userId && (
                  <Share2 aria-label="Shared" className="size-3.5 text-muted-foreground" />
                )}
              </button>
              {view.user_id === userId && (
                <IconButton
                  icon={Share2}
                  size="icon-sm"
                  label={view.is_shared ? 'Stop sharing' : 'Share with colleagues'}
                  aria-pressed={view.is_shared}
                  className={cn(!view.is_shared && 'text-muted-foreground/60')}
                  onClick={() => viewRecords.update({ id: view.id, is_shared: !view.is_shared })}
                />
              )}
              {(view.user_id === userId || canManage) && (
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label={`Delete ${view.name}`}
                  onClick={() => viewRecords.remove(view.id)}
                />
              )}
            </div>
          ))}
          <Button size="sm" variant="outline" className="mt-2" onClick={() => setNaming(true)}>
            Save current view
          </Button>
        </div>
      )}
    </Popover>
  )
}
