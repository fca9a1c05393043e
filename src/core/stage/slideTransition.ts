/*
 * Turns the name of a transition and a direction into the three states that a slide is animated
 * between. The named cases give only where a slide comes from and where it goes; one helper adds
 * the common resting state and timing.
 */
import type { TargetAndTransition } from 'motion/react'

interface SlideMotion {
  initial: TargetAndTransition
  animate: TargetAndTransition
  exit: TargetAndTransition
}

export const slideTransitions = ['none', 'slide', 'zoom', 'flip', 'push'] as const
export type SlideTransition = (typeof slideTransitions)[number]

/** How one slide gives way to the next: forward for a direction above 0, else back. */
export function slideTransition(name: string, direction: number): SlideMotion {
  const isForward = direction > 0
  // At 1 a slide enters from 300 and leaves to -300; at -1, and at 0 too, it is the other way
  // round.
  const sign = isForward ? 1 : -1
  const ease = [0.4, 0, 0.2, 1] as const
  // Names whatever a case below may shift, so that all of it comes to rest.
  const shown = { opacity: 1, x: 0, scale: 1, rotateY: 0 }
  const way = (
    initial: TargetAndTransition,
    exit: TargetAndTransition,
    duration = 0.4,
  ): SlideMotion => {
    const transition = { duration, ease }
    return { initial, animate: { ...shown, transition }, exit: { ...exit, transition } }
  }
  switch (name) {
    case 'none':
      // With a duration of 0 the slides change places at once.
      return way({ opacity: 1 }, { opacity: 1 }, 0)
    case 'slide':
      return way({ opacity: 0, x: 300 * sign }, { opacity: 0, x: -300 * sign })
    case 'zoom':
      return way(
        { opacity: 0, scale: isForward ? 0.7 : 1.3 },
        { opacity: 0, scale: isForward ? 1.3 : 0.7 },
      )
    case 'flip':
      return way({ opacity: 0, rotateY: 90 * sign }, { opacity: 0, rotateY: -90 * sign })
    case 'push':
      // Percentages go by the slide's own width, so the two move edge to edge at any size.
      return way(
        { opacity: 0.8, x: `${100 * sign}%`, scale: 1 },
        { opacity: 0.8, x: `${-100 * sign}%`, scale: 1 },
      )
    // A name that isn't known ends here, too, and the direction plays no part.
    default: {
      const transition = { duration: 0.3, ease: 'easeInOut' as const }
      return {
        initial: { opacity: 0, scale: 0.97 },
        animate: { ...shown, transition },
        exit: { opacity: 0, scale: 1.02, transition },
      }
    }
  }
}
