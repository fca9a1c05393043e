/*
 * Offers four layouts and a spacing, and moves elements into the layout that is pressed. A press
 * measures the elements concerned, lets the layout function work out places around their common
 * middle and hands all of these to the board in one call. The slider alone moves nothing; its
 * value counts from the next press.
 */
import { Columns3, Grid3x3, type LucideIcon, Pyramid, Rows3 } from 'lucide-react'
import { useState } from 'react'
import { useValue } from '#core/stage/value.ts'
import { counted } from '#core/ui/notation.ts'
import { Slider } from '#core/ui/Slider.tsx'
import { boundsOf, middleOf } from '#lib/shapes/box.ts'
import { arrangeColumn, arrangeGrid, arrangePyramid, arrangeRow } from '#lib/shapes/layouts.ts'
import { useBoard } from '../board/boardContext.ts'
import { moveTo } from '../board/selectionCommands.ts'
import { BoardPanel } from './BoardPanel.tsx'

const layouts: readonly {
  id: string
  label: string
  icon: LucideIcon
  /**
   * Typed after the grid's function, so a new layout must take the same arguments and return
   * places with ids.
   */
  arrange: typeof arrangeGrid
}[] = [
  { id: 'grid', label: 'Grid', icon: Grid3x3, arrange: arrangeGrid },
  { id: 'pyramid', label: 'Pyramid', icon: Pyramid, arrange: arrangePyramid },
  { id: 'row', label: 'Row', icon: Columns3, arrange: arrangeRow },
  { id: 'column', label: 'Column', icon: Rows3, arrange: arrangeColumn },
]

/** Arranges the selection, or everything where nothing is selected. */
export function AutoLayoutPanel({ onClose }: { onClose: () => void }) {
  const board = useBoard()
  const selected = useValue(board.stage.selected)
  const [gap, setGap] = useState(40)
  const { elements } = board.lists()
  // One selected element is not enough to arrange, so up to one means everything on the board
  // except frames. A selection of two or more is taken as it is, including any frames in it.
  const chosen =
    selected.size > 1 ? board.stage.selection() : elements.filter(({ type }) => type !== 'frame')
  // Without bounds there is nothing to arrange, and the board is left alone. Otherwise the layout
  // is given the middle of the present bounds, so the elements stay around where they were: bounds
  // from 0 to 400 across give a centerX of 200. Places are matched to elements by id, not by
  // order.
  const apply = (arrange: typeof arrangeGrid) => {
    const bounds = boundsOf(chosen)
    if (!bounds) return
    const { x: centerX, y: centerY } = middleOf(bounds)
    const places = arrange(chosen, { gap, centerX, centerY })
    moveTo(board, new Map(places.map(({ id, x, y }) => [id, { x, y }])))
  }
  return (
    <BoardPanel title="Auto Layout" onClose={onClose}>
      <p className="mb-3 text-muted-foreground text-xs">
        {selected.size > 1
          ? `${counted(selected.size, 'element')} selected`
          : `All ${counted(chosen.length, 'element')}`}
      </p>
      <div className="grid grid-cols-3 gap-1.5">
        {layouts.map(({ id, label, icon: Icon, arrange }) => (
          <button
            key={id}
            type="button"
            className="flex flex-col items-center gap-1 rounded-lg border py-2.5 hover:bg-accent"
            onClick={() => apply(arrange)}
          >
            <Icon aria-hidden className="size-4" />
            {label}
          </button>
        ))}
      </div>
      <p className="mt-4 flex justify-between">
        Spacing <span className="text-muted-foreground tabular-nums">{gap}px</span>
      </p>
      <Slider
        aria-label="Spacing"
        min={10}
        max={120}
        step={5}
        value={gap}
        showsValue={false}
        onValueChange={setGap}
      />
    </BoardPanel>
  )
}
