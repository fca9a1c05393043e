// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useWholeFigures } from './useWholeFigures.ts'

it('measures anew when the font has come whose digits are wider', () => {
  const fonts = new EventTarget()
  Object.defineProperty(document, 'fonts', { value: fonts, configurable: true })
  const scroller = document.createElement('div')
  scroller.innerHTML = '<table><tr><td data-figure="value">CHF 1,000,000.25</td></tr></table>'
  let width = 100
  const cell = scroller.querySelector('td')!
  Object.defineProperties(cell, { scrollWidth: { get: () => width }, clientWidth: { value: 100 } })
  const { result } = renderHook(() => useWholeFigures(scroller, 1))
  act(() => result.current.lookThrough())
  expect(result.current.figures).toEqual({})
  width = 120
  act(() => void fonts.dispatchEvent(new Event('loadingdone')))
  expect(result.current.figures).toEqual({ value: 132 })
})
