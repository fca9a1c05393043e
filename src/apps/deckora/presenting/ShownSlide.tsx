/*
 * Draws one slide with just the elements that its build has reached, and animates them in and out
 * as the step changes. Connectors are drawn together from the filtered list, and the others go
 * through Built, which adds their motions. AnimatePresence keeps a removed element until its exit
 * has played, and initial={false} lets those present at first stand still.
 */
import { AnimatePresence, motion } from 'motion/react'
import { ConnectorDrawings } from '../elements/connectors.tsx'
import { ElementDrawing, PlacedElement } from '../elements/ElementDrawing.tsx'
import { PlayingContext } from '../elements/MediaDrawing.tsx'
import { type DrawnSlide, SlideGround } from '../elements/SlideDrawing.tsx'
import type { SlideElement } from '../model/slide.ts'
import { atRest, elementMotions } from '../panels/slideMotions.ts'
import { isShownAt } from './buildSteps.ts'
import { FittedSlide } from './FittedSlide.tsx'

/** A slide in the middle of its screen, built as far as a step goes. */
export function ShownSlide({
  slide,
  step,
  isInHall,
}: {
  slide: DrawnSlide
  step: number
  /** Not beside the notes, or all would be heard twice. */
  isInHall?: boolean
}) {
  // isShownAt needs the whole list, since the place of a step depends on the build order of all
  // animated elements.
  const shown = slide.elements.filter((element) => isShownAt(slide.elements, element, step))
  return (
    <PlayingContext value={isInHall ? 'hall' : true}>
      <FittedSlide>
        <SlideGround background={slide.background} />
        <AnimatePresence initial={false}>
          {shown.map((element) =>
            element.type === 'connector' ? null : (
              <PlacedElement key={element.id} element={element}>
                <Built element={element} />
              </PlacedElement>
            ),
          )}
        </AnimatePresence>
        <ConnectorDrawings elements={shown} />
      </FittedSlide>
    </PlayingContext>
  )
}

function Built({ element }: { element: SlideElement }) {
  const { animation } = element
  // The same test as in buildSteps: an element with an exit but no entrance has no step and is
  // drawn without motion.
  const comes = animation?.type && animation.type !== 'none' && elementMotions[animation.type]
  if (!comes) return <ElementDrawing element={element} />
  // A duration of 0 also becomes 0.4, while a delay of 0 stays. The exit takes this duration
  // without the delay.
  const transition = { delay: animation.delay ?? 0, duration: animation.duration || 0.4 }
  const goes = animation.exitType && elementMotions[animation.exitType]
  return (
    <motion.div
      className="size-full"
      initial={comes}
      animate={{ ...atRest, transition }}
      exit={goes ? { ...goes, transition: { duration: transition.duration } } : undefined}
    >
      <ElementDrawing element={element} />
    </motion.div>
  )
}
