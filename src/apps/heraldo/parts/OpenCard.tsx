import { Copy, Ellipsis, Trash } from 'lucide-react'
import type { ReactNode } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { openStatus } from '../forms/forms.ts'

interface OpenCardProps {
  name: string
  status: string
  detail: ReactNode
  /** At the top: an icon, or how the page looks. */
  picture: ReactNode
  figures: readonly { label: string; value: string }[]
  onOpen: () => void
  onDuplicate?: () => unknown
  onDelete?: () => unknown
}

/** A form or page that visitors see, with what it brought. */
export function OpenCard(props: OpenCardProps) {
  const { name, status, detail, picture, figures, onOpen, onDuplicate, onDelete } = props
  const { label, tone } = openStatus(status)
  return (
    <Card interactive className="relative flex h-full flex-col gap-3">
      <div className="flex items-start justify-between gap-2">
        {picture}
        <span className="flex items-center gap-1">
          <StatusBadge tone={tone} className="text-xs">
            {label}
          </StatusBadge>
          {(onDuplicate || onDelete) && (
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
              {onDuplicate && (
                <MenuItem icon={Copy} onClick={() => void onDuplicate()}>
                  Duplicate
                </MenuItem>
              )}
              {onDelete && (
                <MenuItem icon={Trash} destructive onClick={() => void onDelete()}>
                  Delete
                </MenuItem>
              )}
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
