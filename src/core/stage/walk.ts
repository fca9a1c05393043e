import { type Box, boundsOf, holds, meets, middleOf } from '#lib/shapes/box.ts'
import type { StageControl, StageElement } from './stage.ts'
import type { StageView } from './stageView.ts'

/** Brings a box into view, where it isn't. */
function reveal(view: StageView, box: Box): void {
  const middle = middleOf(box)
  if (holds(view.seen(), middle)) return
  const { zoom } = view.get()
  const { width, height } = view.size.get()
  view.animateTo({ x: width / 2 - middle.x * zoom, y: height / 2 - middle.y * zoom, zoom }, 200)
}

/** Whether a key was pressed on the stage itself, and not on something that stands there. */
export const isOnStage = ({ target }: Event): boolean =>
  target instanceof Element && target.matches('[data-stage]')

const walked = new WeakSet<ReadonlySet<string>>()

/** Whether the selection was made by walking from one element to the next. */
export const isWalking = ({ selected }: Pick<StageControl, 'selected'>): boolean =>
  walked.has(selected.get())

/**
 * Tab, Home and End on a stage: selects the next element of an order, and says which one it is. Selecting is what the
 * focus does here: what has it is framed, and the keys act on it.
 */
export function walk<E extends StageElement>(
  stage: StageControl<E>,
  order: readonly E[],
  { key, shiftKey }: KeyboardEvent,
): { element: E; place: string } | undefined {
  if (!order.length) return undefined
  const selected = stage.selected.get()
  const last = order.length - 1
  const isSelected = ({ id }: E) => selected.has(id)
  // On from all that is selected: a group is one step.
  const at = shiftKey ? order.findIndex(isSelected) : order.findLastIndex(isSelected)
  // Whoever has looked at a part of it begins there.
  const seen = stage.view.seen()
  const first = Math.max(
    0,
    order.findIndex((each) => meets(each, seen)),
  )
  const next =
    key === 'Home'
      ? 0
      : key === 'End'
        ? last
        : at < 0
          ? first
          : (at + (shiftKey ? last : 1)) % order.length
  const element = order[next]!
  stage.select([element.id])
  walked.add(stage.selected.get())
  reveal(stage.view, boundsOf(stage.selection())!)
  return { element, place: `${next + 1} of ${order.length}` }
}

/** Escape where nothing is selected gives Tab back to the page. */
export const leaveStage = (event: Event): void => {
  if (isOnStage(event)) (event.target as HTMLElement).blur()
}
