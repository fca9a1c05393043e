import { expect, it } from 'vitest'
import { diffLines, docToLines } from './lines.ts'

it('compares texts line by line, what went before what came', () => {
  const signs = { same: ' ', added: '+', removed: '-' }
  const differ = (before: string, after: string) =>
    diffLines([...before], [...after])
      .map(({ type, text }) => signs[type] + text)
      .join('')
  expect(differ('ABC', 'AXC')).toBe(' A-B+X C')
  expect(differ('', 'AB')).toBe('+A+B')
  expect(differ('AB', '')).toBe('-A-B')
  expect(differ('ABCD', 'BD')).toBe('-A B-C D')
  expect(differ('AA', 'A')).toBe('-A A')
})

it('takes the lines of paragraphs and headings, wherever they stand', () => {
  const text = (words: string) => [{ type: 'text', text: words }]
  const item = { type: 'listItem', content: [{ type: 'paragraph', content: text('Point') }] }
  const content = [
    { type: 'heading', attrs: { level: 2 }, content: text('Intro') },
    { type: 'paragraph' },
    { type: 'bulletList', content: [item] },
    { type: 'codeBlock', content: text('let a') },
  ]
  expect(docToLines({ type: 'doc', content })).toEqual(['## Intro', '', 'Point'])
})
