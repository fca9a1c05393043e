// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useDirtySnapshot } from './useDirtySnapshot.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('takes values that load right after opening for no edits, and later ones for edits', () => {
  const { result, rerender } = renderHook(({ value, opened }) => useDirtySnapshot(value, opened), {
    initialProps: { value: '', opened: 1 },
  })
  const wait = (time: number) => act(() => void vi.advanceTimersByTime(time))
  wait(30)
  rerender({ value: 'Rent', opened: 1 })
  wait(40)
  expect(result.current).toBe(false)
  rerender({ value: 'Office rent', opened: 1 })
  expect(result.current).toBe(true)
  rerender({ value: 'Rent', opened: 1 })
  expect(result.current).toBe(false)
  rerender({ value: 'Fuel', opened: 2 })
  wait(100)
  expect(result.current).toBe(false)
})
