import { expect, it } from 'vitest'
import { fenceFormulas } from './markdownFormulas.ts'

const marked = (text: string) => fenceFormulas(text, (latex) => `<${latex}>`)

it.each([
  ['Here $E = mc^2$ and \\(a_1 * b_1\\) hold.', 'Here <E = mc^2> and <a_1 * b_1> hold.'],
  ['$$\n\\sum_i i\n$$', '```math\n\\sum_i i\n```'],
  ['- so\n  \\[ x \\]\n- on', '- so\n  ```math\n  x\n  ```\n- on'],
  // Not closed yet, as an answer that is still written.
  ['So $$\nx = 1', 'So $$\nx = 1'],
  // Money.
  ['It costs $5 today and $7 tomorrow.', undefined],
  ['From $5-$10, US$3, or between $5 and 10$.', undefined],
  ['`$x$` and\n```sh\necho $a$b$\n$$\n1\n$$\n```', undefined],
])('finds the formulas of %j', (text, expected) => {
  expect(marked(text)).toBe(expected ?? text)
})
