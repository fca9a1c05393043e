import { expect, it } from 'vitest'
import type { RichNode } from './document.ts'
import { safeLink } from './safeLink.ts'
import { toBlocks } from './toPaper.ts'

it.each([
  ['haldenrobotics.com/plan', 'https://haldenrobotics.com/plan'],
  ['http://localhost:8080/a', 'http://localhost:8080/a'],
  ['legal@haldenrobotics.com', 'mailto:legal@haldenrobotics.com'],
  ['javascript:alert(1)', undefined],
  [' java\nscript:alert(1)', undefined],
  ['data:text/html,<script>', undefined],
  ['file:///etc/passwd', undefined],
  ['not a link', undefined],
])('lets %j lead to %j', (typed, address) => {
  expect(safeLink(typed)).toBe(address)
})

it('comes to an end with a link of nothing but dots', () => {
  const dots = `a@${'.'.repeat(500_000)}/`
  expect(safeLink(dots)).toBe(`https://${dots}`)
})

it('prints everything that a text says', () => {
  const text = (words: string): RichNode => ({ type: 'text', text: words })
  const p = (...content: RichNode[]): RichNode => ({ type: 'paragraph', content })
  const cell = (type: string, colspan: number, ...content: RichNode[]): RichNode => ({
    type,
    attrs: { colspan },
    content,
  })
  const document = {
    type: 'doc',
    content: [
      p(text('For '), { type: 'variable', attrs: { variableName: 'party' } }),
      {
        type: 'orderedList',
        attrs: { start: 3 },
        content: [{ type: 'listItem', content: [p(text('Term'))] }],
      },
      {
        type: 'taskList',
        content: [{ type: 'taskItem', attrs: { checked: true }, content: [p(text('Filed'))] }],
      },
      {
        type: 'table',
        content: [
          {
            type: 'tableRow',
            content: [
              cell('tableHeader', 2, p(text('Vesting'))),
              cell('tableHeader', 1, p(text('Note'))),
            ],
          },
          {
            type: 'tableRow',
            content: [
              cell('tableCell', 1, p(text('2028'))),
              cell('tableCell', 1, p(text('12,000')), p(text('shares'))),
              cell('tableCell', 1, p()),
            ],
          },
        ],
      },
      { type: 'callout', content: [text('An app’s own block')] },
      { type: 'grantRegister', content: [p(text('An unknown box'))] },
    ],
  }
  const words = { wordsOf: ({ type }: RichNode) => (type === 'variable' ? 'Ada Byron' : undefined) }
  const line = (...texts: string[]) => texts.map((each) => ({ text: each }))
  expect(toBlocks(document, words)).toEqual([
    { kind: 'paragraph', text: line('For ', 'Ada Byron') },
    { kind: 'list', marks: 'numbers', start: 3, items: [line('Term')] },
    { kind: 'list', marks: 'bullets', checked: [true], items: [line('Filed')] },
    {
      kind: 'table',
      columns: [{ title: line('Vesting'), span: 2 }, { title: [] }, { title: line('Note') }],
      rows: [[line('2028'), line('12,000', '\n', 'shares'), []]],
    },
    { kind: 'paragraph', text: line('An app’s own block') },
    { kind: 'paragraph', text: line('An unknown box') },
  ])
})
