import { arrange } from './arrange.ts'
import type { LauncherPreferences } from './launcherPreferences.ts'

type Step<Args extends unknown[]> = (
  preferences: LauncherPreferences,
  ...args: Args
) => LauncherPreferences

/** The steps of `arrange` as they are called on the launcher's state: without the preferences. */
export type Operations = {
  [Name in keyof typeof arrange]: (typeof arrange)[Name] extends Step<infer Args>
    ? (...args: Args) => void
    : never
}

/** Ties every step to the held preferences and dates the new arrangement. */
export function bindOperations(
  change: (next: (current: LauncherPreferences) => LauncherPreferences) => void,
): Operations {
  const bind =
    (step: Step<unknown[]>) =>
    (...args: unknown[]) =>
      change((current) => {
        const next = step(current, ...args)
        // Never the same date twice, even if the clock was set back.
        return next === current
          ? current
          : { ...next, changedAt: Math.max(Date.now(), current.changedAt + 1) }
      })
  return Object.fromEntries(
    Object.entries(arrange).map(([name, step]) => [name, bind(step as Step<unknown[]>)]),
  ) as Operations
}
