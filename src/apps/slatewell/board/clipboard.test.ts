import { expect, it } from 'vitest'
import { besideOthers } from './clipboard.ts'

it('puts no copy exactly upon another', () => {
  const board = [{ x: 100, y: 100 }]
  for (let i = 0; i < 3; i++) board.push(besideOthers(board, { x: 101, y: 99 }))
  expect(board.slice(1)).toEqual([
    { x: 121, y: 119 },
    { x: 141, y: 139 },
    { x: 161, y: 159 },
  ])
  expect(besideOthers(board, { x: 100, y: 300 })).toEqual({ x: 100, y: 300 })
})
