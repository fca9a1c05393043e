import { X } from 'lucide-react'
import { CommandButton } from './CommandControls.tsx'
import { cn } from './cn.ts'
import type { Command } from './commands.ts'
import { IconButton } from './IconButton.tsx'
import { Separator } from './Separator.tsx'

interface SelectionBarProps {
  count: number
  commands: Command[]
  onClear: () => void
  className?: string
}

/** What can be done with the selected rows. It floats, so that the rows below don't move. */
export function SelectionBar({ count, commands, onClear, className }: SelectionBarProps) {
  return (
    <div
      role="toolbar"
      aria-label="Selection"
      className={cn(
        'absolute left-1/2 z-30 flex -translate-x-1/2 animate-appear items-center gap-1 rounded-lg border bg-popover py-1 pr-1 pl-3 shadow-popover',
        className,
      )}
    >
      <span aria-live="polite" className="whitespace-nowrap tabular-nums">
        {count.toLocaleString('en')} selected
      </span>
      <Separator orientation="vertical" className="mx-2" />
      {commands.map((command) => (
        <CommandButton key={command.id} command={command} variant="ghost" size="sm" />
      ))}
      <IconButton icon={X} label="Clear selection" size="icon-sm" onClick={onClear} />
    </div>
  )
}
