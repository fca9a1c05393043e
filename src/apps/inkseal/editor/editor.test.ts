import { expect, it } from 'vitest'
import { readSuggestions, withoutPlaced } from './autoPlaceFields.ts'
import { newField } from './editorFields.ts'
import { computeSnap } from './snap.ts'
import { edit, emptyEditing } from './useEditorFields.ts'

const box = (x: number, y: number, width = 100, height = 20) => ({ x, y, width, height })

it.each([
  ['a left edge 3 units away', box(203, 300), [box(200, 50, 60)], { x: 200, y: 300 }],
  ['nothing 6 units away', box(206, 300), [box(200, 50, 60)], { x: 206, y: 300 }],
  ['the right edge of the page', box(510, 300), [], { x: 512, y: 300 }],
  // Left to left and right to right are equally far: the first one found stays.
  [
    'the first of two equally near',
    box(103, 300),
    [box(100, 50), box(106, 90)],
    { x: 100, y: 300 },
  ],
  ['an other field before the page', box(2, 300), [box(4, 50)], { x: 4, y: 300 }],
  ['both axes by themselves', box(197, 54), [box(200, 50, 60)], { x: 200, y: 50 }],
])('snaps to %s', (_, dragged, others, expected) => {
  expect(computeSnap(dragged, others)).toMatchObject(expected)
})

it('shows a guide for every line that the snapped box shares', () => {
  const { guides } = computeSnap(box(203, 300), [box(200, 50), box(200, 90, 60)])
  expect(guides).toEqual([
    { axis: 'x', position: 200, type: 'left' },
    { axis: 'x', position: 300, type: 'right' },
    { axis: 'x', position: 250, type: 'center-x' },
    { axis: 'x', position: 200, type: 'left' },
  ])
})

it('takes back fifty steps, a typed word in one, and knows what is saved', () => {
  const field = newField('text', 1, 0, 0)
  let state = edit(emptyEditing, { loaded: [field] })
  const set = (x: number, typing?: string) => {
    state = edit(state, { fields: (list) => list.map((each) => ({ ...each, x })), typing })
  }
  for (const x of [1, 2, 3]) set(x, 'label')
  state = edit(state, 'undo')
  expect(state.fields).toBe(state.saved)
  for (let x = 1; x <= 51; x++) set(x)
  for (let i = 0; i < 60; i++) state = edit(state, 'undo')
  expect(state.fields[0]?.x).toBe(1)
  state = edit(state, 'redo')
  expect(state.fields[0]?.x).toBe(2)
  set(9)
  expect(state.future).toEqual([])
})

it('brings proposed fields onto the pages, and to the signers that there are', () => {
  const signers = [
    { id: 'a', name: 'Ann' },
    { id: 'b', name: 'Ben' },
  ]
  const fields = [
    { type: 'signature', page: 9, signer_index: 4, x: 900, y: -5 },
    { type: 'text' },
    { type: 'hologram', page: 1 },
  ]
  const placed = readSuggestions({ result: { fields, confidence: 80 } }, 3, signers)
  expect(placed).toMatchObject({ confidence: '80', documentType: 'document' })
  expect(placed?.fields).toMatchObject([
    { fieldType: 'signature', pageNumber: 3, signerId: 'b', x: 412, y: 0 },
    { fieldType: 'text', pageNumber: 1, signerId: 'a', x: 200, y: 400 },
  ])
  expect(readSuggestions({ result: {} }, 3, signers)).toBeUndefined()
})

it('places no field on one of its kind, when the AI proposes it again a little beside', () => {
  const signature = newField('signature', 1, 100, 600, null)
  const again = [
    newField('signature', 1, 112, 590, null),
    newField('signature', 2, 100, 600, null),
    newField('signature', 1, 320, 600, null),
    newField('initials', 1, 100, 600, null),
  ]
  expect(withoutPlaced(again, [signature])).toEqual(again.slice(1))
})
