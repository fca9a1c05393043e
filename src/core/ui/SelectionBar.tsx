import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { CommandButton } from './CommandControls.tsx'
import type { Command } from './commands.ts'
import { IconButton } from './IconButton.tsx'
import { writeFigure } from './notation.ts'
import { Separator } from './Separator.tsx'

interface SelectionBarProps {
  count: number
  /** What is counted, as in "row" and "rows". */
  unit?: readonly [one: string, many: string]
  commands: Command[]
  onClear: () => void
  /** What they come to, such as a total. */
  note?: string
  /** Menus, which stand before the commands. */
  children?: ReactNode
}

/** What can be done with the selected rows. It stands below them, so that none is covered or moves. */
export function SelectionBar({
  count,
  unit,
  commands,
  onClear,
  note,
  children,
}: SelectionBarProps) {
  return (
    <div
      role="toolbar"
      aria-label="Selection"
      className="flex shrink-0 animate-appear flex-wrap items-center justify-center gap-0.5 border-t bg-popover px-1 py-1"
    >
      <span aria-live="polite" className="whitespace-nowrap tabular-nums">
        {writeFigure(count)} {unit && `${unit[count === 1 ? 0 : 1]} `}selected
        {note && <span className="text-muted-foreground"> ({note})</span>}
      </span>
      <Separator orientation="vertical" className="mx-1" />
      {children}
      {commands.map((command) => (
        <CommandButton key={command.id} command={command} variant="ghost" size="sm" />
      ))}
      <IconButton icon={X} label="Clear selection" size="icon-sm" onClick={onClear} />
    </div>
  )
}
