import { Bookmark, Check, Pencil, Share2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { useBusy } from '#core/ui/useBusy.ts'

export interface SavedView {
  id: string
  name: string
  /** False for one that a colleague shares. */
  isOwn: boolean
  isShared?: boolean
}

interface SavedViewsProps<View extends SavedView> {
  views: readonly View[]
  /** Whether the list still looks like this view. */
  isCurrent: (view: View) => boolean
  onSelect: (view: View) => void
  /** Keeps the list as it is now. */
  onSave: (name: string) => Promise<unknown>
  onRename?: (view: View, name: string) => Promise<unknown>
  onShare?: (view: View, isShared: boolean) => unknown
  onRemove: (view: View) => unknown
  /** For whoever may delete those of colleagues, too. */
  canManage?: boolean
  /** Where a toolbar has no room for words. */
  labelClass?: string
}

/** A list's search, filters and order under a name: the reader's own, and what colleagues share. */
export function SavedViews<View extends SavedView>(props: SavedViewsProps<View>) {
  const { views, isCurrent, onSelect, onSave, onRename, onShare, onRemove, canManage } = props
  const [isOpen, setOpen] = useState(false)
  /** What is being named: the list as it is, or a view that gets another name. */
  const [naming, setNaming] = useState<{ view?: View; name: string }>()
  const [busy, run] = useBusy()
  // Of two that are alike, the one that was chosen.
  const [chosenId, setChosenId] = useState<string>()
  const current = views.filter(isCurrent)
  const active = current.find(({ id }) => id === chosenId) ?? current[0]

  const save = () =>
    run(async () => {
      const name = naming?.name.trim()
      if (!name) return
      await (naming?.view ? onRename?.(naming.view, name) : onSave(name))
      setNaming(undefined)
    })
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        setOpen(open)
        if (!open) setNaming(undefined)
      }}
      align="end"
      className="w-72"
      title={naming ? (naming.view ? 'Rename the view' : 'Save current view') : 'Saved Views'}
      trigger={
        <Button size="sm" variant="ghost" className={cn(active && 'text-primary')}>
          <Bookmark aria-hidden fill={active ? 'currentColor' : 'none'} />
          <span className={cn('max-w-40 truncate', props.labelClass)}>
            {active?.name ?? 'Views'}
          </span>
          {views.length > 0 && (
            <span className="rounded-full bg-accent px-1.5 text-muted-foreground tabular-nums">
              {views.length}
            </span>
          )}
        </Button>
      }
    >
      {naming ? (
        <div className="flex flex-col gap-3">
          {!naming.view && (
            <p className="text-muted-foreground text-xs">
              Saves your current filters, sort order, and grouping.
            </p>
          )}
          <Input
            autoFocus
            aria-label="View name"
            placeholder="View name..."
            value={naming.name}
            maxLength={200}
            onValueChange={(name) => setNaming({ ...naming, name })}
            onKeyDown={(event) => event.key === 'Enter' && save()}
          />
          <div className="flex justify-end gap-2">
            <Button size="sm" variant="ghost" onClick={() => setNaming(undefined)}>
              Cancel
            </Button>
            <Button size="sm" disabled={!naming.name.trim() || busy} onClick={save}>
              {busy ? 'Saving...' : 'Save'}
            </Button>
          </div>
        </div>
      ) : (
        <div className="flex flex-col">
          {views.length === 0 && (
            <p className="pb-2 text-muted-foreground text-xs">
              No saved views yet. Save your current filters to create one.
            </p>
          )}
          {views.map((view) => (
            <div key={view.id} className="flex items-center">
              <button
                type="button"
                aria-current={view === active || undefined}
                onClick={() => {
                  setChosenId(view.id)
                  setOpen(false)
                  onSelect(view)
                }}
                className="flex h-8 min-w-0 flex-1 items-center gap-2 rounded-md px-1.5 text-left hover:bg-accent"
              >
                <Check
                  aria-hidden
                  className={cn('size-4 shrink-0 text-primary', view !== active && 'invisible')}
                />
                <span className="min-w-0 flex-1 truncate">{view.name}</span>
                {view.isShared && !view.isOwn && (
                  <Share2 aria-label="Shared" className="size-3.5 text-muted-foreground" />
                )}
              </button>
              {view.isOwn && onShare && (
                <IconButton
                  icon={Share2}
                  size="icon-sm"
                  label={view.isShared ? 'Stop sharing' : 'Share with colleagues'}
                  aria-pressed={view.isShared}
                  className={cn(!view.isShared && 'text-muted-foreground/60')}
                  onClick={() => onShare(view, !view.isShared)}
                />
              )}
              {view.isOwn && onRename && (
                <IconButton
                  icon={Pencil}
                  size="icon-sm"
                  label={`Rename ${view.name}`}
                  onClick={() => setNaming({ view, name: view.name })}
                />
              )}
              {(view.isOwn || canManage) && (
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label={`Delete ${view.name}`}
                  onClick={() => onRemove(view)}
                />
              )}
            </div>
          ))}
          <Button
            size="sm"
            variant="outline"
            className="mt-2"
            onClick={() => setNaming({ name: '' })}
          >
            Save current view
          </Button>
        </div>
      )}
    </Popover>
  )
}
