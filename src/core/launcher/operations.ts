import { arrange, type Step } from './arrange.ts'

/** The steps of `arrange` as they are called on the launcher's state. */
export type Operations = {
  [Name in keyof typeof arrange]: (...args: Parameters<(typeof arrange)[Name]>) => void
}

/** Ties every step to the held preferences and dates the new arrangement. */
export function bindOperations(change: (step: Step) => void): Operations {
  const dated =
    (step: Step): Step =>
    (now) => {
      const next = step(now)
      // Never the same date twice, even if the clock was set back.
      return next === now ? now : { ...next, changedAt: Math.max(Date.now(), now.changedAt + 1) }
    }
  const steps = Object.entries<(...args: never[]) => Step>(arrange)
  return Object.fromEntries(
    steps.map(([name, step]) => [name, (...args: never[]) => change(dated(step(...args)))]),
  ) as Operations
}
