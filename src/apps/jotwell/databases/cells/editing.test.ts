import { expect, it } from 'vitest'
import { ratingByKey, startsValue } from './editing.ts'

it('begins a number by the digits of any keyboard, and by no letter', () => {
  const column = (type: string) => ({ id: 'p', name: 'P', type, options: {} })
  const begun = (type: string) =>
    ['5', '٥', '５', '-', 'a', 'F5'].filter((key) => startsValue(column(type), key))
  expect(begun('number')).toEqual(['5', '٥', '５', '-'])
  expect(begun('progress')).toEqual(['5', '٥', '５'])
  expect(begun('text')).toEqual(['5', '٥', '５', '-', 'a'])
  expect([ratingByKey(column('rating'), 1, '٤'), ratingByKey(column('rating'), 1, 'a')]).toEqual([
    4,
    undefined,
  ])
})
