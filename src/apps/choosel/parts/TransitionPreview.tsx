import { useEffect, useRef } from 'react'

const inAndOut = 'ease-in-out'
const spring = 'cubic-bezier(0.34, 1.56, 0.64, 1)'

/** Rest, peak and rest of each movement, and how long one round of it takes. */
const movements: Record<string, { frames: Keyframe[]; seconds: number; easing: string }> = {
  slide: {
    frames: [{ translate: '0' }, { translate: '8px' }, { translate: '0' }],
    seconds: 1.2,
    easing: inAndOut,
  },
  fade: {
    frames: [{ opacity: 1 }, { opacity: 0.2 }, { opacity: 1 }],
    seconds: 1.5,
    easing: inAndOut,
  },
  scale: { frames: [{ scale: 1 }, { scale: 0.6 }, { scale: 1 }], seconds: 1.2, easing: inAndOut },
  morph: {
    frames: [{ borderRadius: '4px' }, { borderRadius: '50%' }, { borderRadius: '4px' }],
    seconds: 1.5,
    easing: inAndOut,
  },
  flip: {
    frames: [0, 180, 360].map((turn) => ({ transform: `perspective(400px) rotateY(${turn}deg)` })),
    seconds: 1.5,
    easing: inAndOut,
  },
  bounce: {
    frames: [{ translate: '0 0' }, { translate: '0 -8px' }, { translate: '0 0' }],
    seconds: 0.8,
    easing: spring,
  },
  blur: {
    frames: [{ filter: 'blur(0)' }, { filter: 'blur(4px)' }, { filter: 'blur(0)' }],
    seconds: 1.5,
    easing: inAndOut,
  },
}

/** A small square that moves the way a transition does. One that is not known stands still. */
export function TransitionPreview({ id, playing }: { id: string; playing: boolean }) {
  const square = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const movement = movements[id]
    if (!playing || !movement) return
    const { frames, seconds, easing } = movement
    const animation = square.current?.animate(
      frames.map((frame) => ({ ...frame, easing })),
      { duration: seconds * 1000, iterations: Number.POSITIVE_INFINITY },
    )
    return () => animation?.cancel()
  }, [id, playing])
  return <span ref={square} aria-hidden className="my-1.5 block size-5 rounded-sm bg-primary" />
}
