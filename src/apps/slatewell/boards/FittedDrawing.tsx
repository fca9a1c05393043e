/*
 * Draws a set of board elements scaled down and centred in a box of fixed height and measured
 * width. The bounds of the elements give the view, the view and the box give the scale, and one
 * CSS transform applies both. It is only a picture: inert and hidden from assistive technology.
 */
import { useMemo, useState } from 'react'
import { useMemberPicture } from '#core/stage/picture/pictureStore.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { boundsOf, grown } from '#lib/shapes/box.ts'
import { BoardDrawing, type Drawn } from '../pictures/BoardDrawing.tsx'

interface FittedDrawingProps extends Drawn {
  /** In pixels. */
  height: number
}

/** All that is given, as large as there is room. */
export function FittedDrawing({ height, ...drawn }: FittedDrawingProps) {
  const { elements } = drawn
  // Held in state rather than in a ref, so that the component renders again once the element
  // exists and useWidth gets it.
  const [box, setBox] = useState<HTMLElement | null>(null)
  const width = useWidth(box)
  // The margin is 5% of the longer side, reckoned from at least 200: bounds of 1000 by 400 give
  // 50, a single small note gives 10. Without elements there may be no bounds, and then nothing is
  // drawn.
  const view = useMemo(() => {
    const bounds = boundsOf(elements)
    return bounds && grown(bounds, 0.05 * Math.max(bounds.width, bounds.height, 200))
  }, [elements])
  // The tighter side decides, and 1 as the upper limit keeps small drawings from being blown up. A
  // view of 1000 by 500 in a box of 400 by 136 gives min(1, 0.4, 0.272) = 0.272. A width of 0
  // gives scale 0, which draws nothing.
  const scale = view ? Math.min(1, width / view.width, height / view.height) : 0
  // The transform works from right to left: it moves the centre of the view to the origin, scales
  // around it, then moves it to the centre of the box. This relies on the origin being the top
  // left corner.
  return (
    <span
      aria-hidden
      inert
      ref={setBox}
      className="relative block w-full overflow-hidden"
      style={{ height }}
    >
      {view && scale > 0 && (
        <span
          className="absolute top-0 left-0 block origin-top-left"
          style={{
            transform: `translate(${width / 2}px, ${height / 2}px) scale(${scale}) translate(${-view.x - view.width / 2}px, ${-view.y - view.height / 2}px)`,
          }}
        >
          <BoardDrawing {...drawn} usePicture={useMemberPicture} />
        </span>
      )}
    </span>
  )
}
