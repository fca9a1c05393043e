// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { useToday } from './useToday.ts'

afterEach(() => void vi.useRealTimers())

it('knows the new day in a window that stood open all night', () => {
  vi.useFakeTimers({ now: new Date('2027-01-31T22:58:30Z') })
  const { result } = renderHook(() => useToday('Europe/Berlin'))
  expect(result.current).toBe('2027-01-31')
  act(() => void vi.advanceTimersByTime(2 * 60_000))
  expect(result.current).toBe('2027-02-01')
})
