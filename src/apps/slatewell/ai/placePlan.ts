import type { Placed } from '#lib/shapes/alignment.ts'
import type { Point } from '#lib/shapes/box.ts'
import {
  arrangeColumn,
  arrangeGrid,
  arrangeRow,
  computeSelectionLayout,
} from '#lib/shapes/layouts.ts'
import { type NewConnector, type NewElement, newOfKind } from '../board/boardControl.ts'
import { notePalette } from '../board/rapidNotes.ts'
import { kinds } from '../elements/kinds.ts'

/** What a model thought of for a board. */
export interface BoardPlan {
  title: string
  form: string
  groups: readonly { name: string; items: readonly string[] }[]
}

const ids = () => crypto.randomUUID()
const colorAt = (i: number) => notePalette[i % notePalette.length]!

const note = (text: string, color: string): NewElement => ({
  ...newOfKind('sticky', { x: 0, y: 0 }, { content: { text } }),
  id: ids(),
  style: { ...kinds.get('sticky')!.style, fill: color },
})
const box = (text: string, color: string): NewElement => ({
  ...newOfKind('rectangle', { x: 0, y: 0 }, { width: 200, height: 80, content: { text } }),
  id: ids(),
  style: { fill: color, stroke: '#64748b', strokeWidth: 2, borderRadius: 10, bold: true },
})
const heading = (text: string, width = 200): NewElement => ({
  ...newOfKind('text', { x: 0, y: 0 }, { width, content: { text } }),
  id: ids(),
  style: { fontSize: 20, bold: true, textAlign: 'center' },
})

/** Elements where a layout puts them. */
function placed(
  elements: readonly NewElement[],
  places: Iterable<{ id: string; x: number; y: number }>,
): NewElement[] {
  const byId = new Map([...places].map((place) => [place.id, place]))
  return elements.map((element) => {
    const { x, y } = byId.get(element.id!) ?? element
    return { ...element, x, y }
  })
}

const asBoxes = (elements: readonly NewElement[]) => elements as readonly (NewElement & Placed)[]

/** Lays out what a model wrote: it chose the words and the form, and the places follow from these. */
export function placePlan(
  { title, form, groups }: BoardPlan,
  at: Point,
): { elements: NewElement[]; connectors: NewConnector[] } {
  const kind = kinds.get(form)
  const lists = kind?.fields?.find((field) => field.kind === 'lists')
  if (kind && lists?.kind === 'lists') {
    const content = Object.fromEntries(
      lists.lists.map(({ key }, i) => [key, [...(groups[i]?.items ?? [])]]),
    )
    return { elements: [newOfKind(form, at, { content: { title, ...content } })], connectors: [] }
  }
  const about = { gap: 30, centerX: at.x, centerY: at.y }
  if (form === 'notes') {
    const notes = groups.flatMap(({ items }, i) => items.map((text) => note(text, colorAt(i))))
    return { elements: placed(notes, arrangeGrid(asBoxes(notes), about)), connectors: [] }
  }
  if (form === 'mindmap') {
    const center = { ...box(title, '#dbeafe'), type: 'ellipse', width: 240, height: 120 }
    const branches = groups.map(({ name }, i) => box(name, colorAt(i)))
    const around = [...computeSelectionLayout('circle', asBoxes(branches))].map(([id, place]) => ({
      id,
      ...place,
    }))
    const ring = placed(branches, around)
    const [left, right] = [
      Math.min(...ring.map(({ x }) => x)),
      Math.max(...ring.map(({ x, width }) => x + width)),
    ]
    const [top, bottom] = [
      Math.min(...ring.map(({ y }) => y)),
      Math.max(...ring.map(({ y, height }) => y + height)),
    ]
    const by = { x: at.x - (left + right) / 2, y: at.y - (top + bottom) / 2 }
    const outer = ring.map((branch) => ({ ...branch, x: branch.x + by.x, y: branch.y + by.y }))
    const leaves = outer.flatMap((branch, i) => {
      const isRight = branch.x + branch.width / 2 >= at.x
      return groups[i]!.items.map((text, k) => ({
        ...note(text, colorAt(i)),
        width: 150,
        height: 60,
        x: isRight ? branch.x + branch.width + 30 : branch.x - 180,
        y: branch.y + k * 70,
      }))
    })
    return {
      elements: [{ ...center, x: at.x - 120, y: at.y - 60 }, ...outer, ...leaves],
      connectors: outer.map((branch) => {
        const [dx, dy] = [branch.x + branch.width / 2 - at.x, branch.y + branch.height / 2 - at.y]
        const isUpright = Math.abs(dx) < center.width / 2 && Math.abs(dy) > center.height
        const [fromPort, toPort] = isUpright
          ? ([dy < 0 ? 'top' : 'bottom', dy < 0 ? 'bottom' : 'top'] as const)
          : ([dx < 0 ? 'left' : 'right', dx < 0 ? 'right' : 'left'] as const)
        return {
          fromElementId: center.id!,
          fromPort,
          toElementId: branch.id!,
          toPort,
          endArrow: 'none',
        } as const
      }),
    }
  }
  const isProcess = form === 'process'
  const heads = groups.map(({ name }, i) => (isProcess ? box(name, colorAt(i)) : heading(name)))
  const row = placed(heads, arrangeRow(asBoxes(heads), { ...about, gap: isProcess ? 80 : 40 }))
  const columns = row.flatMap((head, i) => {
    const notes = groups[i]!.items.map((text) => ({ ...note(text, colorAt(i)), height: 90 }))
    const height = notes.length * 110 - 20
    const centerY = head.y + head.height + 24 + height / 2
    return placed(
      notes,
      arrangeColumn(asBoxes(notes), { gap: 20, centerX: head.x + head.width / 2, centerY }),
    )
  })
  return {
    elements: [...row, ...columns],
    connectors: isProcess
      ? row.slice(1).map((step, i) => ({
          fromElementId: row[i]!.id!,
          fromPort: 'right' as const,
          toElementId: step.id!,
          toPort: 'left' as const,
        }))
      : [],
  }
}
