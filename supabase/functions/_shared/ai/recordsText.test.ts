import { expect, it } from 'vitest'
import { recordsText } from './recordsText.ts'

const message = (body: string) => ({ from: 'Eva', body })
const question = 'When does my order come?'

it('gives records as they are, without what nobody knows', () => {
  const records = { subject: 'Order', priority: null, note: '', messages: [message(question)] }
  expect(recordsText(records)).toBe(
    JSON.stringify({ subject: 'Order', messages: [message(question)] }),
  )
})

it.each([
  ['one letter is very long', [message('x'.repeat(90_000)), message(question)]],
  ['the question ends it', [message('Hi'), message(`${'x'.repeat(90_000)} ${question}`)]],
  ['there are many', [...Array(3000).fill(message('y'.repeat(300))), message(question)]],
])('keeps the last question, and says that something is missing, where %s', (_, messages) => {
  const text = recordsText({ subject: 'Order 12', messages })
  expect(text.length).toBeLessThan(60_200)
  expect(text).toContain('Order 12')
  expect(text).toContain(question)
  expect(text).toMatch(/shortened.*left out…]/s)
})
