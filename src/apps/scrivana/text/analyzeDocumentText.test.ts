import { expect, it } from 'vitest'
import { analyzeDocumentText } from './analyzeDocumentText.ts'

const documentOf = (...lines: string[]) => ({
  type: 'doc',
  content: lines.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] })),
})

it('measures a text', () => {
  const cases: [text: string[], expected: Partial<ReturnType<typeof analyzeDocumentText>>][] = [
    [
      [],
      { sentenceCount: 0, fleschScore: 0, avgWordLength: '0', readabilityLevel: 'Very Difficult' },
    ],
    [
      ['The cat sat. The cat ran!'],
      { sentenceCount: 2, fleschScore: 100, readabilityLevel: 'Easy' },
    ],
    [['Version 3.5 holds'], { sentenceCount: 2, avgSentenceLength: '1.5' }],
    [
      ['Cat, dog and', 'cat 12 34'],
      {
        topWords: [
          ['cat', 2],
          ['dog', 1],
        ],
        uniqueWords: 4,
      },
    ],
    [['Договор и договор'], { topWords: [['договор', 2]], uniqueWords: 2 }],
    [
      ['Interoperability considerations necessitate organizational collaboration'],
      { fleschScore: 0, readabilityLevel: 'Very Difficult' },
    ],
  ]
  for (const [text, expected] of cases) {
    expect(analyzeDocumentText(documentOf(...text)), text.join()).toMatchObject(expected)
  }
})
