import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import { type TourStep, tourSteps } from './tourSteps.ts'

interface Tour {
  isActive: boolean
  currentStep: number
  currentStepDef: TourStep | undefined
  totalSteps: number
  startTour: () => void
  endTour: () => void
  nextStep: () => void
  prevStep: () => void
}

const TourContext = createContext<Tour | undefined>(undefined)

export function useTour(): Tour {
  const tour = useContext(TourContext)
  if (!tour) throw new Error('useTour must be used within a TourProvider')
  return tour
}

const storageKey = 'sharewick-tour-done'

export function hasTakenTour(): boolean {
  try {
    return localStorage.getItem(storageKey) === 'true'
  } catch {
    return true
  }
}

const atRest = { isActive: false, currentStep: 0 }

export function TourProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(atRest)
  const tour = useMemo(() => {
    const { isActive, currentStep } = state
    const endTour = () => {
      setState(atRest)
      try {
        localStorage.setItem(storageKey, 'true')
      } catch {
        // The tour ends all the same.
      }
    }
    return {
      isActive,
      currentStep,
      currentStepDef: isActive ? tourSteps[currentStep] : undefined,
      totalSteps: tourSteps.length,
      startTour: () => setState({ isActive: true, currentStep: 0 }),
      endTour,
      nextStep: () => {
        if (currentStep >= tourSteps.length - 1) endTour()
        else setState({ isActive, currentStep: currentStep + 1 })
      },
      prevStep: () => setState({ isActive, currentStep: Math.max(0, currentStep - 1) }),
    }
  }, [state])
  return <TourContext value={tour}>{children}</TourContext>
}
