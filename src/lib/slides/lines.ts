import { middleOf, turned } from '../shapes/box.ts'
import { nearestPort } from '../shapes/connectorPath.ts'
import type { ReadElement } from './readPptx.ts'
import type { XmlNode } from './xml.ts'

/** The names of lines, whether they hold on to something or not. */
export const isLineName = (geometry: string | undefined): boolean =>
  /^(?:line|(?:straight|bent|curved)Connector\d)$/.test(geometry ?? '')

/** How a line runs from the upper left to the lower right of its box of 100 by 100, and bends in part of that. */
export function linePath(geometry: string, bend: number): string {
  if (geometry === 'bentConnector2') return 'M 0 0 L 100 0 L 100 100'
  if (geometry.startsWith('bent')) return `M 0 0 L ${bend} 0 L ${bend} 100 L 100 100`
  if (geometry === 'curvedConnector2') return 'M 0 0 C 50 0 100 50 100 100'
  if (geometry.startsWith('curved')) {
    return `M 0 0 C ${bend / 2} 0 ${bend} 25 ${bend} 50 C ${bend} 75 ${(100 + bend) / 2} 100 100 100`
  }
  return 'M 0 0 L 100 100'
}

const heads: Record<string, string> = {
  triangle: 'arrow',
  stealth: 'arrow',
  arrow: 'arrow',
  oval: 'circle',
  diamond: 'diamond',
}

/** What stands at the ends of a line, and how it is broken. */
export function lineStyle(line: XmlNode | undefined) {
  const head = (name: string) => heads[line?.at(name)?.attr('type') ?? ''] ?? 'none'
  const dash = line?.at('prstDash')?.attr('val') ?? 'solid'
  const strokeDash = /dash/i.test(dash) ? 'dashed' : /dot/i.test(dash) ? 'dotted' : 'solid'
  return { startArrow: head('headEnd'), endArrow: head('tailEnd'), strokeDash }
}

/** Lines that join two elements of the slide go on to do so; the others stay where they are. */
export function withConnectors(elements: readonly ReadElement[]): ReadElement[] {
  const byKey = new Map(
    elements.flatMap((element) => (element.key ? [[element.key, element]] : [])),
  )
  return elements.map(({ joins, ...line }) => {
    const [source, target] = [byKey.get(joins?.from ?? ''), byKey.get(joins?.to ?? '')]
    if (!joins || !source || !target || source === target) return line
    const path = (String(line.content.freeformPath).match(/-?[\d.]+/g) ?? []).map(Number)
    const endAt = ([x = 0, y = 0]: readonly number[]) =>
      turned(
        { x: line.x + (x * line.width) / 100, y: line.y + (y * line.height) / 100 },
        middleOf(line),
        line.rotation,
      )
    const { borderColor: strokeColor, borderWidth: strokeWidth, fill: _, ...style } = line.style
    return {
      ...line,
      type: 'connector',
      rotation: 0,
      content: {
        sourceId: joins.from,
        targetId: joins.to,
        sourceAnchor: nearestPort(source, endAt(path.slice(0, 2))),
        targetAnchor: nearestPort(target, endAt(path.slice(-2))),
        lineType: joins.lineType,
      },
      style: { ...style, strokeColor, strokeWidth },
    }
  })
}
