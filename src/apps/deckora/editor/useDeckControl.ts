/*
 * Ties the stored slides of a deck to a stage on which one of them is edited. The id of the slide
 * and the open group are values made once; from that id and the rows of the list comes the current
 * slide, whose elements go to the stage as `shown`. What is changed there comes back through
 * `onChange`, is merged into the slide's own elements and goes to the control's `setElements`.
 * Stage and control hold on to functions that run after a render, so these read lists and means
 * through `latest`, which each render refreshes.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useKeptList } from '#core/live/useKeptList.ts'
import type { StageControl, Tool } from '#core/stage/stage.ts'
import { useStageView } from '#core/stage/stageView.ts'
import { useStage } from '#core/stage/useStage.ts'
import { openValue, useValue } from '#core/stage/value.ts'
import { readNumber, readText } from '#lib/read.ts'
import { isWithin } from '#lib/shapes/box.ts'
import { connectorWay } from '../elements/connectors.tsx'
import { heightForText } from '../model/fitText.ts'
import { placed, type SlideElement, standingById } from '../model/slide.ts'
import { completeTheme } from '../model/theme.ts'
import { useDeckora } from '../parts/useDeckora.ts'
import { type Deck, useDecks } from '../records/decks.ts'
import { keptSlides } from '../records/slides.ts'
import { type DeckControl, type DeckLists, openDeckControl } from './deckControl.ts'
import { keepSame, resizedChildren, stageElements, withStageChange } from './stageElements.ts'

/** What is written in as soon as it is opened. */
const written = new Set(['text', 'code', 'table', 'shape'])

let ruler: SVGPathElement | undefined
/** Whether a point lies on a line, or near it. */
function isOnPath(d: string, at: { x: number; y: number }, reach: number): boolean {
  // One path, never put into the document, serves for every test and is made on the first one.
  ruler ??= document.createElementNS('http://www.w3.org/2000/svg', 'path')
  ruler.setAttribute('d', d)
  const length = ruler.getTotalLength()
  // A way 20 long is tried at 0, 6, 12 and 18. The gaps do no harm as long as `reach` is larger
  // than the step; the caller below never passes less than 8.
  for (let along = 0; along <= length; along += 6) {
    const { x, y } = ruler.getPointAtLength(along)
    if (Math.hypot(x - at.x, y - at.y) <= reach) return true
  }
  return false
}

interface EditorMeans {
  /** A tool in hand other than selecting. */
  tool: () => Tool | undefined
  onPlaceholder: (element: SlideElement) => void
}

/** Opens a deck for its editor: its slides, the stage on which one of them stands, and all that is done there. */
export function useDeckControl(deck: Deck, first: string | undefined, means: EditorMeans) {
  const { canEdit: mayEdit } = useDeckora()
  const { updateDeck } = useDecks()
  const list = useKeptList(keptSlides, deck.id)
  const place = `deckora slide ${deck.id}`
  // A slide that is asked for wins over the one remembered in this tab. `getItem` gives null when
  // nothing is stored, and the last step makes that undefined, which the effect below tests for.
  const [slideId] = useState(() =>
    openValue<string | undefined>(first ?? sessionStorage.getItem(place) ?? undefined),
  )
  const [group] = useState(() => openValue<string | undefined>(undefined))
  const [same] = useState(keepSame)
  const current = useValue(slideId)
  const groupId = useValue(group)
  // Whoever stands on a slide that a colleague deletes goes on with the one that took its place.
  const lastIndex = useRef(0)
  const found = list.rows.findIndex(({ id }) => id === current)
  if (found >= 0) lastIndex.current = found
  // If the last of three slides goes, `lastIndex` is 2 and two rows are left, so the row at 1 is
  // taken. An empty list gives index -1 and thus no slide.
  const stored = list.rows[found >= 0 ? found : Math.min(lastIndex.current, list.rows.length - 1)]
  const storedId = stored?.id
  useEffect(() => {
    if (!storedId) return
    // Slides that colleagues put before the first one don't take its place.
    if (slideId.get() === undefined) slideId.set(storedId)
    // A reload in the middle of a talk goes on here.
    sessionStorage.setItem(place, storedId)
  }, [storedId, slideId, place])
  const elements = same(stored?.elements ?? [])
  const slide = useMemo(() => stored && { ...stored, elements }, [stored, elements])
  const canEdit = mayEdit && !deck.deleted_at
  const theme = useMemo(() => completeTheme(deck.theme), [deck.theme])
  const lists: DeckLists = {
    deck,
    theme,
    slides: list.rows,
    slide,
    canEdit,
    changeSlides: list.change,
    changeDeck: (change) => updateDeck(deck.id, change),
  }
  const latest = useRef({ lists, means })
  latest.current = { lists, means }
  // The control needs the stage and the stage's callbacks need the control, so they reach it
  // through this ref, filled before the render ends.
  const control = useRef<DeckControl>(undefined)
  const view = useStageView({ limits: { least: 0.05, most: 4 } })
  const shown = useMemo(() => stageElements(elements, groupId), [elements, groupId])
  const stage: StageControl<SlideElement> = useStage<SlideElement>(view, {
    elements: shown,
    mayEdit: canEdit,
    onChange(change) {
      const { slide: now } = latest.current.lists
      if (now) control.current!.setElements(withStageChange(now.elements, group.get(), change))
    },
    isLocked: ({ locked, type }) => locked || type === 'connector',
    isHit(element, at, reach) {
      if (element.type !== 'connector') return isWithin(element, at)
      const byId = standingById(stage.options().elements)
      const [source, target] = [element.content.sourceId, element.content.targetId].map((id) =>
        byId.get(readText(id, '')),
      )
      if (!source || !target) return false
      const width = readNumber(element.style.strokeWidth, 2)
      const near = Math.max(reach, Math.max(width + 12, 16) / 2)
      return isOnPath(connectorWay(element, source, target).d, at, near)
    },
    copiesOf: (some) => placed(some),
    // Shift turns the habit round: pictures keep their proportions unless it is held, all else
    // only while it is held.
    keepsAspect: ({ type }, event) => event.shiftKey !== (type === 'image'),
    resized(element, box) {
      if (element.type === 'group') return resizedChildren(element, box)
      // Words that stood in their box go on doing so.
      const height = heightForText({ ...element, ...box })
      // The box stays as it was dragged if no height comes back for the new box, or if one already
      // did for the old.
      if (!height || heightForText(element)) return {}
      // When the upper edge was moved, the lower one must stay. A box at y 100, 50 high, that
      // needs 80 goes to y 70, and its lower edge is still at 150.
      return box.y === element.y ? { height } : { height, y: box.y + box.height - height }
    },
    // A getter, so that the tool is the one in hand when it is asked for, not the one at the last
    // render.
    get tool() {
      return latest.current.means.tool()
    },
    onOpen(element, event) {
      const { type, id } = element
      if (!canEdit) return
      if (type === 'placeholder') latest.current.means.onPlaceholder(element)
      else if (type === 'group' && !group.get()) {
        group.set(id)
        stage.select([])
      } else if (written.has(type)) {
        stage.select([id])
        // Opening by key brings no event, and then there is no point to hand on.
        const at = event && { x: event.clientX, y: event.clientY }
        control.current!.edited.set({ id, at })
      }
    },
  })
  // This runs once, so the control gets a function for the lists; the lists themselves would stay
  // those of the first render.
  const [opened] = useState(() =>
    openDeckControl(stage, () => latest.current.lists, slideId, group),
  )
  control.current = opened
  return { control: opened, list, lists, shown }
}
