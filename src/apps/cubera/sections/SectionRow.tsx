import { ChevronDown, Ellipsis, Eye, EyeOff, Pencil, Trash2 } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import type { BlockSection } from '#core/blockLibrary/blockConfig.ts'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { iconOf } from '../icons.ts'
import { sectionColors } from './sectionColors.ts'

interface SectionRowProps {
  section: BlockSection
  isActive: boolean
  blockCount: number
  enabledCount: number
  onSelect: () => void
  onToggleCollapse: () => void
  onEdit: () => void
  onDelete: () => void
  onEnableAll?: () => void
  onDisableAll?: () => void
  /** The grip that moves it. */
  handle: ReactNode
}

function lookOf({ color, borderStyle = 'solid', gradient }: BlockSection): CSSProperties {
  const hue = color && sectionColors[color]
  if (!hue) return {}
  return {
    ...(borderStyle !== 'none' && { borderLeft: `4px ${borderStyle} ${hue}` }),
    ...(gradient && {
      backgroundImage: `linear-gradient(to right, color-mix(in srgb, ${hue} 14%, transparent), transparent)`,
    }),
  }
}

/** One section of the library, in the list beside its blocks. */
export function SectionRow({
  section,
  isActive,
  blockCount,
  enabledCount,
  onSelect,
  onToggleCollapse,
  onEdit,
  onDelete,
  onEnableAll,
  onDisableAll,
  handle,
}: SectionRowProps) {
  const { label, description, emoji, collapsed, isCustom } = section
  const Icon = iconOf(section.icon, 'section')
  const onHover = 'not-group-hover:out-of-sight'
  return (
    <div
      style={lookOf(section)}
      className={cn(
        'group flex items-center rounded-md border border-transparent pr-1 hover:bg-accent',
        isActive && 'border-primary bg-primary-tint hover:bg-primary-tint',
        collapsed && 'opacity-60',
      )}
    >
      <span className={onHover}>{handle}</span>
      <button
        type="button"
        aria-label={`${collapsed ? 'Unfold' : 'Fold'} ${label}`}
        aria-expanded={!collapsed}
        onClick={onToggleCollapse}
        className="flex size-6 shrink-0 items-center justify-center rounded-sm text-muted-foreground"
      >
        <ChevronDown
          aria-hidden
          className={cn('size-3.5 transition-transform', collapsed && '-rotate-90')}
        />
      </button>
      <button
        type="button"
        aria-current={isActive || undefined}
        onClick={() => {
          onSelect()
          if (collapsed) onToggleCollapse()
        }}
        className="flex min-w-0 flex-1 items-center gap-2 rounded-md px-1 py-1.5 text-left"
      >
        <span className="grid size-5 shrink-0 place-items-center">
          {emoji ?? <Icon aria-hidden className="size-4 text-muted-foreground" />}
        </span>
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{label}</span>
          {description && !collapsed && (
            <span className="block truncate text-muted-foreground text-xs">{description}</span>
          )}
        </span>
        <span className="text-muted-foreground text-xs tabular-nums">
          <span className="text-foreground">{enabledCount}</span> / {blockCount}
        </span>
      </button>
      <span className={onHover}>
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More for ${label}`} />}
        >
          {onEnableAll && (
            <MenuItem icon={Eye} onClick={onEnableAll}>
              Enable all blocks
            </MenuItem>
          )}
          {onDisableAll && (
            <MenuItem icon={EyeOff} onClick={onDisableAll}>
              Disable all blocks
            </MenuItem>
          )}
          <MenuSeparator />
          <MenuItem icon={Pencil} onClick={onEdit}>
            Edit section
          </MenuItem>
          {isCustom && (
            <MenuItem icon={Trash2} destructive onClick={onDelete}>
              Delete section
            </MenuItem>
          )}
        </DropdownMenu>
      </span>
    </div>
  )
}
