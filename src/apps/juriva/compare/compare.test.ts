/*
 * Checks the comparison at two levels: plain lines and words first, then whole documents with
 * accepted changes merged back in. The document test runs the same way as the page does, from
 * compareDocuments through decisions on the rows to acceptChanges.
 */
import { describe, expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { acceptChanges, compareDocuments } from './compareDocuments.ts'
import { diffLegalLines, diffLegalWords } from './diffLegalLines.ts'

describe('two texts side by side', () => {
  // Each expected row reads id, type, left number, right number, with '-' for no line. A modified
  // row joins a removed and an added line and uses up two ids, which is why d-3 follows d-1 in the
  // second case. An empty text counts as one empty line, so '' against 'A' is modified and not
  // added.
  it.each([
    ['A B C', 'A B C', ['d-0 unchanged 1 1', 'd-1 unchanged 2 2', 'd-2 unchanged 3 3']],
    ['A B C', 'A X C', ['d-0 unchanged 1 1', 'd-1 modified 2 2', 'd-3 unchanged 3 3']],
    ['A B C', 'A C', ['d-0 unchanged 1 1', 'd-1 removed 2 -', 'd-2 unchanged 3 2']],
    [
      'A X1 X2 C',
      'A Y1 Y2 C',
      [
        'd-0 unchanged 1 1',
        'd-1 removed 2 -',
        'd-2 modified 3 2',
        'd-4 added - 3',
        'd-5 unchanged 4 4',
      ],
    ],
    ['A B', 'B A', ['d-0 removed 1 -', 'd-1 unchanged 2 1', 'd-2 added - 2']],
    ['', 'A', ['d-0 modified 1 1']],
  ])('%s → %s', (left, right, expected) => {
    // Blanks stand for line breaks here, so 'A B C' is a text of three lines.
    const rows = diffLegalLines(left.replaceAll(' ', '\n'), right.replaceAll(' ', '\n'))
    expect(
      rows.map(({ id, type, leftNum, rightNum }) =>
        [id, type, leftNum ?? '-', rightNum ?? '-'].join(' '),
      ),
    ).toEqual(expected)
  })

  it('marks the one word that changed, and no blanks at the ends', () => {
    expect(diffLegalLines('  due ', 'due')).toMatchObject([{ type: 'unchanged' }])
    const { left, right } = diffLegalWords('within 30 days', 'within 45 days')
    expect(left.filter(({ op }) => op === 'delete')).toEqual([{ op: 'delete', text: '30' }])
    expect(right.filter(({ op }) => op === 'insert')).toEqual([{ op: 'insert', text: '45' }])
    // The pieces must add up to the full line, because acceptChanges cuts the nodes by the lengths
    // of these pieces.
    expect(right.map(({ text }) => text).join('')).toBe('within 45 days')
  })
})

const text = (words: string, bold = false): RichNode => ({
  type: 'text',
  text: words,
  ...(bold && { marks: [{ type: 'bold' }] }),
})
const paragraph = (...content: RichNode[]): RichNode => ({ type: 'paragraph', content })
const item = (words: string): RichNode => ({ type: 'listItem', content: [paragraph(text(words))] })
/**
 * Has no words, so it doesn't show in the compared line and must survive the merge by its place
 * alone.
 */
const signature: RichNode = { type: 'formField', attrs: { id: 's1', label: 'Signature' } }

// Covers a changed line of mixed looks, a new list item, a removed paragraph and a new one at the
// end.
it('takes in what was accepted, and keeps looks and fields to sign', () => {
  const ours = {
    type: 'doc',
    content: [
      paragraph(text('Payment', true), text(' within 30 days.'), signature),
      { type: 'bulletList', content: [item('Goods'), item('Papers')] },
      paragraph(text('Old clause.')),
      paragraph(text('Governing law.')),
    ],
  }
  const theirs = {
    type: 'doc',
    content: [
      paragraph(text('Payment within 45 days.')),
      { type: 'bulletList', content: [item('Goods'), item('Spare parts'), item('Papers')] },
      paragraph(text('Governing law.')),
      paragraph(text('We may leave at any time.')),
    ],
  }
  const rows = compareDocuments(ours, theirs)
  expect(rows.map(({ type }) => type)).toEqual([
    'modified',
    'unchanged',
    'added',
    'unchanged',
    'removed',
    'unchanged',
    'added',
  ])
  // Nothing is decided yet, so the result has to equal our text.
  expect(acceptChanges(ours, rows)).toEqual(ours)
  // Accepts all but row 6, the new last paragraph. Accepting the unchanged rows has no effect.
  const decided = rows.map((row, i) => ({ ...row, accepted: i !== 6 }))
  // 'Payment' stays bold, '45' replaces '30' and joins the plain text around it, and the signature
  // stays although their line has none. 'Spare parts' becomes an item of our list, after 'Goods'.
  expect(acceptChanges(ours, decided).content).toEqual([
    paragraph(text('Payment', true), text(' within 45 days.'), signature),
    { type: 'bulletList', content: [item('Goods'), item('Spare parts'), item('Papers')] },
    paragraph(text('Governing law.')),
  ])
})
