import { expect, it } from 'vitest'
import type { RichNode } from './document.ts'
import { type ConditionOperator, fillIn, holds } from './fillIn.ts'
import { toBlocks } from './toPaper.ts'

const text = (words: string): RichNode => ({ type: 'text', text: words })
const line = (...content: RichNode[]): RichNode => ({ type: 'paragraph', content })
const variable = (variableName: string): RichNode => ({ type: 'variable', attrs: { variableName } })
const only = (attrs: Record<string, string>, ...content: RichNode[]): RichNode => ({
  type: 'conditional',
  attrs,
  content,
})

it('asks a variable as people read it', () => {
  const variables = { country: ' Austria ', seats: 12, note: '' }
  const cases: [string, ConditionOperator, string, boolean][] = [
    ['country', 'equals', 'austria', true],
    ['country', 'not_equals', 'Austria', false],
    ['country', 'contains', 'STRI', true],
    ['seats', 'equals', '12', true],
    ['note', 'empty', '', true],
    ['missing', 'not_empty', '', false],
    ['constructor', 'empty', '', true],
  ]
  for (const [name, operator, value, answer] of cases) {
    expect(holds({ variable: name, operator, value }, variables), `${name} ${operator}`).toBe(
      answer,
    )
  }
})

it('fills in variables, keeps the parts that hold, and leaves nothing that can’t stand empty', () => {
  const cell = (...content: RichNode[]): RichNode => ({ type: 'tableCell', content })
  const document: RichNode = {
    type: 'doc',
    content: [
      line(text('For '), { ...variable('client'), marks: [{ type: 'bold' }] }, variable('open')),
      only({ variable: 'client', operator: 'equals', value: 'acme' }, line(text('Welcome back'))),
      {
        type: 'table',
        content: [{ type: 'tableRow', content: [cell(only({ variable: 'x' }, line()))] }],
      },
      {
        type: 'bulletList',
        content: [{ type: 'listItem', content: [only({ variable: 'x' }, line())] }],
      },
    ],
  }
  expect(fillIn(document, { client: 'Acme' }).content).toEqual([
    line(text('For '), { ...text('Acme'), marks: [{ type: 'bold' }] }, text('{{open}}')),
    line(text('Welcome back')),
    {
      type: 'table',
      content: [{ type: 'tableRow', content: [cell({ type: 'paragraph' })] }],
    },
  ])
})

it('tells where the signing fields of a text lie in its PDF', async () => {
  const field = (fieldId: string, fieldType: string): RichNode => ({
    type: 'formField',
    attrs: { fieldId, fieldType, label: 'Sign here' },
  })
  const row = [field('ff_b', 'date_signed')].map((node) => ({
    type: 'tableCell',
    content: [line(text('On '), node)],
  }))
  const document: RichNode = {
    type: 'doc',
    content: [
      line(text('Signed: '), field('ff_a', 'signature')),
      { type: 'pageBreak' },
      { type: 'table', content: [{ type: 'tableRow', content: row }] },
    ],
  }
  const { writePdf } = await import('#lib/papers/writePdf.ts')
  const { fields } = await writePdf({ title: 'Deed', margin: 25.4, blocks: toBlocks(document) })
  expect(fields.map(({ id, page }) => [id, page])).toEqual([
    ['ff_a', 1],
    ['ff_b', 2],
  ])
  const [signature] = fields
  // Behind the word and below the upper margin, as high as a signature needs.
  expect(signature!.x).toBeGreaterThan(72 + 30)
  expect(signature!.y).toBeGreaterThan(72)
  expect(signature!.height).toBeCloseTo(42.5, 0)
  expect(signature!.y + signature!.height).toBeLessThan(72 + 60)
})
