import { ChevronLeft, ChevronRight, X } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { PictureContext } from '#core/stage/picture/Picture.tsx'
import { slideTransition } from '#core/stage/slideTransition.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { DeckTheme } from '../model/theme.ts'
import { useSlidePicture } from '../records/pictures.ts'
import type { Slide } from '../records/slides.ts'
import { PresenterView } from './PresenterView.tsx'
import { prepareShow } from './prepareShow.ts'
import { ShownSlide } from './ShownSlide.tsx'
import { HelpOverlay, ShowTools } from './showTools.tsx'
import { type Show, useShow } from './useShow.ts'

interface PresentationModeProps {
  slides: readonly Slide[]
  theme: DeckTheme
  index: number
  onIndexChange: (index: number) => void
  onExit: () => void
}

/** The deck over the whole screen. With a second screen, that one has the slides and this one what whoever speaks needs. */
export function PresentationMode(props: PresentationModeProps) {
  const { slides, theme, onExit } = props
  const [isReady, setReady] = useState(false)
  const box = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  latest.current = props
  useEffect(() => {
    let isWanted = true
    // Halls may have no network: what the deck shows is there before it begins.
    void prepareShow(latest.current.slides, latest.current.theme).then(
      () => isWanted && setReady(true),
    )
    return () => {
      isWanted = false
    }
  }, [])
  useFullScreen(box)
  const show = useShow({ ...props, exit: onExit })
  const [hall, setHall] = useState<Window | null>(null)
  const { isPresenting, togglePresenter } = show
  useEffect(() => {
    if (!isPresenting) return
    const opened = openHall()
    setHall(opened)
    const timer = setInterval(() => {
      if (opened?.closed) togglePresenter(false)
    }, 500)
    return () => {
      clearInterval(timer)
      opened?.close()
      setHall(null)
    }
  }, [isPresenting, togglePresenter])
  const slide = slides[show.index]
  const isOver = !slide
  useEffect(() => {
    if (isOver) latest.current.onExit()
  }, [isOver])
  if (!slide) return null
  const screen = <Screen show={show} slide={slide} isReady={isReady} />
  return createPortal(
    <PictureContext value={useSlidePicture}>
      <div
        ref={box}
        role="dialog"
        aria-label="Presentation"
        tabIndex={-1}
        className="fixed inset-0 z-100 bg-black text-white outline-none"
      >
        {isPresenting ? (
          <PresenterView show={show} slides={slides} theme={theme} hasHall={hall !== null} />
        ) : (
          <>
            {screen}
            <TouchBar show={show} count={slides.length} onExit={onExit} />
          </>
        )}
        {show.isHelpOpen && <HelpOverlay onClose={() => show.press('?')} />}
        {show.jump !== undefined && (
          <p className="absolute bottom-8 left-1/2 -translate-x-1/2 rounded-xl bg-black/80 px-6 py-3 text-2xl tabular-nums">
            Go to slide {show.jump || '…'}
          </p>
        )}
      </div>
      {hall && createPortal(screen, hall.document.body)}
    </PictureContext>,
    document.body,
  )
}

/** For fingers, which have no Escape key. */
function TouchBar({ show, count, onExit }: { show: Show; count: number; onExit: () => void }) {
  const { index, previous, next } = show
  return (
    <div className="dark absolute right-3 bottom-3 hidden items-center gap-1 rounded-full bg-black/60 px-2 py-1 text-white pointer-coarse:flex">
      <IconButton icon={ChevronLeft} label="Previous" onClick={previous} />
      <span className="tabular-nums">
        {index + 1} / {count}
      </span>
      <IconButton icon={ChevronRight} label="Next" onClick={next} />
      <IconButton icon={X} label="End" onClick={onExit} />
    </div>
  )
}

/** One slide giving way to the next, with everything that is shown on top. */
function Screen({
  show,
  slide,
  isReady,
}: {
  show: ReturnType<typeof useShow>
  slide: Slide
  isReady: boolean
}) {
  const { direction, blanking, tool } = show
  const name = slide.transition === 'morph' ? 'fade' : slide.transition
  const { initial, animate, exit } = useMemo(
    () => slideTransition(name, direction),
    [name, direction],
  )
  if (!isReady) {
    return (
      <p className="grid size-full place-items-center text-white/60">Getting everything ready…</p>
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys go on, too
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys go on, too
    <div
      data-screen
      className="relative size-full overflow-hidden bg-black"
      style={{ cursor: tool ? 'none' : undefined }}
      onClick={(event) => {
        if (!tool && !(event.target as Element).closest('[data-stage-own], a, button')) show.next()
      }}
    >
      <AnimatePresence initial={false} custom={direction}>
        <motion.div key={slide.id} {...{ initial, animate, exit }} className="absolute inset-0">
          <ShownSlide slide={slide} step={show.step} isInHall />
        </motion.div>
      </AnimatePresence>
      <ShowTools show={show} slide={slide} step={show.step} />
      {blanking && (
        <div
          className="absolute inset-0"
          style={{ background: blanking === 'black' ? '#000' : '#fff' }}
        />
      )}
    </div>
  )
}

/** Full screen, its Escape key for the show, and a screen that stays on. */
function useFullScreen(box: React.RefObject<HTMLElement | null>) {
  useEffect(() => {
    const page = document.documentElement
    let lock: { release: () => Promise<void> } | undefined
    const { keyboard } = navigator as {
      keyboard?: { lock: (keys: string[]) => Promise<void>; unlock: () => void }
    }
    const stayAwake = () =>
      navigator.wakeLock?.request('screen').then(
        (held) => {
          lock = held
        },
        () => {
          // The system's own setting holds.
        },
      )
    page
      .requestFullscreen?.()
      .then(() => keyboard?.lock(['Escape']))
      .catch(() => {
        // It fills the window all the same.
      })
    stayAwake()
    const before = document.activeElement as HTMLElement | null
    box.current?.focus({ preventScroll: true })
    // A screen that was out of sight has let go.
    const again = () => document.visibilityState === 'visible' && void stayAwake()
    document.addEventListener('visibilitychange', again)
    return () => {
      document.removeEventListener('visibilitychange', again)
      keyboard?.unlock()
      void lock?.release().catch(() => {})
      if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
      before?.focus({ preventScroll: true })
    }
  }, [box])
}

/**
 * A second window for the hall. It opens empty, and this page draws into it: nothing is loaded there, and both are always
 * at the same place.
 */
function openHall(): Window | null {
  const opened = window.open('', 'deckora-hall', 'popup,width=1280,height=720')
  if (!opened) return null
  const { document: page } = opened
  page.title = 'Presentation'
  page.head.replaceChildren()
  for (const sheet of document.querySelectorAll('style, link[rel=stylesheet]')) {
    const copy = page.importNode(sheet, true)
    // An empty window has no address from which others would be found.
    if (copy instanceof HTMLLinkElement || copy.nodeName === 'LINK') {
      ;(copy as HTMLLinkElement).href = (sheet as HTMLLinkElement).href
    }
    page.head.append(copy)
  }
  for (const font of document.fonts) {
    try {
      page.fonts.add(font)
    } catch {
      // Fonts of a style sheet come with it.
    }
  }
  page.documentElement.className = document.documentElement.className
  page.body.replaceChildren()
  page.body.style.cssText = 'margin:0;height:100vh;background:#000;color:#fff;overflow:hidden'
  page.body.title = ''
  page.body.addEventListener('dblclick', () => void page.documentElement.requestFullscreen?.())
  // Whoever presses a key there means the show.
  for (const name of ['keydown'] as const) {
    opened.addEventListener(name, (event) => {
      const { key, shiftKey, ctrlKey, metaKey } = event as KeyboardEvent
      window.dispatchEvent(
        new KeyboardEvent(name, {
          key,
          shiftKey,
          ctrlKey,
          metaKey,
          bubbles: true,
          cancelable: true,
        }),
      )
    })
  }
  return opened
}
