/*
 * Shows the zoom of the stage's view and changes it by steps, by presets or by fitting the
 * elements into view. No zoom is kept here: the buttons call the view, and the subscription to it
 * brings the new value back for the label and the marked preset.
 */
import { ChevronUp, Minus, Plus } from 'lucide-react'
import { useValue } from '#core/stage/value.ts'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useBoard } from './boardContext.ts'

/**
 * Factors, not percentages: 0.25 is listed as 25%. One is shown bold when the zoom is less than
 * 0.01 away, so 1.004 still marks 100%.
 */
const presets = [0.25, 0.5, 0.75, 1, 1.5, 2, 4]

/** How large the board is shown. */
export function ZoomControls({ showRulers }: { showRulers: boolean }) {
  const board = useBoard()
  const { view } = board.stage
  // The label rounds this to whole percents: 0.333 is shown as 33%.
  const { zoom } = useValue(view)
  return (
    <div
      className={cn(
        'zoom-controls absolute bottom-3 z-10 flex items-center rounded-xl border bg-popover p-1 shadow-popover max-sm:hidden @max-3xl/view:bottom-18',
        showRulers ? 'left-9' : 'left-3',
      )}
    >
      <IconButton
        icon={Minus}
        label="Zoom out"
        size="icon-sm"
        onClick={() => view.zoomBy(1 - view.step)}
      />
      <DropdownMenu
        side="top"
        trigger={
          <button
            type="button"
            className="flex h-7 w-16 items-center justify-center gap-1 rounded-md tabular-nums hover:bg-accent"
          >
            {Math.round(zoom * 100)}%
            <ChevronUp aria-hidden className="size-3" />
          </button>
        }
      >
        {presets.map((value) => (
          <MenuItem key={value} onClick={() => view.zoomTo(value)}>
            <span className={cn(Math.abs(value - zoom) < 0.01 && 'font-semibold')}>
              {value * 100}%
            </span>
          </MenuItem>
        ))}
        <MenuSeparator />
        <MenuItem shortcut="⇧1" onClick={() => view.fit(board.lists().elements)}>
          Fit All
        </MenuItem>
      </DropdownMenu>
      <IconButton
        icon={Plus}
        label="Zoom in"
        size="icon-sm"
        onClick={() => view.zoomBy(1 + view.step)}
      />
    </div>
  )
}
