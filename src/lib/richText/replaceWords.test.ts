import { expect, it } from 'vitest'
import type { RichNode } from './document.ts'
import { replaceWords } from './replaceWords.ts'

const text = (words: string, ...marks: string[]): RichNode => ({
  type: 'text',
  text: words,
  ...(marks.length > 0 && { marks: marks.map((type) => ({ type })) }),
})
const p = (...content: RichNode[]): RichNode => ({ type: 'paragraph', content })
const value: RichNode = { type: 'variable', attrs: { variableName: 'contract_value' } }
const wordsOf = ({ type }: RichNode) => (type === 'variable' ? 'EUR 900.00' : undefined)
const contract: RichNode = {
  type: 'doc',
  content: [
    p(text('Notice is given '), text('thirty', 'bold'), text(' days before. It is free.')),
    {
      type: 'blockquote',
      content: [p(text('The price is '), value, text(' a month. It is fixed.'))],
    },
    p(text('Late payment costs (five) per cent.')),
    p(text('Courts in Berlin decide.')),
  ],
}
const replace = (before: string, after: string) => replaceWords(contract, before, after, wordsOf)
const lineOf = (before: string, after: string, ...path: number[]) => {
  const replaced = replace(before, after)
  if ('problem' in replaced) return replaced.problem
  return path.reduce<RichNode | undefined>((node, i) => node?.content?.[i], replaced.document)
}

it('replaces only what differs, in the look of what stood there', () => {
  expect(lineOf('given thirty days  before', 'given sixty days before', 0)).toEqual(
    p(text('Notice is given '), text('sixty', 'bold'), text(' days before. It is free.')),
  )
  expect(lineOf('costs (five) per cent', 'costs (two) per cent', 2)).toEqual(
    p(text('Late payment costs (two) per cent.')),
  )
  expect(lineOf('is EUR 900.00 a month', 'is EUR 900.00 a year', 1, 0)).toEqual(
    p(text('The price is '), value, text(' a year. It is fixed.')),
  )
})

it('takes out and adds whole paragraphs', () => {
  const gone = replace('Late payment costs (five) per cent.\nCourts', 'Courts')
  expect('document' in gone && gone.document.content?.slice(2)).toEqual([
    p(text('Courts in Berlin decide.')),
  ])
  const more = replace('Berlin decide.', 'Berlin decide.\nGerman law applies.')
  expect('document' in more && more.document.content?.slice(3)).toEqual([
    p(text('Courts in Berlin decide.')),
    p(text('German law applies.')),
  ])
})

it.each([
  ['ninety days', 'ten days', 'gone'],
  ['', 'more', 'gone'],
  ['It is', 'It was', 'several'],
  ['is EUR 900.00 a month', 'is EUR 800.00 a month', 'field'],
  ['It is fixed.\nLate payment', 'It moves.\nEarly payment', 'apart'],
])('refuses to replace “%s” by “%s”: %s', (before, after, problem) => {
  expect(replace(before, after)).toEqual({ problem })
})
