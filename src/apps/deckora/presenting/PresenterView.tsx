/*
 * Draws the speaker's screen: the current slide with its tools, a preview of the following one,
 * the notes and a running clock. Position and step come from the show, and the arrows call back
 * into it, so this view keeps only the clock and the text size itself. The preview is drawn at
 * step 1e6, past its last build step: what enters is there, and what also has an exit is already
 * gone.
 */
import { ChevronLeft, ChevronRight, Minus, Plus, RotateCcw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { DeckTheme } from '../model/theme.ts'
import type { Slide } from '../records/slides.ts'
import { ShownSlide } from './ShownSlide.tsx'
import { ShowTools } from './showTools.tsx'
import type { Show } from './useShow.ts'

/**
 * Pads to at least two digits: 5 becomes 05, and 100 stays 100.
 */
const two = (value: number) => String(value).padStart(2, '0')

/** What whoever speaks sees: this slide, the next one, their notes and the time. */
export function PresenterView({
  show,
  slides,
  hasHall,
}: {
  show: Show
  slides: readonly Slide[]
  theme: DeckTheme
  hasHall: boolean
}) {
  const { index, step } = show
  // Date.now is handed over uncalled, so React takes its value for the first render and not again
  // on later ones.
  const [began, setBegan] = useState(Date.now)
  const [now, setNow] = useState(Date.now)
  // Size of the notes in pixels; the buttons move it by 2 and keep it from 12 to 48.
  const [size, setSize] = useState(20)
  useEffect(() => {
    // Reads the clock afresh instead of adding a second, so late ticks add up to no error.
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  // Starting again sets began later than the last tick's now; the negative difference is shown as
  // 0 until the next tick. 3725 seconds read 01:02:05.
  const seconds = Math.max(0, Math.floor((now - began) / 1000))
  // PresentationMode returns early when there is no slide at index, which the ! relies on. On the
  // last slide next is undefined.
  const [slide, next] = [slides[index]!, slides[index + 1]]
  const dark = 'text-white hover:bg-white/15 hover:text-white'
  return (
    <div className="flex size-full flex-col gap-4 bg-neutral-950 p-4">
      <header className="flex items-center gap-3 text-lg tabular-nums">
        <span>
          {two(Math.floor(seconds / 3600))}:{two(Math.floor(seconds / 60) % 60)}:{two(seconds % 60)}
        </span>
        <IconButton
          icon={RotateCcw}
          label="Start the time again"
          className={dark}
          onClick={() => setBegan(Date.now())}
        />
        <span className="text-white/60">
          {new Date(now).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })}
        </span>
        <span className="flex-1 text-center text-sm text-white/60">
          {hasHall
            ? 'Move the other window to the projector and double-click it.'
            : 'The window for the slides was blocked. Allow it, then press P twice.'}
        </span>
        <IconButton icon={ChevronLeft} label="Previous" className={dark} onClick={show.previous} />
        <span>
          {index + 1} / {slides.length}
        </span>
        <IconButton icon={ChevronRight} label="Next" className={dark} onClick={show.next} />
      </header>
      <div className="grid min-h-0 flex-1 grid-cols-[1.6fr_1fr] gap-4">
        <div data-screen className="relative min-h-0 overflow-hidden rounded-xl bg-black">
          <ShownSlide slide={slide} step={step} />
          <ShowTools show={show} slide={slide} step={step} />
        </div>
        <div className="flex min-h-0 flex-col gap-4">
          <section
            aria-label="Next slide"
            className="aspect-video shrink-0 overflow-hidden rounded-xl bg-black"
          >
            {next ? (
              <ShownSlide slide={next} step={1e6} />
            ) : (
              <p className="grid size-full place-items-center text-white/50">The last slide</p>
            )}
          </section>
          <section
            aria-label="Notes"
            className="flex min-h-0 flex-1 flex-col rounded-xl bg-neutral-900"
          >
            <div className="flex justify-end px-2 pt-2">
              <IconButton
                icon={Minus}
                label="Smaller"
                className={dark}
                onClick={() => setSize(Math.max(12, size - 2))}
              />
              <IconButton
                icon={Plus}
                label="Larger"
                className={dark}
                onClick={() => setSize(Math.min(48, size + 2))}
              />
            </div>
            <p
              dir="auto"
              className="min-h-0 flex-1 overflow-y-auto whitespace-pre-wrap px-5 pb-5"
              style={{ fontSize: size, lineHeight: 1.5 }}
            >
              {slide.notes || <span className="text-white/40">No notes for this slide.</span>}
            </p>
          </section>
        </div>
      </div>
    </div>
  )
}
