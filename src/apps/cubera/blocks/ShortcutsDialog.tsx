import { Keyboard, X } from 'lucide-react'
import type { BlockConfig, BlockSetting } from '#core/blockLibrary/blockConfig.ts'
import { formatBlockShortcut } from '#core/blockLibrary/blockShortcuts.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { iconOf } from '../icons.ts'

interface ShortcutsDialogProps {
  config: BlockConfig
  onClearShortcut: (id: string) => void
}

/** Every block that has a key combination, the user's own first. */
export function ShortcutsDialog({ config, onClearShortcut }: ShortcutsDialogProps) {
  const blocks = Object.values(config.blocks).sort((a, b) => a.label.localeCompare(b.label))
  const custom = blocks.filter(({ customShortcut }) => customShortcut)
  const usual = blocks.filter(({ shortcut, customShortcut }) => shortcut && !customShortcut)
  const list = (title: string, shown: readonly BlockSetting[]) =>
    shown.length > 0 && (
      <section>
        <h3 className="mb-1 font-medium text-muted-foreground text-xs">{title}</h3>
        <ul>
          {shown.map((block) => {
            const { id, label, icon, enabled, customShortcut, shortcut = '' } = block
            const Icon = iconOf(icon, 'block')
            return (
              <li
                key={id}
                className={cn('flex h-9 items-center gap-2 border-b', !enabled && 'opacity-50')}
              >
                <Icon aria-hidden className="size-4 text-muted-foreground" />
                <span className="flex-1">
                  {label}
                  {!enabled && ' (disabled)'}
                </span>
                <Badge>{formatBlockShortcut(customShortcut ?? shortcut)}</Badge>
                {customShortcut && (
                  <IconButton
                    icon={X}
                    size="icon-sm"
                    label={`Clear the shortcut of ${label}`}
                    onClick={() => onClearShortcut(id)}
                  />
                )}
              </li>
            )
          })}
        </ul>
      </section>
    )
  return (
    <Dialog
      title="Keyboard Shortcuts"
      trigger={
        <Button variant="outline">
          <Keyboard aria-hidden /> Shortcuts
          {custom.length > 0 && <Badge tone="primary">{custom.length}</Badge>}
        </Button>
      }
    >
      <DialogBody>
        {custom.length + usual.length === 0 && (
          <p className="py-6 text-center text-muted-foreground">No shortcuts configured</p>
        )}
        {list('Custom Shortcuts', custom)}
        {list('Default Shortcuts', usual)}
      </DialogBody>
      <p className="px-5 pt-3 pb-5 text-muted-foreground text-xs">
        Type shortcuts after <Kbd keys="/" /> in the editor
      </p>
    </Dialog>
  )
}
