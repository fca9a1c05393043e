// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useDraft } from './useDraft.ts'

it('saves what was typed when the window goes, with what its author saw where others wrote since', () => {
  const save = vi.fn()
  const { result, rerender } = renderHook(({ stored }) => useDraft(stored, save), {
    initialProps: { stored: 'old' },
  })
  act(() => result.current.onChange({ target: { value: 'mine' } }))
  rerender({ stored: 'theirs' })
  dispatchEvent(new Event('pagehide'))
  expect(save.mock.calls).toEqual([['mine', 'old']])
})
