import { expect, it } from 'vitest'
import { changesOf } from './changes.ts'

it('saves only what the form changed, so that a transaction made meanwhile stays', () => {
  const opened = { id: 'a', name: 'Ann', shares: 100, email: null as string | null, roles: ['vc'] }
  const typed = { name: 'Ann Lee', shares: 100, email: null, roles: ['vc'] }
  expect(changesOf(opened, typed)).toEqual({ name: 'Ann Lee' })
  expect(changesOf(opened, { name: 'Ann', email: null })).toBeUndefined()
})
