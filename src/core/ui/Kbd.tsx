import { cn } from './cn.ts'
import { spellShortcut, usePlatform } from './platform.ts'

/** A shortcut in a key chip. `keys` is written with the macOS glyphs, as in ⌘K. */
export function Kbd({ keys, className }: { keys: string; className?: string }) {
  const { isMac } = usePlatform()
  return (
    <kbd
      className={cn(
        'inline-flex h-4.5 min-w-4.5 shrink-0 items-center justify-center rounded-sm bg-muted px-1 font-sans text-2xs text-muted-foreground ring-1 ring-border ring-inset',
        className,
      )}
    >
      {isMac ? keys : spellShortcut(keys)}
    </kbd>
  )
}
