// @vitest-environment jsdom
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useFilledIn } from './useFilledIn.ts'

const blank = { name: '', email: '', profile: { number: '', born: '' } }

it('takes back what one document said before the next person’s, but nothing that was typed', () => {
  const { result } = renderHook(() => useFilledIn<typeof blank>())
  const filledIn = result.current
  const ada = { name: 'Ada Lind', email: 'ada@x.io', profile: { number: 'P1', born: '' } }
  filledIn.note(blank, ada, 'Ada Lind')

  // The back of the same card.
  const whole = { ...ada, profile: { number: 'P1', born: '1980-05-01' } }
  expect(filledIn.formFor(ada, undefined)).toBe(ada)
  expect(filledIn.formFor(ada, 'ADA LIND ')).toBe(ada)
  filledIn.note(ada, whole)

  const corrected = { ...whole, profile: { ...whole.profile, number: 'P1-7' } }
  expect(filledIn.formFor(corrected, 'Ben Ode')).toEqual({
    ...blank,
    profile: { number: 'P1-7', born: '' },
  })
})
