/*
 * Makes new steps and changes a tree of them without mutating it. Updating, deleting and moving
 * share one search, which hands the list holding the step and its position to a small function.
 */
import type { WorkflowStep } from '#lib/deals/rules.ts'
import type { StepKind } from './looks.ts'

export const newStep = (kind: StepKind): WorkflowStep => {
  const id = crypto.randomUUID()
  if (kind === 'wait') return { id, type: kind, delayDays: 1, delayHours: 0 }
  if (kind === 'condition') {
    const condition = { field: 'value', operator: 'greater_than', value: '' }
    return { id, type: kind, condition, trueBranch: [], falseBranch: [] }
  }
  return { id, type: kind, actionType: 'send_notification', config: {} }
}

type Steps = readonly WorkflowStep[]

/** Changes the list that holds a step, however deep it stands. */
function inList(steps: Steps, id: string, change: (list: Steps, at: number) => Steps): Steps {
  // Looks in this list first, then down both branches of each condition. An id that is found
  // nowhere leaves the content as it was.
  const at = steps.findIndex((step) => step.id === id)
  if (at >= 0) return change(steps, at)
  return steps.map((step) =>
    step.type === 'condition'
      ? {
          ...step,
          trueBranch: [...inList(step.trueBranch ?? [], id, change)],
          falseBranch: [...inList(step.falseBranch ?? [], id, change)],
        }
      : step,
  )
}

export const updateStep = (steps: Steps, id: string, change: Partial<WorkflowStep>): Steps =>
  inList(steps, id, (list, at) => list.map((step, i) => (i === at ? { ...step, ...change } : step)))

export const deleteStep = (steps: Steps, id: string): Steps =>
  inList(steps, id, (list, at) => list.filter((_, i) => i !== at))

export const moveStep = (steps: Steps, id: string, direction: 'up' | 'down'): Steps =>
  inList(steps, id, (list, at) => {
    const to = at + (direction === 'up' ? -1 : 1)
    // Beyond either end the list stays as it is; `with` would throw there. Moving c up in [a, b,
    // c] gives [a, b, b], then [a, c, b].
    return to < 0 || to >= list.length ? list : list.with(at, list[to]!).with(to, list[at]!)
  })
