import { useEffect, useMemo, useState } from 'react'
import { around, type Box, grown, meets } from '#lib/shapes/box.ts'
import type { StageControl, StageElement } from './stage.ts'
import { useValue } from './value.ts'

/** As many elements as the page moves in a frame; from here on a canvas draws them. */
const mostStanding = 400
/** As many as are lifted out of that canvas, to be worked on. */
const mostLifted = 20

const isWithin = (inner: Box, outer: Box) =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.width <= outer.x + outer.width &&
  inner.y + inner.height <= outer.y + outer.height

const roomAround = (seen: Box) => grown(seen, 0.4 * Math.max(seen.width, seen.height))

/** What is in view, and some way around it; the same box until the view leaves it or is much closer. */
export function useShownArea<E extends StageElement>({ view }: StageControl<E>): Box {
  const [area, setArea] = useState(() => roomAround(view.seen()))
  useEffect(() => {
    const look = () => {
      const seen = view.seen()
      setArea((held) =>
        isWithin(seen, held) && held.width < 5 * seen.width ? held : roomAround(seen),
      )
    }
    look()
    const ends = [view.subscribe(look), view.size.subscribe(look)]
    return () => {
      for (const end of ends) end()
    }
  }, [view])
  return area
}

/** Which elements stand on the page as themselves, and whether a canvas draws the others. */
export function useStanding<E extends StageElement>(
  stage: StageControl<E>,
  elements: readonly E[],
  canPaint: boolean,
): { standing: readonly E[]; isPainted: boolean; area: Box } {
  const area = useShownArea(stage)
  const near = useMemo(() => elements.filter((each) => meets(around(each), area)), [elements, area])
  const isPainted = canPaint && near.length > mostStanding
  const selected = useValue(stage.selected)
  const standing = useMemo(() => {
    if (!isPainted) return near
    return selected.size > mostLifted ? [] : near.filter(({ id }) => selected.has(id))
  }, [isPainted, near, selected])
  return { standing, isPainted, area }
}
