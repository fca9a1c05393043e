import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { openPace } from './pace.ts'

it('tells by how much work is held up', async () => {
  const pace = openPace()
  expect(pace.now()).toBe(1)
  await pace.during(() => pause(1000))
  expect(pace.now()).toBeGreaterThan(1.5)
})
