import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { BlockConfig, BlockSetting } from '#core/blockLibrary/blockConfig.ts'
import { formatBlockShortcut, shortcutFromKeyEvent } from '#core/blockLibrary/blockShortcuts.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'

interface ShortcutRecorderProps {
  block: BlockSetting
  allBlocks: BlockConfig['blocks']
  /** Given nothing to clear it. */
  onUpdateShortcut: (shortcut: string | undefined) => void
}

/** Records a block's own key combination, unless another block has it. */
export function ShortcutRecorder({ block, allBlocks, onUpdateShortcut }: ShortcutRecorderProps) {
  const [isRecording, setRecording] = useState(false)
  const [pending, setPending] = useState<string>()
  const conflict =
    pending &&
    Object.values(allBlocks).find(
      ({ id, shortcut, customShortcut }) =>
        id !== block.id && (customShortcut === pending || shortcut === pending),
    )

  const stop = () => {
    setRecording(false)
    setPending(undefined)
  }
  const save = () => {
    if (!pending || conflict) return
    onUpdateShortcut(pending)
    stop()
  }
  const latest = useRef({ save, stop })
  latest.current = { save, stop }
  useEffect(() => {
    if (!isRecording) return
    const press = (event: KeyboardEvent) => {
      event.preventDefault()
      event.stopPropagation()
      if (event.key === 'Escape') return latest.current.stop()
      const pressed = shortcutFromKeyEvent(event)
      if (pressed) setPending(pressed)
    }
    const release = () => latest.current.save()
    addEventListener('keydown', press, true)
    addEventListener('keyup', release, true)
    return () => {
      removeEventListener('keydown', press, true)
      removeEventListener('keyup', release, true)
    }
  }, [isRecording])

  const clear = () => {
    setPending(undefined)
    onUpdateShortcut(undefined)
  }
  const { customShortcut, shortcut } = block
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex h-7 items-center justify-between">
        <h4 className="font-medium">Custom Keyboard Shortcut</h4>
        {customShortcut && (
          <Button size="sm" variant="ghost" onClick={clear}>
            Clear
          </Button>
        )}
      </div>
      <div
        className={cn(
          'flex h-8 items-center gap-1 rounded-md border border-input bg-field pr-1',
          isRecording && 'border-ring outline-1 outline-ring',
          conflict && 'border-destructive outline-destructive',
        )}
      >
        <button
          type="button"
          onClick={(event) => {
            setRecording(true)
            event.currentTarget.focus()
          }}
          onBlur={() => !pending && stop()}
          className="flex h-full min-w-0 flex-1 items-center px-2.5 text-left outline-none"
        >
          {isRecording ? (
            pending ? (
              formatBlockShortcut(pending)
            ) : (
              'Press a key combination...'
            )
          ) : customShortcut ? (
            <Badge>{formatBlockShortcut(customShortcut)}</Badge>
          ) : (
            <span className="text-muted-foreground">Click to set a shortcut</span>
          )}
        </button>
        {customShortcut && !isRecording && (
          <button
            type="button"
            aria-label="Remove shortcut"
            onClick={clear}
            className="grid size-6 place-items-center rounded-sm text-muted-foreground hover:bg-accent"
          >
            <X aria-hidden className="size-3.5" />
          </button>
        )}
      </div>
      {conflict && (
        <p role="alert" className="text-destructive text-xs">
          <strong className="block">Shortcut conflict</strong>
          This shortcut is already used by "{conflict.label}"
        </p>
      )}
      <p className="text-muted-foreground text-xs">
        {shortcut && <span className="block">Default shortcut: {shortcut}</span>}
        Use Ctrl/⌘ + Shift + Letter for best compatibility
      </p>
    </div>
  )
}
