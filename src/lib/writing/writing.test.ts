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
  ['12 שלום', 'rtl'],
  ['12 hello שלום', 'ltr'],
  ['中文', 'ltr'],
  ['', 'ltr'],
])('reads %s', (text, direction) => {
  expect(detectTextDirection(text)).toBe(direction)
})
