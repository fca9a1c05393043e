import { type RefObject, useEffect, useRef } from 'react'
import type { BoardElement } from '../records/elements.ts'
import type { ElementActions } from './elementActions.ts'

/** By how much a card has to grow until all its lists are seen, each of which has a share of its height. */
function missingIn(body: HTMLElement): number {
  const boxes = [body, ...body.querySelectorAll<HTMLElement>('[data-list-box]')]
  return Math.max(
    ...boxes.map(
      ({ scrollHeight, clientHeight }) =>
        (scrollHeight - clientHeight) * (body.clientHeight / Math.max(clientHeight, 20)),
    ),
  )
}

/** A card grows with the lines that are written in it. Without `actions` somebody only looks on, and leaves its size alone. */
export function useRoomToWrite(
  body: RefObject<HTMLElement | null>,
  { id, height, content }: BoardElement,
  actions: ElementActions | undefined,
): void {
  const known = useRef(content)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each change of what it says
  useEffect(() => {
    if (known.current === content) return
    known.current = content
    if (!actions || !body.current) return
    const missing = missingIn(body.current)
    if (missing > 1) actions.update(id, { height: height + Math.ceil(missing) })
  }, [content])
}
