import { createContext, useContext, useSyncExternalStore } from 'react'
import type { Value } from '#core/stage/value.ts'
import type { BoardElement } from '../records/elements.ts'

/** What people do within an element. Without it an element is only seen: as a slide, by link, in a picture. */
export interface ElementActions {
  update: (id: string, change: Partial<BoardElement>, seen?: Partial<BoardElement>) => void
  /** The element in which somebody writes. */
  edited: Value<string | undefined>
  selected: Value<ReadonlySet<string>>
  endEditing: () => void
  /** Shows an element at another height while somebody writes in it; nothing ends that. */
  grow: (id: string, height?: number) => void
}

export const ElementActionsContext = createContext<ElementActions | undefined>(undefined)

const silent = () => () => {}

/** Whether an element's text is being written, or its fields can be worked, and how. */
export function useElementWork(id: string) {
  const actions = useContext(ElementActionsContext)
  const isEdited = useSyncExternalStore(
    actions?.edited.subscribe ?? silent,
    () => actions?.edited.get() === id,
  )
  const isAlone = useSyncExternalStore(actions?.selected.subscribe ?? silent, () => {
    const selected = actions?.selected.get()
    return selected?.size === 1 && selected.has(id)
  })
  return { actions, isEdited, isActive: isAlone || isEdited }
}

/** Writes some keys of an element's content; the others stay. */
export const changeContent = (
  actions: Pick<ElementActions, 'update'>,
  { id, content }: BoardElement,
  change: Record<string, unknown>,
): void => actions.update(id, { content: { ...content, ...change } })
