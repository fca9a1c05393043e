import { expect, it } from 'vitest'
import { fillIn, namesIn } from './fillIn.ts'

it.each([
  ['Dear {{ first name }}, hello', 'Dear <i>Kim</i>, hello'],
  ['Hello {{nobody}},', 'Hello,'],
  ['Hej {{förnamn}}, {{名前}}!', 'Hej!'],
  ['<p>{{nobody}} {{nobody}}, your news</p>', '<p>your news</p>'],
  ['Dear {{nobody}} {{nobody}} Morgan', 'Dear Morgan'],
])('makes %s “%s”', (text, filled) => {
  expect(fillIn(text, { 'first name': '<i>Kim</i>' }, (value) => value)).toBe(filled)
})

it('comes to an end with whatever somebody typed', () => {
  const blanks = `{{${' '.repeat(50_000)}`
  expect(fillIn(blanks, {})).toBe(blanks)
  expect(namesIn(blanks)).toEqual([])
})
