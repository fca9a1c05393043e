/*
 * Holds the state of a running show and turns keys into changes of it. A key goes from the window
 * listener or a caller to press, through the pure afterKey to take, which either exits or reports
 * a new index and stores the state. The callbacks read a ref instead of their closure, so they see
 * the newest state. When the slides change, the index is moved during rendering to keep the same
 * slide in front.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { openValue } from '#core/stage/value.ts'
import type { Slide } from '../records/slides.ts'
import { buildSteps } from './buildSteps.ts'

export type ShowTool = 'draw' | 'spotlight' | 'zoom' | undefined
export interface ShowStroke {
  color: string
  /** In parts of the slide. */
  points: readonly (readonly [x: number, y: number])[]
}

interface ShowState {
  index: number
  /**
   * How many build steps of the slide have been taken; 0 is before the first.
   */
  step: number
  /**
   * Positive forwards, negative backwards. A jump stores the whole distance, so it can be more
   * than 1.
   */
  direction: number
  isPresenting: boolean
  blanking?: 'black' | 'white'
  isHelpOpen: boolean
  /** The digits typed so far, while somebody names a slide. */
  jump?: string
  tool: ShowTool
  spotSize: number
  /**
   * Keyed by slide id, so strokes stay with a slide that moves.
   */
  strokes: Readonly<Record<string, readonly ShowStroke[]>>
}

interface ShowOptions {
  slides: readonly Pick<Slide, 'id' | 'elements'>[]
  index: number
  onIndexChange: (index: number) => void
  exit: () => void
}

const within = (value: number, least: number, most: number) =>
  Math.min(most, Math.max(least, value))

type PressedKey = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'ctrlKey' | 'metaKey'>

/** The state after a key, and whether the browser's own answer to it is held back. */
export function afterKey(
  state: ShowState,
  { key, shiftKey, ctrlKey, metaKey }: PressedKey,
  slides: ShowOptions['slides'],
): { next: ShowState | 'exit'; isHeld?: boolean } {
  const { tool, jump, isHelpOpen, blanking, index } = state
  // Escape undoes one thing at a time: a number being typed, then help, then spotlight or zoom.
  // With none of these left it ends the show.
  if (key === 'Escape') {
    if (jump !== undefined) return { next: { ...state, jump: undefined } }
    if (isHelpOpen) return { next: { ...state, isHelpOpen: false } }
    if (tool === 'spotlight' || tool === 'zoom') return { next: { ...state, tool: undefined } }
    return { next: 'exit' }
  }
  // With help open the key is used up by closing it: an arrow leaves the slide where it is.
  if (isHelpOpen) return { next: { ...state, isHelpOpen: false } }
  // Read for s and z alone, so Ctrl+S or Cmd+Z switches no tool.
  const plain = !ctrlKey && !metaKey
  const toggled = (wanted: ShowTool) => ({
    next: { ...state, tool: tool === wanted ? undefined : wanted },
  })
  const blanked = (wanted: 'black' | 'white') => ({
    next: { ...state, blanking: blanking === wanted ? undefined : wanted },
  })
  switch (key) {
    case 'ArrowRight':
    case ' ':
    case 'PageDown':
      return { next: goOn(state, slides), isHeld: true }
    case 'ArrowLeft':
    case 'PageUp':
      return { next: goBack(state, slides), isHeld: true }
    case 'P':
    case 'p':
      return { next: { ...state, isPresenting: !state.isPresenting } }
    case 'B':
    case 'b':
      return blanked('black')
    case 'W':
    case 'w':
      return blanked('white')
    case 'D':
    case 'd':
      return toggled('draw')
    case 's':
      return plain ? toggled('spotlight') : { next: state }
    case 'z':
      return plain ? toggled('zoom') : { next: state }
    case '?':
      return { next: { ...state, isHelpOpen: true } }
    case '/':
      return { next: shiftKey ? { ...state, isHelpOpen: true } : state }
    case 'ArrowUp':
    case 'ArrowDown': {
      if (tool !== 'spotlight') return { next: state }
      const by = key === 'ArrowUp' ? 20 : -20
      return { next: { ...state, spotSize: within(state.spotSize + by, 60, 400) }, isHeld: true }
    }
    case 'E':
    case 'e': {
      const { [slides[index]?.id ?? '']: _, ...strokes } = state.strokes
      return { next: { ...state, strokes } }
    }
    case 'J':
    case 'j':
      return { next: { ...state, jump: '' } }
    case 'Enter': {
      if (jump === undefined) return { next: state }
      const to = Number.parseInt(jump, 10)
      // An empty jump parses to NaN, which fails both comparisons, so Enter then just closes the
      // prompt, as it does for 99 in a deck of 15.
      const isThere = to >= 1 && to <= slides.length
      const next = { ...state, jump: undefined }
      return {
        next: isThere ? { ...next, index: to - 1, step: 0, direction: to - 1 - index } : next,
        isHeld: true,
      }
    }
    default:
      if (jump === undefined || !/^\d$/.test(key)) return { next: state }
      return { next: { ...state, jump: (jump + key).slice(0, 5) }, isHeld: true }
  }
}

function goOn(state: ShowState, slides: ShowOptions['slides']): ShowState {
  const { index, step } = state
  // A slide with three steps takes three presses, from step 0 to 3, and the fourth goes to the
  // next slide. At the end of the last slide the state stays as it is.
  if (step < buildSteps(slides[index]?.elements ?? []).length) return { ...state, step: step + 1 }
  if (index >= slides.length - 1) return state
  return { ...state, index: index + 1, step: 0, direction: 1 }
}

/** Back to a slide as it was left: whole. */
function goBack(state: ShowState, slides: ShowOptions['slides']): ShowState {
  const { index, step } = state
  if (step > 0) return { ...state, step: step - 1 }
  if (index === 0) return state
  // As many steps as that slide has, so it appears with its build finished, and further presses
  // back undo it step by step.
  const before = buildSteps(slides[index - 1]?.elements ?? []).length
  return { ...state, index: index - 1, step: before, direction: -1 }
}

type Named = readonly { id: string }[]

/** Where the slide in front stands once colleagues have added, moved or removed others; the one after it when it is gone. */
export function placeNow(before: Named, now: Named, index: number): number {
  // Looks up the slide at index and those after it in the new list, with -1 for what is gone, and
  // takes the first one found. If none is left it is the last slide, or 0 for an empty list.
  const places = before.slice(index).map(({ id }) => now.findIndex((slide) => slide.id === id))
  return places.find((at) => at >= 0) ?? Math.max(0, now.length - 1)
}

/** Where a show is, and what its keys do. */
export function useShow({ slides, index, onIndexChange, exit }: ShowOptions) {
  const [state, setState] = useState<ShowState>({
    index,
    step: 0,
    direction: 1,
    isPresenting: false,
    isHelpOpen: false,
    tool: undefined,
    spotSize: 180,
    strokes: {},
  })
  /** Where whoever speaks points, in units of the slide. */
  const [pointer] = useState(() => openValue({ x: -1000, y: -1000 }))
  const [known, setKnown] = useState(slides)
  // Setting state during rendering makes React render again before the old index is shown over the
  // new slides. Storing the new list in known ends the repetition.
  if (slides !== known) {
    setKnown(slides)
    const at = placeNow(known, slides, state.index)
    if (at !== state.index) setState({ ...state, index: at })
  }
  const latest = useRef({ slides, onIndexChange, exit, state })
  latest.current = { slides, onIndexChange, exit, state }
  const take = useCallback((next: ShowState | 'exit') => {
    const now = latest.current
    if (next === 'exit') return now.exit()
    if (next.index !== now.state.index) now.onIndexChange(next.index)
    // The next key may come before anything is drawn.
    latest.current = { ...now, state: next }
    setState(next)
  }, [])
  const press = useCallback(
    (event: string | PressedKey) => {
      const key =
        typeof event === 'string'
          ? { key: event, shiftKey: false, ctrlKey: false, metaKey: false }
          : event
      const { next, isHeld } = afterKey(latest.current.state, key, latest.current.slides)
      take(next)
      return isHeld
    },
    [take],
  )
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      // Nothing behind the show hears of it.
      event.stopImmediatePropagation()
      if (press(event) || event.key === 'Escape') event.preventDefault()
    }
    // Capturing on the window comes before listeners further in. Keys pressed in the hall window
    // are dispatched again on this window and arrive here too.
    addEventListener('keydown', follow, true)
    return () => removeEventListener('keydown', follow, true)
  }, [press])
  // togglePresenter must keep its identity between renders: the effect that opens the hall window
  // depends on it, and a new function each time would close and reopen that window.
  return {
    ...state,
    pointer,
    press,
    next: () => press('ArrowRight'),
    previous: () => press('ArrowLeft'),
    // Takes an index counted from 0 and starts that slide at its first state. An index without a
    // slide makes PresentationMode exit.
    goTo: (to: number) =>
      take({
        ...latest.current.state,
        index: to,
        step: 0,
        direction: to - latest.current.state.index,
      }),
    togglePresenter: useCallback(
      (isPresenting: boolean) => take({ ...latest.current.state, isPresenting }),
      [take],
    ),
    addStroke(slideId: string, stroke: ShowStroke) {
      const { strokes } = latest.current.state
      const own = [...(strokes[slideId] ?? []), stroke]
      take({ ...latest.current.state, strokes: { ...strokes, [slideId]: own } })
    },
  }
}

export type Show = ReturnType<typeof useShow>
