import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { keepValue } from './keepValue.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('keeps what is typed through a failed save and other people’s changes', async () => {
  const stored: string[] = []
  let isDown = true
  const shown = vi.fn()
  const keeper = keepValue(
    'Offer',
    async (value) => {
      if (isDown) throw new Error('Failed to fetch')
      stored.push(value)
    },
    shown,
  )
  keeper.change('Offer for H')
  keeper.change('Offer for Halden')
  await vi.advanceTimersByTimeAsync(600)
  expect(shown).toHaveBeenLastCalledWith('Offer for Halden', 'failed')
  keeper.receive('Quote')
  expect(shown).toHaveBeenLastCalledWith('Offer for Halden', 'failed')
  isDown = false
  await vi.advanceTimersByTimeAsync(2000)
  expect(stored).toEqual(['Offer for Halden'])
  keeper.receive('Quote')
  expect(shown).toHaveBeenLastCalledWith('Quote', 'saved')
})
