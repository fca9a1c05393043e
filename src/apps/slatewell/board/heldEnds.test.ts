/*
 * Checks how the ends of arrows hold to elements, on plain records without a stage. Two boxes of
 * 100 by 60 stand with their left edges 300 apart. The first test draws arrows between points and
 * looks at which sides hold; the second takes one arrow through changes to its holder and to
 * itself, then through copying.
 */
import { expect, it } from 'vitest'
import type { BoardElement } from '../records/elements.ts'
import { newRow } from './boardControl.ts'
import { lineElement } from './drawingTools.ts'
import { arrowEnds, holdingCopies, placedPoints, withHeldEnds, withHolds } from './heldEnds.ts'

const board = { userId: '', board: { id: 'board' } } as Parameters<typeof newRow>[0]
const size = { width: 100, height: 60 }
const box = (id: string, x: number, more: Partial<BoardElement> = {}): BoardElement => ({
  ...newRow(board, { id, type: 'rectangle', x, y: 0, ...size }, 1),
  ...more,
})
const a = box('a', 0)
const b = box('b', 300)

it.each([
  ['from element to element', [a, b], { x: 50, y: 30 }, { x: 350, y: 30 }, ['a right', 'b left']],
  ['from close to an edge', [a, b], { x: 50, y: 68 }, { x: 50, y: 200 }, ['a bottom', undefined]],
  ['on empty ground', [a, b], { x: 150, y: 30 }, { x: 250, y: 30 }, [undefined, undefined]],
  ['within one element', [a, b], { x: 10, y: 10 }, { x: 90, y: 50 }, [undefined, undefined]],
  [
    'to a place in a picture',
    [a, box('picture', 300, { type: 'image' })],
    { x: 50, y: 30 },
    { x: 350, y: 30 },
    ['a right', undefined],
  ],
])('holds an arrow %s', (_, elements, from, to, held) => {
  // At zoom 1 the reach is 10, so y 68 still holds to a box that ends at y 60.
  const ends = arrowEnds(elements, from, to, 1)
  expect(ends.map(({ hold }) => hold && `${hold.elementId} ${hold.port}`)).toEqual(held)
  // An end that holds sits at its port, not where it was put, so coordinates are compared for
  // loose ends only.
  expect(ends.map(({ at }, i) => held[i] || at)).toEqual([held[0] || from, held[1] || to])
})

it('lets an arrow follow what it holds, and let go when it is moved itself', () => {
  const drawn = lineElement('arrow', { x: 100, y: 30 }, { x: 200, y: 200 })
  const hold = { elementId: 'a', port: 'right' as const }
  const line = newRow(board, { ...drawn, id: 'line', content: drawn.content! }, 2)
  line.content = { ...line.content, ...withHolds([hold, undefined]) }
  const after = (changed: Record<string, Partial<BoardElement>>) => {
    const change = withHeldEnds({ changed: new Map(Object.entries(changed)) }, [a, b, line])
    return { ...line, ...change.changed!.get('line') } as BoardElement
  }
  // The right port goes from (100, 30) to (120, 330) with its box, while the loose end stays.
  expect(placedPoints(after({ a: { x: 20, y: 300 } }))).toEqual([
    { x: 120, y: 330 },
    { x: 200, y: 200 },
  ])
  expect(after({ a: { style: { fill: 'red' } } })).toEqual(line)
  // Port and start both arrive at (110, 35), so the hold survives.
  const together = after({ a: { x: 10, y: 5 }, line: { x: 110, y: 35 } })
  expect(together.content.startsAt).toEqual(hold)
  // Here the start lands 50 to the right of the port, beyond the tolerance of 1.
  expect(after({ line: { x: 150, y: 35 } }).content.startsAt).toBeNull()

  expect(holdingCopies(line.content, new Map([['a', 'copy']])).startsAt).toEqual({
    ...hold,
    elementId: 'copy',
  })
  expect(holdingCopies(line.content, new Map())).toEqual(drawn.content)
})
