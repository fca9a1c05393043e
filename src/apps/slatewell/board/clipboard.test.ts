/*
 * Checks two rules of pasting: a copy moves aside until its place is free, and only text that
 * looks like a list becomes notes.
 */
import { expect, it } from 'vitest'
import { besideOthers } from './clipboard.ts'
import { ideasIn } from './rapidNotes.ts'

it('puts no copy exactly upon another', () => {
  const board = [{ x: 100, y: 100 }]
  // Each result joins the board, so the next copy has to get past it as well: (101, 99) is too
  // near to (100, 100) and goes to (121, 119), then on to (141, 139).
  for (let i = 0; i < 3; i++) board.push(besideOthers(board, { x: 101, y: 99 }))
  expect(board.slice(1)).toEqual([
    { x: 121, y: 119 },
    { x: 141, y: 139 },
    { x: 161, y: 159 },
  ])
  expect(besideOthers(board, { x: 100, y: 300 })).toEqual({ x: 100, y: 300 })
})

it('takes a copied list for notes, and a text for a text', () => {
  const texts = (text: string) => ideasIn(text)?.map((note) => note.text)
  expect(texts('- Ads\n- Calls\n\n3) 24 visits')).toEqual(['Ads', 'Calls', '24 visits'])
  expect(texts('Dear Ida\nthank you')).toBeUndefined()
  expect(texts(`One\ntwo\n${'long '.repeat(40)}`)).toBeUndefined()
})
