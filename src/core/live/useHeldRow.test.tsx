// @vitest-environment jsdom
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useHeldRow } from './useHeldRow.ts'

it('keeps a row at its place until its writer leaves it', () => {
  const rowsOf = (ids: string) => [...ids].map((id) => ({ id }))
  const { result, rerender } = renderHook(
    ({ ids, id }: { ids: string; id?: string }) => useHeldRow(rowsOf(ids), id),
    { initialProps: { ids: 'abc' } as { ids: string; id?: string } },
  )
  // The row is named while it still stands in the list, as the hook can hold only one it has seen
  // there.
  rerender({ ids: 'abc', id: 'b' })
  const after = (props: { ids: string; id?: string }) => {
    rerender(props)
    return result.current.map(({ id }) => id).join('')
  }
  expect(after({ ids: 'ac', id: 'b' })).toBe('abc')
  // Row b was last seen at place 1, so it goes back in behind a.
  expect(after({ ids: 'a', id: 'b' })).toBe('ab')
  // It moved, as somebody sorted the others.
  expect(after({ ids: 'bca', id: 'b' })).toBe('bca')
  // The list before put b at place 0, and that is the place held now.
  expect(after({ ids: 'ca', id: 'b' })).toBe('bca')
  expect(after({ ids: 'ca' })).toBe('ca')
})
