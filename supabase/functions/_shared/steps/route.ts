/** A step of a flow. One that branches may hold the steps of its two ways. */
export interface Step {
  id: string
  /** What happens when it fails: "stop" when empty, "continue" or "retry". */
  errorHandling?: string
  yes?: readonly this[]
  no?: readonly this[]
}

/** The step, and everything that comes after it, out of its branch too. Empty when it isn't there. */
export function stepsFrom<S extends Step>(
  steps: readonly S[],
  id: string,
  after: readonly S[] = [],
): readonly S[] {
  for (const [index, step] of steps.entries()) {
    const rest = [...steps.slice(index + 1), ...after]
    if (step.id === id) return [step, ...rest]
    for (const way of [step.yes, step.no]) {
      const found = stepsFrom(way ?? [], id, rest)
      if (found.length > 0) return found
    }
  }
  return []
}

/** Where the way given leads from a step, and which steps it passes over. */
export function follow<S extends Step>(
  steps: readonly S[],
  id: string,
  way: 'yes' | 'no' = 'yes',
  skip = 1,
): { next?: S; passed: readonly S[] } {
  const [step, ...rest] = stepsFrom(steps, id)
  const held = step?.[way]?.[0]
  if (held) return { next: held, passed: [] }
  // Where the ways hold steps of their own, an empty one leads on like the other.
  const passed = way === 'no' && !step?.yes?.length ? rest.slice(0, skip) : []
  return { next: rest[passed.length], passed }
}
