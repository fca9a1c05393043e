import type { Slice } from '@tiptap/pm/model'
import { type Mapping, ReplaceStep, type Step, type Transform } from '@tiptap/pm/transform'
import type { TypedStep } from './typedSteps.ts'

/** A place that one step took away is found again where another brought it back. */
export const mirror = (mapping: Mapping, gone: number, back: number) =>
  // Left out of the published types, though all who rebase steps need it.
  (mapping as Mapping & { setMirror: (a: number, b: number) => void }).setMirror(gone, back)

const isMoveTo = (step: Step, { content, openStart }: Slice) =>
  step instanceof ReplaceStep &&
  step.from === step.to &&
  openStart === 0 &&
  content.firstChild?.isBlock === true &&
  step.slice.size === content.size &&
  step.slice.content.eq(content)

/** Whole blocks that were moved: the steps that took them away, with those that put them down again. */
export function movesIn(
  typed: readonly TypedStep[],
  arrived: ReadonlySet<string>,
): Map<number, number> {
  const moves = new Map<number, number>()
  for (const [i, { id, step, inverted }] of typed.entries()) {
    if (!(step instanceof ReplaceStep) || step.to - step.from < 2 || step.slice.size > 0) continue
    const { slice } = inverted as ReplaceStep
    const goal = typed.findIndex((each, at) => at > i && isMoveTo(each.step, slice))
    if (goal >= 0 && !arrived.has(id) && !arrived.has(typed[goal]!.id)) moves.set(i, goal)
  }
  return moves
}

/** Who writes in a block that others move goes along with it. */
export function followMoves({ steps, docs, mapping }: Transform, first: number): void {
  for (let i = first; i < steps.length; i++) {
    const step = steps[i]
    if (!(step instanceof ReplaceStep) || step.to - step.from < 2 || step.slice.size > 0) continue
    const deleted = docs[i]!.slice(step.from, step.to)
    const goal = steps.findIndex((each, at) => at > i && isMoveTo(each, deleted))
    if (goal < 0 || mapping.getMirror(i) !== undefined) continue
    if (mapping.getMirror(goal) === undefined) mirror(mapping, i, goal)
  }
}
