/*
 * Turns loosely typed shapes into elements with fresh ids and connectors between them. What can't
 * be read is left out instead of failing, and a value that isn't a list should be expected here
 * too.
 */
import { isObject, readList, readNumber, readOneOf, readText } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { ports } from '#lib/shapes/connectorPath.ts'
import type { NewConnector, NewElement } from '../board/boardControl.ts'
import { readElement } from '../board/clipboard.ts'

/** What a template puts around a point. Its shapes come as they are written, also from a drag. */
export function fromTemplate(
  shapes: unknown,
  { x, y }: Point,
): { elements: NewElement[]; connectors: NewConnector[] } {
  const all = readList(shapes).filter(isObject)
  // Unreadable shapes keep an empty place, so the numbers in the lines still point at the right
  // ones.
  const ids = all.map((shape) => (readElement(shape) ? crypto.randomUUID() : undefined))
  const elements = all.flatMap((shape, i) => {
    const element = readElement(shape)
    if (!element) return []
    const { width, height } = element
    // From middle to corner: x 500, dx 100 and width 40 give 580.
    const at = {
      x: x + readNumber(shape.dx, 0) - width / 2,
      y: y + readNumber(shape.dy, 0) - height / 2,
    }
    return [{ ...element, ...at, id: ids[i]! }]
  })
  const lines = all.flatMap((shape) => readList(shape.lines)).filter(isObject)
  const connectors = lines.flatMap((line) => {
    // A missing number becomes -1, which finds no id, and the line is dropped.
    const [from, to] = [ids[readNumber(line.from, -1)], ids[readNumber(line.to, -1)]]
    if (!from || !to) return []
    return {
      fromElementId: from,
      fromPort: readOneOf(line.fromPort, ports, 'right'),
      toElementId: to,
      toPort: readOneOf(line.toPort, ports, 'left'),
      style: readText(line.style, 'curved'),
      endArrow: readText(line.endArrow, 'filled'),
      color: readText(line.color, '#64748b'),
      label: readText(line.label, ''),
    }
  })
  return { elements, connectors }
}
