import { Settings2, Star } from 'lucide-react'
import { blockDescriptions } from '#core/blockLibrary/blockCatalogue.ts'
import type { BlockConfig, BlockSetting } from '#core/blockLibrary/blockConfig.ts'
import { formatBlockShortcut } from '#core/blockLibrary/blockShortcuts.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { HighlightMatch } from '#core/ui/HighlightMatch.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { iconOf } from '../icons.ts'
import { BlockPreview } from './BlockPreview.tsx'
import { ShortcutRecorder } from './ShortcutRecorder.tsx'

interface BlockRowProps {
  block: BlockSetting
  config: BlockConfig
  query: string
  isSelected: boolean
  isOpen: boolean
  onSelect: (isSelected: boolean) => void
  onOpen: () => void
  onEnable: (enabled: boolean) => void
  onPin: () => void
  onUpdateShortcut: (shortcut: string | undefined) => void
  onOptions: (options: BlockSetting['options']) => void
}

/** One block of the library: whether it is offered, and below it how. */
export function BlockRow({
  block,
  config,
  query,
  isSelected,
  isOpen,
  onSelect,
  onOpen,
  onEnable,
  onPin,
  onUpdateShortcut,
  onOptions,
}: BlockRowProps) {
  const { id, label, enabled, options } = block
  const Icon = iconOf(block.icon, 'block')
  const keys = block.customShortcut ?? block.shortcut
  const isPinned = config.pinnedBlocks.includes(id)
  const count = config.analytics.blockUsage[id] ?? 0
  return (
    <li>
      <div
        className={cn('flex items-center gap-3 px-3', config.compactMode ? 'min-h-9' : 'min-h-12')}
      >
        <Checkbox aria-label={`Select ${label}`} checked={isSelected} onCheckedChange={onSelect} />
        <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <span className={cn('min-w-0 flex-1', !enabled && 'text-muted-foreground')}>
          <span className="block truncate font-medium">
            <HighlightMatch text={label} query={query} />
          </span>
          {config.showDescriptions && !config.compactMode && (
            <span className="block truncate text-muted-foreground text-xs">
              {blockDescriptions[id]}
            </span>
          )}
        </span>
        {config.showKeyboardShortcuts && keys && (
          <Badge tone={block.customShortcut ? 'primary' : 'neutral'} className="@max-md:hidden">
            {formatBlockShortcut(keys)}
          </Badge>
        )}
        <span className="flex items-center">
          <IconButton
            icon={Star}
            size="icon-sm"
            label={isPinned ? `Unpin ${label}` : `Pin ${label}`}
            aria-pressed={isPinned}
            onClick={onPin}
            className={cn(isPinned && '[&_svg]:fill-warning [&_svg]:text-warning')}
          />
          <IconButton
            icon={Settings2}
            size="icon-sm"
            label={`Settings of ${label}`}
            aria-expanded={isOpen}
            onClick={onOpen}
          />
        </span>
        <Switch aria-label={`Offer ${label}`} checked={enabled} onCheckedChange={onEnable} />
      </div>
      {isOpen && (
        <div className="grid animate-appear grid-cols-2 gap-6 border-t bg-muted/50 px-4 py-4 max-lg:grid-cols-1">
          <div className="flex flex-col gap-4">
            <BlockPreview blockId={id} />
            <Field label="Other names" help="Words that find it after / in the editor, too.">
              <Input
                value={options.words ?? ''}
                onChange={({ target: { value } }) => onOptions(value ? { words: value } : {})}
              />
            </Field>
            {count > 0 && (
              <p className="text-muted-foreground text-xs">
                Put into texts {count === 1 ? 'once' : `${count} times`}
              </p>
            )}
          </div>
          <ShortcutRecorder
            block={block}
            allBlocks={config.blocks}
            onUpdateShortcut={onUpdateShortcut}
          />
        </div>
      )}
    </li>
  )
}
