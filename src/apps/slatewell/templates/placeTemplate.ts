import { isObject, readList, readNumber } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import type { BoardControl } from '../board/boardControl.ts'
import { readElement } from '../board/clipboard.ts'

/** Puts a template around a point. Its shapes come as they are written, also from a drag. */
export function placeTemplate(board: BoardControl, shapes: unknown, { x, y }: Point): void {
  const elements = readList(shapes).flatMap((shape) => {
    const element = readElement(shape)
    if (!element || !isObject(shape)) return []
    const { width, height } = element
    const at = {
      x: x + readNumber(shape.dx, 0) - width / 2,
      y: y + readNumber(shape.dy, 0) - height / 2,
    }
    return [{ ...element, ...at, id: undefined }]
  })
  if (elements.length) board.stage.select(board.place('Template placed', elements))
}
