/*
 * Builds the two lists of menu entries that arrange the selected elements. Each entry carries a
 * run function that is given the board when it is pressed, so the lists are built once and hold no
 * board. Aligning passes a kind straight to align, while the layouts first compute new places from
 * the selection and hand those to moveTo.
 */
import {
  AlignCenterHorizontal,
  AlignCenterVertical,
  AlignEndHorizontal,
  AlignEndVertical,
  AlignHorizontalDistributeCenter,
  AlignStartHorizontal,
  AlignStartVertical,
  AlignVerticalDistributeCenter,
  CircleDashed,
  Columns3,
  Grid3x3,
  type LucideIcon,
  Network,
  Rows3,
  Sparkles,
} from 'lucide-react'
import type { Alignment } from '#lib/shapes/alignment.ts'
import { computeSelectionLayout, tidyUp } from '#lib/shapes/layouts.ts'
import type { BoardControl } from '../board/boardControl.ts'
import { align, moveTo } from '../board/selectionCommands.ts'

interface ArrangeItem {
  id: string
  label: string
  icon: LucideIcon
  run: (board: BoardControl) => void
}

const alignment = (kind: Alignment, label: string, icon: LucideIcon): ArrangeItem => ({
  id: kind,
  label,
  icon,
  run: (board) => align(board, kind),
})

/**
 * The ids matter outside this list too: the selection bar disables those that start with
 * "distribute" while fewer than three elements are selected.
 */
export const alignItems: readonly ArrangeItem[] = [
  alignment('left', 'Align left', AlignStartVertical),
  alignment('center', 'Align center', AlignCenterVertical),
  alignment('right', 'Align right', AlignEndVertical),
  alignment('top', 'Align top', AlignStartHorizontal),
  alignment('middle', 'Align middle', AlignCenterHorizontal),
  alignment('bottom', 'Align bottom', AlignEndHorizontal),
  alignment('distribute-h', 'Distribute horizontally', AlignHorizontalDistributeCenter),
  alignment('distribute-v', 'Distribute vertically', AlignVerticalDistributeCenter),
]

const layout = (id: string, label: string, icon: LucideIcon): ArrangeItem => ({
  id,
  label,
  icon,
  // Reads the selection at the press, not when the list is built. The id also picks the layout, so
  // it isn't free to be renamed here alone.
  run: (board) => moveTo(board, computeSelectionLayout(id, board.stage.selection())),
})

export const layoutItems: readonly ArrangeItem[] = [
  {
    id: 'tidy',
    label: 'Tidy up',
    icon: Sparkles,
    // tidyUp gives a list, but moveTo takes a map by id, so x and y are picked out for each
    // element.
    run: (board) =>
      moveTo(board, new Map(tidyUp(board.stage.selection()).map(({ id, x, y }) => [id, { x, y }]))),
  },
  layout('grid', 'Grid', Grid3x3),
  layout('horizontal', 'Horizontal stack', Columns3),
  layout('vertical', 'Vertical stack', Rows3),
  layout('circle', 'Circle', CircleDashed),
  layout('tree', 'Tree (top-down)', Network),
]
