/*
 * Shows a row of buttons that act on the selected elements, for users who can edit and have at
 * least two selected. It follows the selection and the marquee of the stage and stays away while a
 * marquee is being pulled. The buttons come from the lists of align items, layout items and quick
 * commands, and each press runs the item's own command.
 */
import { useSyncExternalStore } from 'react'
import { useValue } from '#core/stage/value.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { formatShortcutForPlatform } from '#core/ui/platform.ts'
import { Separator } from '#core/ui/Separator.tsx'
import { useBoard } from '../board/boardContext.ts'
import { quickCommands } from '../board/selectionCommands.ts'
import { alignItems, layoutItems } from './arrangeItems.ts'

/** How far below the upper edge of the canvas it reaches. */
export const alignToolbarEnd = 102

/**
 * Raises each letter that follows a space and leaves the first as it is: "Align left" becomes
 * "Align Left".
 */
const inCapitals = (label: string) => label.replace(/ \w/g, (start) => start.toUpperCase())
/**
 * Ids of the align items that get a separator in front of them.
 */
const startsGroup = ['top', 'distribute-h']

/** Lines up, spreads, groups and tidies what is selected, one press each. */
export function AlignToolbar() {
  const board = useBoard()
  const { selected, marquee } = board.stage
  const { size } = useValue(selected)
  // The snapshot is a boolean, so the toolbar redraws when a marquee begins or ends and not at
  // each movement in between.
  const isPulled = useSyncExternalStore(marquee.subscribe, () => marquee.get() !== undefined)
  // Has to stay below the hooks, which must run on every render.
  if (size < 2 || isPulled || !board.lists().canEdit) return null
  // Picked by position: group and ungroup must remain the third and fourth quick commands, and
  // tidying up the first layout item.
  const [, , group, ungroup] = quickCommands(board)
  const tidyUp = layoutItems[0]!
  return (
    <div
      role="toolbar"
      aria-label="Align"
      className="toolbar-overlay absolute top-16 left-1/2 z-10 flex w-max max-w-[calc(100%-8.5rem)] -translate-x-1/2 flex-wrap items-center gap-0.5 rounded-xl border bg-popover p-1 shadow-popover"
    >
      {alignItems.map(({ id, label, icon, run }) => (
        <span key={id} className="flex items-center gap-0.5">
          {startsGroup.includes(id) && <Separator orientation="vertical" className="mx-1 h-5" />}
          <IconButton
            icon={icon}
            label={inCapitals(label)}
            size="icon-sm"
            disabled={id.startsWith('distribute') && size < 3}
            onClick={() => run(board)}
          />
        </span>
      ))}
      <Separator orientation="vertical" className="mx-1 h-5" />
      {[group!, ungroup!].map(({ id, label, icon, shortcut, available, run }) => (
        <IconButton
          key={id}
          icon={icon as typeof tidyUp.icon}
          label={`${label} (${formatShortcutForPlatform(shortcut!)})`}
          size="icon-sm"
          disabled={available === false}
          onClick={() => void run()}
        />
      ))}
      <Separator orientation="vertical" className="mx-1 h-5" />
      <IconButton
        icon={tidyUp.icon}
        label={inCapitals(tidyUp.label)}
        size="icon-sm"
        onClick={() => tidyUp.run(board)}
      />
    </div>
  )
}
