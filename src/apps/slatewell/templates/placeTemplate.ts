/*
 * Hands the converted shapes to the board and selects what it returns; without a readable shape,
 * nothing is placed or selected.
 */
import type { Point } from '#lib/shapes/box.ts'
import type { BoardControl } from '../board/boardControl.ts'
import { fromTemplate } from './fromTemplate.ts'

/** Puts a template around a point. */
export function placeTemplate(board: BoardControl, shapes: unknown, at: Point): void {
  const { elements, connectors } = fromTemplate(shapes, at)
  if (elements.length) board.stage.select(board.place('Template placed', elements, connectors))
}
