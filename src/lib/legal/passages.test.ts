import { expect, it } from 'vitest'
import { askedWords, bestPassage } from './passages.ts'

it.each([
  ['tax', ['tax']],
  ['car tax', ['car', 'tax']],
  ['Is VAT due on a lease by § 14?', ['vat', 'lease', '14']],
  ['Who is he to us?', ['who', 'is', 'he', 'to', 'us']],
])('looks for what “%s” is about', (question, words) => {
  expect(askedWords(question)).toEqual(words)
})

it('takes a short word for itself alone', () => {
  expect(bestPassage('The ship sank.\nThe IP was sold.', ['ip'])).toBe('The IP was sold.')
  expect(bestPassage('The ship sank.', ['ip'])).toBeUndefined()
})
