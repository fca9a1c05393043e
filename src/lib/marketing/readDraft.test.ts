/*
 * Reads one draft whole and cut short, as it looks while it is being written.
 */
import { expect, it } from 'vitest'
import { readDraft } from './readDraft.ts'

const whole = `Subject: Spring is here
# New lamps

Hi {{first_name}},

they come in red
and blue.

Button: See them`

// The first 40 characters end just behind "Hi", which already counts as a paragraph.
it.each([
  [whole, ['Spring is here', 'New lamps', 2, 'See them']],
  [whole.slice(0, 40), ['Spring is here', 'New lamps', 1, '']],
  ['Subject: Spr', ['Spr', '', 0, '']],
  ['Just a text.', ['', '', 1, '']],
])('reads a draft as far as it is written', (text, expected) => {
  const { subject, heading, paragraphs, button } = readDraft(text)
  expect([subject, heading, paragraphs.length, button]).toEqual(expected)
})
