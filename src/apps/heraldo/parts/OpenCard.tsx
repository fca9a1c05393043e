/*
 * Draws one form or page as a card: picture and status on top, then name and detail, then its
 * figures. What opening, duplicating and deleting do is left to the caller; the card adds the
 * question before a deletion. The menu is there only for those who can edit, while opening is open
 * to everyone who sees the card.
 */
import { Copy, Ellipsis, Trash } from 'lucide-react'
import type { ReactNode } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { openStatus } from '../forms/forms.ts'
import { useMarketing } from './useMarketing.ts'

interface OpenCardProps {
  name: string
  status: string
  detail: ReactNode
  /** At the top: an icon, or how the page looks. */
  picture: ReactNode
  /**
   * The label is also the React key, so no two figures of a card may share one. The grid has three
   * columns, and a fourth figure would start a second row.
   */
  figures: readonly { label: string; value: string }[]
  onOpen: () => void
  onDuplicate: () => unknown
  onDelete: () => unknown
  /** What is asked before: "Links to it lead nowhere from then on." */
  loss: string
}

/** A form or page that visitors see, with what it brought. */
export function OpenCard(props: OpenCardProps) {
  const { name, status, detail, picture, figures, onOpen, onDuplicate, onDelete, loss } = props
  const { canEdit } = useMarketing()
  // Asks first, and calls onDelete only after a yes; a no leaves everything as it was.
  const remove = async () => {
    const isSure = await confirm({
      title: `Delete “${name}”?`,
      description: loss,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await onDelete()
  }
  const { label, tone } = openStatus(status)
  // The name's button covers the card through its after: layer, held in by the card's relative.
  // The menu's trigger needs its z-1 to stay above that layer, or clicking it would open the card.
  return (
    <Card interactive className="relative flex h-full flex-col gap-3">
      <div className="flex items-start justify-between gap-2">
        {picture}
        <span className="flex items-center gap-1">
          <StatusBadge tone={tone} className="text-xs">
            {label}
          </StatusBadge>
          {canEdit && (
            <DropdownMenu
              align="end"
              trigger={
                <IconButton
                  icon={Ellipsis}
                  label={`More for ${name}`}
                  variant="ghost"
                  size="icon-sm"
                  className="relative z-1"
                />
              }
            >
              <MenuItem icon={Copy} onClick={() => void onDuplicate()}>
                Duplicate
              </MenuItem>
              <MenuItem icon={Trash} destructive onClick={() => void remove()}>
                Delete
              </MenuItem>
            </DropdownMenu>
          )}
        </span>
      </div>
      <div className="min-w-0">
        <button
          type="button"
          onClick={onOpen}
          className="block max-w-full truncate font-medium after:absolute after:inset-0"
        >
          {name}
        </button>
        <p className="truncate text-muted-foreground text-xs">{detail}</p>
      </div>
      <dl className="mt-auto grid grid-cols-3 gap-2">
        {figures.map((figure) => (
          <div key={figure.label}>
            <dt className="text-muted-foreground text-xs">{figure.label}</dt>
            <dd className="font-semibold tabular-nums">{figure.value}</dd>
          </div>
        ))}
      </dl>
    </Card>
  )
}
