import { expect, it } from 'vitest'
import { fromMarkdown } from './fromMarkdown.ts'
import { toMarkdown } from './toMarkdown.ts'

// Written out again, a text shows what was understood of it.
it.each([
  [
    'emphasis',
    'A **bold** and *quiet* word, ~~gone~~, `a * b * c` and [a link](https://example.com).',
  ],
  ['lists in lists', '1. First\n2. Second\n   - inner\n   - more\n3. Third'],
  ['to-dos', '- [ ] Open\n- [x] Done'],
  ['a table', '| Item | Price |\n| --- | --- |\n| A \\| B | **5** |'],
  ['blocks', '# Title\n\nText\n\n> Quoted\n\n---\n\n```ts\nlet a = 1\n```'],
  ['signs that are none', 'The 2 * 3 * 4 of snake_case_name and {{client_name}} _at_last.'],
])('reads %s', (_, markdown) => {
  expect(toMarkdown(fromMarkdown(markdown)).trimEnd()).toBe(markdown)
})

it('writes words whose signs are letters so that they are read as such', () => {
  const texts = [
    'Boxes of 5*3*2, **not** ~~here~~, at C:\\*.txt',
    '1. The tenant',
    '12) pays',
    '# 4 on time',
    '- 5 %',
    '---',
  ]
  const code = {
    type: 'codeBlock',
    attrs: { language: 'md' },
    content: [{ type: 'text', text: '```\na\n```' }],
  }
  const lines = texts.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
  const document = { type: 'doc' as const, content: [...lines, code] }
  expect(fromMarkdown(toMarkdown(document))).toEqual(document)
  expect(toMarkdown(document)).toContain('5\\*3\\*2')
  const { content } = fromMarkdown('5\\*3\\*2 and *more*')
  expect(content?.[0]?.content?.at(-1)).toEqual({
    type: 'text',
    text: 'more',
    marks: [{ type: 'italic' }],
  })
})

it('keeps loose items in one list, and joins the lines of a paragraph', () => {
  const { content } = fromMarkdown('1. One\r\n\r\n2. Two\r\n   goes on\r\n\r\nAfter\r\nit  \r\nall')
  expect(content?.map(({ type }) => type)).toEqual(['orderedList', 'paragraph'])
  expect(content?.[0]?.content?.[1]?.content?.[0]?.content?.[0]?.text).toBe('Two goes on')
  expect(content?.[1]?.content).toEqual([
    { type: 'text', text: 'After it' },
    { type: 'hardBreak' },
    { type: 'text', text: 'all' },
  ])
})

it('makes no link of a script', () => {
  const [paragraph] = fromMarkdown('[press](javascript:alert(1))').content ?? []
  expect(JSON.stringify(paragraph)).not.toContain('link')
})

it.each([
  ['quotes in quotes', '>'],
  ['lists in lists', '1. '],
  ['brackets', '['],
  ['code', '`a` '],
  ['backticks', '`'],
])('reads an answer that is nothing but %s', (_, sign) => {
  const text = sign.repeat(50_000 / sign.length)
  expect(JSON.stringify(fromMarkdown(`${text}\n\nThe end`))).toContain('The end')
})
