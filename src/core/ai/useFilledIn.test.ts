// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { useState } from 'react'
import { expect, it } from 'vitest'
import { useFilledIn } from './useFilledIn.ts'

const blank = { name: '', email: '', profile: { number: '', born: '' } }

function openForm() {
  const { result } = renderHook(() => {
    const [form, setForm] = useState(blank)
    const set = (changes: Partial<typeof blank>) => setForm((now) => ({ ...now, ...changes }))
    return { form, set, ...useFilledIn(form, set) }
  })
  return result
}

it('takes back what one document said before the next person’s, but nothing that was typed', () => {
  const result = openForm()
  const { fill } = result.current
  act(() => fill({ name: 'Ada Lind', profile: { number: 'P1', born: '' } }, { about: 'Ada Lind' }))
  // The back of the same card.
  act(() => fill({ profile: { number: 'P1', born: '1980-05-01' } }))
  expect(result.current.form.profile).toEqual({ number: 'P1', born: '1980-05-01' })

  const { profile } = result.current.form
  act(() => result.current.set({ profile: { ...profile, number: 'P1-7' } }))
  act(() => fill({ name: 'Ben Ode' }, { about: 'Ben Ode' }))
  expect(result.current.form).toEqual({
    name: 'Ben Ode',
    email: '',
    profile: { number: 'P1-7', born: '' },
  })
  act(() => result.current.takeBack())
  expect(result.current.form.name).toBe('')
})

it('leaves what was typed while the model read, and what the form has no field for', () => {
  const result = openForm()
  // The call began before anybody typed.
  const { fill } = result.current
  act(() => result.current.set({ email: 'own@x.io', profile: { number: '', born: '1990-01-01' } }))
  const read = { name: 'Ada', email: 'ada@x.io', profile: { number: 'P1', born: '' }, hours: 999 }
  act(() => fill(read))
  expect(result.current.form).toEqual({
    name: 'Ada',
    email: 'own@x.io',
    profile: { number: 'P1', born: '1990-01-01' },
  })
})
