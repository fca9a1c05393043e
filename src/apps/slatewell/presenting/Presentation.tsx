/*
 * Shows a board as slides over the whole page. slidesOf makes an ordered list from the elements on
 * each render, and the current slide is remembered by its id, so the place survives changes to the
 * board. Keys and buttons both call go, which sets the next id together with the direction of the
 * transition. The listeners are added once and reach the newest handlers through a ref. The slide
 * is fitted to the window and drawn by BoardDrawing, in a portal on the document's body.
 */
import { ChevronLeft, ChevronRight, X } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { LaserPointerTrail } from '#core/stage/LaserPointerTrail.tsx'
import { useMemberPicture } from '#core/stage/picture/pictureStore.ts'
import { SpotlightOverlay } from '#core/stage/SpotlightOverlay.tsx'
import { slideTransition } from '#core/stage/slideTransition.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { type Box, boundsOf, grown } from '#lib/shapes/box.ts'
import { useBoard } from '../board/boardContext.ts'
import { boardSettings } from '../board/boardSettings.ts'
import { frameTitle } from '../board/FrameBreadcrumb.tsx'
import { BoardDrawing } from '../pictures/BoardDrawing.tsx'
import { elementsIn } from '../pictures/boardPicture.tsx'
import type { BoardElement } from '../records/elements.ts'

interface Slide {
  id: string
  title: string
  box: Box
  elements: readonly BoardElement[]
}

/** Frames as one reads them, from the top and from the left; the whole board where there are none. */
export function slidesOf(elements: readonly BoardElement[]): Slide[] {
  // Two frames count as one row when their tops differ by no more than half the height of the
  // shorter one, and are then read by x. With heights of 400, tops at 0 and 150 share a row, while
  // 0 and 250 don't.
  const frames = elements
    .filter(({ type }) => type === 'frame')
    .toSorted((a, b) =>
      Math.abs(a.y - b.y) > 0.5 * Math.min(a.height, b.height) ? a.y - b.y : a.x - b.x,
    )
  if (frames.length) {
    return frames.map((frame) => ({
      id: frame.id,
      title: frameTitle(frame),
      box: frame,
      elements: elementsIn(frame, elements),
    }))
  }
  // An empty board has no bounds and so no slides, and the presentation then draws nothing.
  const bounds = boundsOf(elements)
  return bounds ? [{ id: 'board', title: 'Board', box: grown(bounds, 40), elements }] : []
}

/** Shows the board frame by frame. The keys go on, L is the laser, S the spotlight, Escape ends it. */
export function Presentation({ onClose }: { onClose: () => void }) {
  const board = useBoard()
  const { elements, connectors, board: row } = board.lists()
  const slides = slidesOf(elements)
  // Kept in one state, so that the slide and the direction it moves in change in the same render.
  const [{ id, direction }, setPlace] = useState({ id: slides[0]?.id, direction: 1 })
  const lastIndex = useRef(0)
  // Frames that colleagues add or remove meanwhile don't turn the page.
  const found = slides.findIndex((each) => each.id === id)
  // If the shown frame is removed, its index is kept: with the third of five gone, the former
  // fourth is shown. The inner limit covers the loss of the last slide, and the outer one gives 0
  // when none are left.
  const index = found >= 0 ? found : Math.max(0, Math.min(lastIndex.current, slides.length - 1))
  const [size, setSize] = useState({ width: innerWidth, height: innerHeight })
  // One value for both lights, so turning one on turns the other off.
  const [light, setLight] = useState<'laser' | 'spotlight'>()
  const stage = useRef<HTMLDivElement>(null)
  const slide = slides[index]
  const go = (by: number) => {
    // Stops at either end instead of going round. Home and End rely on this: they step by a
    // million and land on the first or last slide.
    const next = slides[Math.min(slides.length - 1, Math.max(0, index + by))]
    setPlace({ id: next?.id, direction: by })
  }
  // The listeners below are added once and would otherwise keep the go of the first render, with
  // its old index.
  const act = useRef({ go, onClose, setLight })
  act.current = { go, onClose, setLight }

  useEffect(() => {
    lastIndex.current = index
  }, [index])
  useLayoutEffect(() => {
    const measure = () => setSize({ width: innerWidth, height: innerHeight })
    addEventListener('resize', measure)
    return () => removeEventListener('resize', measure)
  }, [])
  useEffect(() => {
    // Read before the focus moves to the stage, so that it can be given back at the end.
    const before = document.activeElement as HTMLElement | null
    stage.current?.focus()
    // Where the window may not fill the screen, it is shown in the window.
    stage.current?.requestFullscreen?.().catch(() => {})
    // The browser can leave full screen by itself, and that ends the presentation too. The same
    // event comes on entering, when fullscreenElement is set and nothing has to happen.
    const leave = () => {
      if (!document.fullscreenElement) act.current.onClose()
    }
    document.addEventListener('fullscreenchange', leave)
    return () => {
      // Removed before full screen is left, or this exit would call onClose once more.
      document.removeEventListener('fullscreenchange', leave)
      if (document.fullscreenElement) void document.exitFullscreen()
      // Without preventScroll the page could jump to the element that gets the focus back.
      before?.focus({ preventScroll: true })
    }
  }, [])
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      const { key } = event
      const { go: step, onClose: close, setLight: shine } = act.current
      // Done for every key, also those not used here, so that handlers further in the page don't
      // act on the board behind the slides.
      event.stopPropagation()
      if (['ArrowRight', 'ArrowDown', 'PageDown', ' ', 'Enter'].includes(key)) step(1)
      else if (['ArrowLeft', 'ArrowUp', 'PageUp', 'Backspace'].includes(key)) step(-1)
      else if (key === 'Home') step(-1e6)
      else if (key === 'End') step(1e6)
      else if (key.toLowerCase() === 'l') shine((now) => (now === 'laser' ? undefined : 'laser'))
      else if (key.toLowerCase() === 's')
        shine((now) => (now === 'spotlight' ? undefined : 'spotlight'))
      else if (key === 'Escape') close()
      else return
      // Reached only by keys that did something: Enter doesn't also press a focused button, while
      // unused keys keep what the browser does with them.
      event.preventDefault()
    }
    // Listening in the capture phase on the window puts this ahead of handlers on the elements
    // within. The removal has to pass the same flag, or the listener would stay.
    addEventListener('keydown', follow, true)
    return () => removeEventListener('keydown', follow, true)
  }, [])
  // Comes after the hooks, as the last slide can vanish during a presentation and React still
  // needs the same hooks.
  if (!slide) return null
  const { x, y, width, height } = slide.box
  // The smaller ratio wins, so the whole slide fits with at least 20 pixels on each side. A frame
  // of 1600 by 900 in a window of 1320 by 840 gives 0.8 and about 0.89, so it is drawn at 1280 by
  // 720.
  const scale = Math.min((size.width - 40) / width, (size.height - 40) / height)
  // Used to keep only connectors with both ends on this slide; a line to another frame isn't
  // drawn.
  const own = new Set(slide.elements.map(({ id }) => id))
  const { initial, animate, exit } = slideTransition(boardSettings.get().transition, direction)
  return createPortal(
    <div
      ref={stage}
      role="dialog"
      aria-label={`Presentation, ${slide.title}, ${index + 1} of ${slides.length}`}
      tabIndex={-1}
      className="fixed inset-0 z-50 overflow-hidden bg-neutral-950 outline-none"
      style={{ perspective: 1200 }}
    >
      <AnimatePresence initial={false} custom={direction}>
        <motion.div
          key={slide.id}
          {...{ initial, animate, exit }}
          className="light absolute overflow-hidden rounded-lg bg-card text-foreground shadow-dialog"
          style={{
            left: (size.width - width * scale) / 2,
            top: (size.height - height * scale) / 2,
            width: width * scale,
            height: height * scale,
          }}
        >
          <div
            className="pointer-events-none absolute top-0 left-0 origin-top-left"
            style={{ transform: `scale(${scale}) translate(${-x}px, ${-y}px)` }}
          >
            <BoardDrawing
              elements={slide.elements}
              connectors={connectors.filter(
                ({ fromElementId, toElementId }) => own.has(fromElementId) && own.has(toElementId),
              )}
              isSketchy={row.is_sketchy}
              usePicture={useMemberPicture}
            />
          </div>
        </motion.div>
      </AnimatePresence>
      <LaserPointerTrail active={light === 'laser'} containerRef={stage} />
      <SpotlightOverlay active={light === 'spotlight'} containerRef={stage} />
      <div className="dark absolute right-4 bottom-4 z-50 flex items-center gap-1 rounded-full bg-black/60 px-2 py-1 text-white">
        <IconButton
          icon={ChevronLeft}
          label="Back"
          size="icon-sm"
          disabled={index === 0}
          onClick={() => go(-1)}
        />
        <span className="tabular-nums">
          {index + 1} / {slides.length}
        </span>
        <IconButton
          icon={ChevronRight}
          label="Next"
          size="icon-sm"
          disabled={index === slides.length - 1}
          onClick={() => go(1)}
        />
        <IconButton icon={X} label="End" size="icon-sm" onClick={onClose} />
      </div>
    </div>,
    document.body,
  )
}
