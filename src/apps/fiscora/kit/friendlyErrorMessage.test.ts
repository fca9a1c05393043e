import { expect, it } from 'vitest'
import { friendlyErrorMessage } from './friendlyErrorMessage.ts'

it.each([
  [undefined, 'Something went wrong'],
  [{}, 'Something went wrong'],
  [{ hint: 'Pick another date' }, 'Pick another date'],
  [new TypeError('TypeError: no such page'), 'no such page'],
  [{ message: 'x'.repeat(500) }, 'x'.repeat(240)],
  [
    { message: 'period_locked: 2027-01' },
    'This date lies in a closed period. Choose a later date or reopen the period.',
  ],
])('says of %o: %s', (error, sentence) => {
  expect(friendlyErrorMessage(error)).toBe(sentence)
})
