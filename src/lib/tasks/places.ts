import { byPlace, type WorkstepTask } from './task.ts'

type Placed = Pick<WorkstepTask, 'id' | 'section_id' | 'position'>

export interface Place {
  section_id: string | null
  position: number
  /** The neighbours that the mover saw. The database finds room between them where others were faster. */
  above?: string
  below?: string
}

/** Room for a task among the others of its new list, which are given in their order. */
export function placeBetween(
  others: readonly Pick<WorkstepTask, 'id' | 'position'>[],
  index: number,
  section_id: string | null,
): Place {
  const [above, below] = [others[index - 1], others[index]]
  const position =
    above && below
      ? (above.position + below.position) / 2
      : above
        ? above.position + 1000
        : below
          ? below.position - 500
          : 1000
  return {
    section_id,
    position,
    ...(above && { above: above.id }),
    ...(below && { below: below.id }),
  }
}

/** Where a task goes that is dropped onto another one: after it when it comes from above, else before it. */
export function placeOnDrop(
  tasks: readonly Placed[],
  draggedId: string,
  targetId: string | undefined,
): Place | undefined {
  if (!targetId || targetId === draggedId) return undefined
  const dragged = tasks.find(({ id }) => id === draggedId)
  const target = tasks.find(({ id }) => id === targetId)
  if (!dragged || !target) return undefined
  const others = tasks
    .filter(({ id, section_id }) => id !== draggedId && section_id === target.section_id)
    .sort(byPlace)
  const isMovingDown = dragged.section_id === target.section_id && byPlace(dragged, target) < 0
  return placeBetween(others, others.indexOf(target) + Number(isMovingDown), target.section_id)
}
