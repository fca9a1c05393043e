import {
  closestCenter,
  type DragEndEvent,
  KeyboardSensor,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import { arrayMove, sortableKeyboardCoordinates } from '@dnd-kit/sortable'

/** Lets the user put items into another order, by pointer or with Space and the arrows. */
export function useReorder<Item>(
  items: readonly Item[],
  itemId: (item: Item) => string,
  onReorder: (items: Item[]) => void,
) {
  const sensors = useSensors(
    // A click that trembles is no drag.
    useSensor(PointerSensor, { activationConstraint: { distance: 5 } }),
    useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
  )
  const onDragEnd = ({ active, over }: DragEndEvent) => {
    if (!over || over.id === active.id) return
    const placeOf = (id: unknown) => items.findIndex((item) => itemId(item) === id)
    onReorder(arrayMove([...items], placeOf(active.id), placeOf(over.id)))
  }
  return { sensors, collisionDetection: closestCenter, onDragEnd }
}
