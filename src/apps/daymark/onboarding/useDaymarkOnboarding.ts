/*
 * Keeps a host's onboarding progress as one preference of the user, with the step number mirrored
 * in localStorage. The stored preference wins as soon as there is one; until then the mirrored
 * step decides where to start. The actions build a whole new state from the one of the current
 * render and save it, because the preference is replaced as a unit.
 */
import { useQuery } from '@tanstack/react-query'
import { useCallback, useState } from 'react'
import { preferencesOf, setPreference } from '#core/session/preferences.ts'
import type { Json } from '#lib/database.generated.ts'
import { readBoolean, readNumber, readObject } from '#lib/read.ts'
import { useDaymark } from '../parts/useDaymark.ts'

export interface DaymarkOnboardingState {
  /**
   * Set by completeOnboarding, not by reaching the last step.
   */
  completed: boolean
  /**
   * Counts from 0. The value 4, one past the last step, stands for the closing screen.
   */
  currentStep: number
  username?: string
  availabilityPreset?: string
  meetingTypeCreated: boolean
  calendarConnected: boolean
}

const key = 'daymark_onboarding'
const mirror = 'daymark-onboarding-step'

const fresh: DaymarkOnboardingState = {
  completed: false,
  currentStep: 0,
  meetingTypeCreated: false,
  calendarConnected: false,
}

/** The step on this device, for as long as the backend hasn't answered. Some browsers keep nothing. */
const mirrored = {
  read: () => {
    try {
      // A missing entry or one that isn't a number parses to NaN, which || turns into step 0.
      return Number.parseInt(localStorage.getItem(mirror) ?? '', 10) || 0
    } catch {
      return 0
    }
  },
  write: (step?: number) => {
    try {
      if (step === undefined) localStorage.removeItem(mirror)
      else localStorage.setItem(mirror, String(step))
    } catch {
      // Then the backend alone knows.
    }
  },
}

/**
 * Rebuilds the state field by field, since stored JSON may have any shape. Fields of the wrong
 * type fall back to their defaults, and the two optional texts are left out.
 */
function stateOf(stored: unknown): DaymarkOnboardingState {
  const {
    completed,
    currentStep,
    username,
    availabilityPreset,
    meetingTypeCreated,
    calendarConnected,
  } = readObject(stored)
  return {
    completed: readBoolean(completed, false),
    currentStep: readNumber(currentStep, 0),
    ...(typeof username === 'string' && { username }),
    ...(typeof availabilityPreset === 'string' && { availabilityPreset }),
    meetingTypeCreated: readBoolean(meetingTypeCreated, false),
    calendarConnected: readBoolean(calendarConnected, false),
  }
}

/** A host's first steps, which go on where they stopped, on any device. */
export function useDaymarkOnboarding() {
  const { userId } = useDaymark()
  const { data, isPending } = useQuery(preferencesOf(userId))
  // Read once, on the first render. Later writes to the mirror don't alter it, so it serves as a
  // starting point only.
  const [start] = useState(mirrored.read)
  const stored = data?.[key]
  const state = stored === undefined ? { ...fresh, currentStep: start } : stateOf(stored)

  // Does nothing without a user. A failed save is logged and not thrown, so callers can't tell.
  const save = (next: DaymarkOnboardingState) => {
    if (!userId) return
    setPreference(userId, key, next as unknown as Json).catch((error) =>
      console.error('Failed to persist onboarding state:', error),
    )
  }
  const setStep = (step: number) => {
    mirrored.write(step)
    save({ ...state, currentStep: step })
  }
  return {
    state,
    isLoading: isPending,
    setStep,
    // Merges the change and the step into one save. Two saves in a row would both start from the
    // same state, and the second would undo the first.
    nextStep: (change: Partial<DaymarkOnboardingState> = {}) => {
      mirrored.write(state.currentStep + 1)
      save({ ...state, ...change, currentStep: state.currentStep + 1 })
    },
    prevStep: () => setStep(Math.max(0, state.currentStep - 1)),
    updateData: (change: Partial<DaymarkOnboardingState>) => save({ ...state, ...change }),
    completeOnboarding: () => {
      // Without an argument the mirror is removed.
      mirrored.write()
      save({ ...state, completed: true })
    },
    resetOnboarding: useCallback(() => {
      if (userId) void setPreference(userId, key, fresh as unknown as Json)
    }, [userId]),
    showOnboarding: !isPending && !state.completed && Boolean(userId),
  }
}
