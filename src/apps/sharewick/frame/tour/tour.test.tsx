// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { hasTakenTour, TourProvider, useTour } from './TourProvider.tsx'

it('walks through its steps, and remembers that it was taken', () => {
  const { result } = renderHook(useTour, { wrapper: TourProvider })
  const { totalSteps } = result.current
  act(() => result.current.startTour())
  act(() => result.current.prevStep())
  expect(result.current).toMatchObject({ isActive: true, currentStep: 0 })

  for (let step = 1; step < totalSteps; step += 1) act(() => result.current.nextStep())
  expect(result.current.currentStep).toBe(totalSteps - 1)
  expect(hasTakenTour()).toBe(false)
  act(() => result.current.nextStep())
  expect(result.current).toMatchObject({ isActive: false, currentStep: 0 })
  expect(result.current.currentStepDef).toBeUndefined()
  expect(hasTakenTour()).toBe(true)
})
