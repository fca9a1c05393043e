// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { answerDocument } from './answerDocument.ts'
import { diffWords } from './diffWords.ts'

it.each([
  ['', '', []],
  ['', 'new', ['+new']],
  ['old', '', ['-old']],
  ['one two three', 'one 2 three', ['=one ', '-two', '+2', '= three']],
  ['a b', 'b a', ['-a ', '=b', '+ a']],
])('tells what changes from "%s" to "%s"', (before, after, expected) => {
  const signs = { equal: '=', delete: '-', insert: '+' }
  expect(diffWords(before, after).map(({ type, text }) => signs[type] + text)).toEqual(expected)
})

it('gives back both texts of a difference, however long they are', () => {
  const words = (count: number, step: number) =>
    Array.from({ length: count }, (_, i) => `w${i % step}`).join(' ')
  for (const [before, after] of [
    [words(300, 7), words(280, 11)],
    [words(5000, 7), words(20, 3)],
  ] as const) {
    const operations = diffWords(before, after)
    const without = (type: string) =>
      operations.flatMap((operation) => (operation.type === type ? [] : operation.text)).join('')
    expect([without('insert'), without('delete')]).toEqual([before, after])
  }
})

it('makes a page of an answer that loads nothing from outside', () => {
  const { content } = answerDocument(
    '# Plan\r\n\r\nText\n\n![chart](https://elsewhere.test/x.png?q=secret)',
  )
  expect(content?.map(({ type }) => type)).toEqual(['heading', 'paragraph', 'paragraph'])
  expect(content?.[2]?.content?.[0]).toMatchObject({ text: 'chart', marks: [{ type: 'link' }] })
  expect(answerDocument(' \n').content).toEqual([{ type: 'paragraph' }])
})
