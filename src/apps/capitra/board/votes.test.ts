import { expect, it } from 'vitest'
import { countVotes } from './votes.tsx'

const votes = (...given: string[]) => given.map((vote, i) => ({ memberId: `m${i}`, vote }))

it.each([
  [votes('for', 'abstain', 'for'), '2 for, 1 abstained'],
  [votes('against', 'for'), '1 for, 1 against'],
  // As it was written down before each director had a vote.
  ['4 for, 1 abstained', '4 for, 1 abstained'],
  [[], ''],
  [null, ''],
])('counts the votes %j', (given, expected) => {
  expect(countVotes({ votes: given })).toBe(expected)
})
