/*
 * Keeps where a stage is looked at, and how large it is on the screen, in values that can be read
 * and set without a render. Moves either set the view at once or glide there frame by frame. All
 * of them share one pending frame, and each new move cancels it first, so that two never pull at
 * the view together.
 */
import { useEffect, useState } from 'react'
import { type Box, boundsOf, type Point, type TurnedBox } from '#lib/shapes/box.ts'
import { openValue, type Value } from './value.ts'
import {
  fitted,
  type Size,
  seenBox,
  toBoard,
  type View,
  type ZoomLimits,
  zoomedTo,
} from './view.ts'

interface ViewOptions {
  limits?: ZoomLimits
  step?: number
  initial?: View
}

/** The view of a stage. It is held outside React, which needn't draw anything anew for a move. */
export interface StageView extends Value<View> {
  size: Value<Size>
  limits: ZoomLimits
  step: number
  /** Glides there. Another move takes over from where it is. */
  animateTo: (target: View, duration?: number) => void
  cancelAnimation: () => void
  zoomBy: (factor: number, at?: Point) => void
  zoomTo: (zoom: number) => void
  /** Shows these, or the origin where there are none. */
  fit: (
    boxes: Iterable<TurnedBox>,
    options?: { margin?: number; most?: number; duration?: number },
  ) => void
  seen: () => Box
  middle: () => Point
}

export function openStageView({
  limits = { least: 0.1, most: 5 },
  step = 0.1,
  initial = { x: 0, y: 0, zoom: 1 },
}: ViewOptions = {}): StageView {
  const view = openValue(initial)
  const size = openValue<Size>({ width: 0, height: 0 })
  // The one frame that is pending, or 0 while nothing glides.
  let frame = 0
  const cancelAnimation = () => {
    cancelAnimationFrame(frame)
    frame = 0
  }
  const center = () => ({ x: size.get().width / 2, y: size.get().height / 2 })
  const animateTo = (target: View, duration = 400) => {
    cancelAnimation()
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return view.set(target)
    // Read at the call, so a glide that replaces another goes on from where that one had come.
    const start = view.get()
    const began = performance.now()
    const go = () => {
      // Goes by the clock and not by the number of frames, so slow drawing doesn't make it longer.
      const t = Math.min((performance.now() - began) / duration, 1)
      // Fast at first, then slower: after half the time 1 - 0.5³ = 0.875 of the way is done.
      const eased = 1 - (1 - t) ** 3
      const between = (key: keyof View) => start[key] + (target[key] - start[key]) * eased
      // The last frame sets the target itself, so no rounding is left over.
      view.set(t < 1 ? { x: between('x'), y: between('y'), zoom: between('zoom') } : target)
      frame = t < 1 ? requestAnimationFrame(go) : 0
    }
    frame = requestAnimationFrame(go)
  }
  const zoomBy = (factor: number, at = center()) => {
    cancelAnimation()
    view.set(zoomedTo(view.get(), view.get().zoom * factor, at, limits))
  }
  return {
    ...view,
    // Takes the place of the plain setter spread above, so that a move from outside stops a glide.
    // The glide writes to the inner value, or it would cancel itself.
    set(next) {
      cancelAnimation()
      view.set(next)
    },
    size,
    limits,
    step,
    animateTo,
    cancelAnimation,
    zoomBy,
    zoomTo: (zoom) => animateTo(zoomedTo(view.get(), zoom, center(), limits), 200),
    fit(boxes, { margin, most, duration = 500 } = {}) {
      // Where nothing can be fitted, the origin goes to the middle: 500 and 300 for a stage of
      // 1000 by 600.
      const target = fitted(boundsOf(boxes), size.get(), margin, most) ?? { ...center(), zoom: 1 }
      // A duration of 0 must not reach the glide, which divides by it.
      if (duration) animateTo(target, duration)
      else view.set(target)
    },
    seen: () => seenBox(view.get(), size.get()),
    middle: () => toBoard(view.get(), center()),
  }
}

/** A view of one's own, for as long as a screen is open. */
export function useStageView(options?: ViewOptions): StageView {
  // Made on the first render only; options that change later have no effect.
  const [view] = useState(() => openStageView(options))
  // Returned as the cleanup, so no frame runs on after the screen is closed.
  useEffect(() => view.cancelAnimation, [view])
  return view
}
