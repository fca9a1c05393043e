/*
 * Checks one pair by hand: 2 shared of 4 and of 2, and 2 of the 4 + 2 - 2 in either. The larger
 * pair names an unknown audience and must vanish.
 */
import { expect, it } from 'vitest'
import { audienceOverlap } from './overlap.ts'

it('sets what two audiences share against each and against both', () => {
  const audience = (id: string, subscriber_count: number) => ({ id, name: id, subscriber_count })
  const pairs = audienceOverlap(
    [audience('a', 4), audience('b', 2)],
    [
      { audience_a: 'a', audience_b: 'b', shared: 2 },
      { audience_a: 'a', audience_b: 'deleted', shared: 9 },
    ],
  )
  expect(pairs).toMatchObject([{ overlap: 2, shareOfA: 50, shareOfB: 100, jaccard: 50 }])
})
