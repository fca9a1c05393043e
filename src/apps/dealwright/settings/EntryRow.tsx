/*
 * Draws one line of a settings list, with a button to edit and a button to delete that each appear
 * only if the caller passes a handler.
 */
import { Pencil, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'

interface EntryRowProps {
  name: string
  /**
   * Left out of the layout when empty, so an empty string leaves no blank second line.
   */
  detail?: ReactNode
  /** Before the name: a switch, a colour. */
  start?: ReactNode
  onEdit?: () => void
  /** Asked about first. */
  onDelete?: () => unknown
  /** What is lost with it. */
  loss?: string
}

/** An entry of a list in the settings. */
export function EntryRow({ name, detail, start, onEdit, onDelete, loss }: EntryRowProps) {
  // Asks first and calls onDelete only on a yes, so callers pass the bare deletion and need no
  // question of their own.
  const remove = async () => {
    const isSure = await confirm({
      title: `Delete “${name}”?`,
      description: loss,
      confirmLabel: 'Delete',
      destructive: true,
    })
    // The result is not awaited, so the handler has to deal with its own failures.
    if (isSure) onDelete?.()
  }
  return (
    <li className="flex min-h-12 items-center gap-3 py-1.5">
      {start}
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{name}</p>
        {detail && <p className="truncate text-muted-foreground text-xs">{detail}</p>}
      </div>
      {onEdit && (
        <IconButton icon={Pencil} size="icon-sm" label={`Edit ${name}`} onClick={onEdit} />
      )}
      {onDelete && (
        <IconButton icon={Trash2} size="icon-sm" label={`Delete ${name}`} onClick={remove} />
      )}
    </li>
  )
}
