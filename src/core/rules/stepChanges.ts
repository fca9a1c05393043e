import type { RuleStep } from '#lib/rules/ruleSteps.ts'

type Steps = readonly RuleStep[]

/** Changes the list that holds a step, however deep it stands. */
function inList(steps: Steps, id: string, change: (list: Steps, at: number) => Steps): RuleStep[] {
  const at = steps.findIndex((step) => step.id === id)
  if (at >= 0) return [...change(steps, at)]
  return steps.map((step) =>
    step.kind === 'ask'
      ? { ...step, yes: inList(step.yes, id, change), no: inList(step.no, id, change) }
      : step,
  )
}

export const replaceStep = (steps: Steps, next: RuleStep): RuleStep[] =>
  inList(steps, next.id, (list, at) => list.with(at, next))

export const removeStep = (steps: Steps, id: string): RuleStep[] =>
  inList(steps, id, (list, at) => list.filter((_, i) => i !== at))

export const moveStep = (steps: Steps, id: string, by: 1 | -1): RuleStep[] =>
  inList(steps, id, (list, at) => {
    const to = at + by
    return to < 0 || to >= list.length ? list : list.with(at, list[to]!).with(to, list[at]!)
  })
