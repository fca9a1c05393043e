import { expect, it } from 'vitest'
import { applyFix, type Finding, placeFindings } from './issues.ts'
import { detectTextDirection } from './proselo.ts'

const finding = (original: string, correction: string, before?: string): Finding => ({
  type: 'grammar',
  original,
  correction,
  before,
  reason: '',
})

it('finds the passage that is meant, and nothing that the text does not hold', () => {
  const text = 'A car is a vehicle. It has a engine, a wheel and a engine.'
  const issues = placeFindings(text, [
    finding('a', 'an', 'wheel and'),
    finding('a', 'an', 'It has'),
    finding('car', 'car'),
    finding('lorry', 'truck'),
    finding('a engine', 'an engine'),
  ])
  expect(issues.map(({ startIndex }) => startIndex)).toEqual([27, 49])

  const { text: mended, issues: left } = applyFix(text, issues, issues[0]!)
  expect(mended.slice(left[0]!.startIndex, left[0]!.endIndex)).toBe('a')
  expect(applyFix(mended, left, left[0]!).text).toBe(
    'A car is a vehicle. It has an engine, a wheel and an engine.',
  )
})

it.each([
  ['我昨天在去学校了。', '在去', '去', '我昨天去学校了。'],
  ['私は学校を行きます。', 'を', 'に', '私は学校に行きます。'],
  ['저는 학교을 갔어요.', '을', '를', '저는 학교를 갔어요.'],
  ['C’est\u00a0 vrai\u202f!', "C'est  vrai", 'C’est vrai', 'C’est vrai\u202f!'],
  ['Ich gehe in die Schule rein.', 'in', 'an', 'Ich gehe an die Schule rein.'],
  ['ذهبت الى المدرسة.', 'الى', 'إلى', 'ذهبت إلى المدرسة.'],
])('mends a text in its own script: %s', (text, original, correction, mended) => {
  const issues = placeFindings(text, [finding(original, correction)])
  expect(issues.map((issue) => applyFix(text, issues, issue).text)).toEqual([mended])
})

it.each([
  ['12 שלום', 'rtl'],
  ['12 hello שלום', 'ltr'],
  ['中文', 'ltr'],
  ['', 'ltr'],
])('reads %s', (text, direction) => {
  expect(detectTextDirection(text)).toBe(direction)
})
