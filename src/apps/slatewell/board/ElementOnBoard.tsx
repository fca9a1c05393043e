/*
 * Renders an element together with its board signs, a lock and a link. An element that holds on to
 * others at one of its ends goes through a separate line component, which subscribes to those
 * holders and recomputes its points as they move. The stored element is not changed by this; a
 * copy with new points is drawn.
 */
import { ExternalLink, Lock } from 'lucide-react'
import { useCallback, useMemo, useSyncExternalStore } from 'react'
import type { Live } from '#core/stage/live.ts'
import { readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { ElementView } from '../elements/ElementView.tsx'
import type { BoardElement } from '../records/elements.ts'
import { useBoard } from './boardContext.ts'
import { heldPoints, holdsOf } from './heldEnds.ts'

/** An element with the signs that it wears on a board, and in no picture: that it is locked, and where it leads. */
export function ElementOnBoard({ element }: { element: BoardElement }) {
  const link = safeLink(readText(element.content.link, ''))
  const sign = 'absolute -top-2 z-10 grid size-4.5 place-items-center rounded-full border'
  const isHeld = holdsOf(element).some(Boolean)
  return (
    <>
      {isHeld ? <HeldLine element={element} /> : <ElementView element={element} />}
      {element.is_locked && (
        <span
          role="img"
          aria-label="Locked"
          className={`${sign} pointer-events-none -left-2 bg-muted text-muted-foreground opacity-60`}
        >
          <Lock aria-hidden className="size-2.5" />
        </span>
      )}
      {link && (
        <a
          href={link}
          target="_blank"
          rel="noopener noreferrer"
          title={link}
          aria-label={`Open ${link}`}
          className={`${sign} -right-2 bg-popover text-primary`}
        >
          <ExternalLink aria-hidden className="size-2.5" />
        </a>
      )}
    </>
  )
}

/** An arrow that follows what it holds while that is moved. */
function HeldLine({ element }: { element: BoardElement }) {
  const { stage } = useBoard()
  const { live } = stage
  // Free ends are dropped. The memo keeps the same array while the element is the same, which
  // keeps `follow` stable; otherwise the store would be subscribed anew at each render.
  const ids = useMemo(() => holdsOf(element).flatMap((hold) => hold?.elementId ?? []), [element])
  const follow = useCallback((listener: () => void) => live.follow(ids, listener), [live, ids])
  // The snapshot is a string because React compares snapshots by identity, and a new object each
  // time would render without end. A holder at 10, 20 of 100 by 50, unrotated, gives "10 20 100 50
  // 0".
  useSyncExternalStore(follow, () => ids.map((id) => shownAt(live, stage.element(id))).join())
  // Dragged itself, it is moved as a whole.
  if (live.dragged().ids.has(element.id)) return <ElementView element={element} />
  const points = heldPoints(element, (id) => {
    const holder = stage.element(id)
    return holder && live.shown(holder)
  })
  // Points are stored relative to the element's corner: with the element at 100, 50 the place 130,
  // 90 becomes [30, 40].
  const own = points.map(({ x, y }) => [x - element.x, y - element.y])
  // The points are already final places on the board, so the rotation is set to 0 lest they be
  // turned again.
  return (
    <ElementView
      element={{ ...element, rotation: 0, content: { ...element.content, points: own } }}
    />
  )
}

function shownAt(live: Live, element: BoardElement | undefined): string {
  if (!element) return ''
  const { x, y, width, height, rotation } = live.shown(element)
  return [x, y, width, height, rotation].join(' ')
}
