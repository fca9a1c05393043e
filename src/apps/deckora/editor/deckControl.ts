/*
 * Makes the one object through which the editor changes an open deck. Its methods ask `lists()`
 * for the current slides when they run, and hand changes on either to the stage, for single
 * elements, or to the list of slides. Selection, entered group and the element being written in
 * are shared state that belongs to the slide in front, so methods that change slides or take
 * elements away also clear what no longer holds. What was just added, grouped or freed is selected
 * in a microtask, after the change was handed over.
 */
import { createContext } from 'react'
import type { KeptChange } from '#core/live/keptChange.ts'
import type { ChangeOptions, Step } from '#core/live/keptList.ts'
import type { StageControl } from '#core/stage/stage.ts'
import { openValue, type Value } from '#core/stage/value.ts'
import { useRequired } from '#core/ui/useRequired.ts'
import { placesAt } from '#lib/databases/sheetChange.ts'
import { partName, readPart } from '#lib/jsonParts.ts'
import { type Alignment, aligned } from '#lib/shapes/alignment.ts'
import { boundsOf, type Point } from '#lib/shapes/box.ts'
import { heightForText, refitted } from '../model/fitText.ts'
import {
  childrenOf,
  type NewElement,
  placed,
  type SlideElement,
  type SlidePlan,
  slideHeight,
  slideWidth,
  standingIn,
} from '../model/slide.ts'
import { type DeckTheme, defaultTheme, rethemed } from '../model/theme.ts'
import type { Deck, DeckChange } from '../records/decks.ts'
import { newSlide, type Slide } from '../records/slides.ts'
import { withChildren } from './stageElements.ts'

/** What the editor knows of its deck at this moment. */
export interface DeckLists {
  deck: Deck
  theme: DeckTheme
  slides: readonly Slide[]
  /** The one in front. */
  slide: Slide | undefined
  /**
   * Callers ask this before a change, as the clipboard does before a cut or a paste; the methods
   * of the control don't look at it.
   */
  canEdit: boolean
  changeSlides: (change: KeptChange<Slide>, options?: ChangeOptions) => Step
  changeDeck: (change: DeckChange) => Step
}

export interface EditedElement {
  id: string
  at?: Point
  /** It was just put there, with a text that only holds the place. */
  isNew?: boolean
}

/** Where somebody writes. They may be taken to another slide, or a colleague delete it, before the words are stored. */
export interface WrittenPlace {
  /** As it was last seen. */
  slide: Slide
  /**
   * Set for an element inside a group: the words are then stored by a path through that group's
   * children.
   */
  groupId: string | undefined
}

/** An open deck, and all that can be done there. The same object while it is open. */
export interface DeckControl {
  lists: () => DeckLists
  stage: StageControl<SlideElement>
  slideId: Value<string | undefined>
  /** The element that is being written in. */
  edited: Value<EditedElement | undefined>
  /** The group whose elements are taken one by one. */
  group: Value<string | undefined>
  index: () => number
  goTo: (index: number) => void
  /** Gives a slide new elements as one change. */
  setElements: (elements: readonly SlideElement[], slideId?: string) => void
  /** Puts elements on top and selects them. */
  add: (elements: readonly NewElement[]) => string[]
  /** A few top-level values of one element, also of one in the entered group. */
  update: (id: string, patch: Partial<SlideElement>) => void
  /** The same for all that is selected; `style` and `content` are added to what there is. */
  updateSelected: (patch: (element: SlideElement) => Partial<SlideElement>) => void
  write: (
    place: WrittenPlace,
    element: SlideElement,
    content: Record<string, unknown>,
    seen?: Record<string, unknown>,
  ) => void
  removeSelected: () => void
  reorder: (to: 'front' | 'back' | 'forward' | 'backward') => void
  groupSelected: () => void
  ungroup: () => void
  align: (kind: Alignment) => void
  addSlides: (plans: readonly SlidePlan[], index: number) => void
  copySlide: (id: string) => void
  removeSlides: (ids: readonly string[]) => void
  moveSlide: (from: number, to: number) => void
  changeSlide: (fields: Partial<Slide>, id?: string) => void
  setTheme: (theme: DeckTheme) => void
}

export const DeckContext = createContext<DeckControl | undefined>(undefined)
export const useDeck = (): DeckControl =>
  useRequired(DeckContext, 'useDeckoraCtx must be used within <DeckoraProvider>')

/** What lies above goes up, and what lies below goes down, each as a whole. */
function reordered(
  elements: readonly SlideElement[],
  ids: ReadonlySet<string>,
  to: 'front' | 'back' | 'forward' | 'backward',
): readonly SlideElement[] {
  // Both parts keep their inner order. The end of the list is the front, so `front` puts the
  // chosen ones last.
  const [own, others] = [
    elements.filter(({ id }) => ids.has(id)),
    elements.filter(({ id }) => !ids.has(id)),
  ]
  if (to === 'front') return [...others, ...own]
  if (to === 'back') return [...own, ...others]
  const next = [...elements]
  const step = to === 'forward' ? 1 : -1
  const order = next.map((_, i) => i)
  // The walk begins at the side they move to, so that neighbours go together. With a, b, c, d and
  // b, c going forward, c passes d first, then b does: a, d, b, c. From the other side b would be
  // held up by c and stay behind.
  for (const i of step > 0 ? order.toReversed() : order) {
    const [one, other] = [next[i]!, next[i + step]]
    // At the edge there is no neighbour to pass, and one that is chosen too is not passed: chosen
    // elements never change places among themselves.
    if (!ids.has(one.id) || !other || ids.has(other.id)) continue
    next[i] = other
    next[i + step] = one
  }
  return next
}

export function openDeckControl(
  stage: StageControl<SlideElement>,
  lists: () => DeckLists,
  slideId: Value<string | undefined>,
  group: Value<string | undefined>,
): DeckControl {
  const edited = openValue<EditedElement | undefined>(undefined)
  // Writing ends as soon as its element is no longer selected.
  stage.selected.subscribe(() => {
    const now = edited.get()
    if (now && !stage.selected.get().has(now.id)) edited.set(undefined)
  })
  const index = () => lists().slides.findIndex(({ id }) => id === lists().slide?.id)
  const goTo = (to: number) => {
    const { slides } = lists()
    // A number beyond either end means the slide at that end: of five slides, 9 gives the last and
    // -1 the first. An empty deck gives none, and nothing happens.
    const next = slides[Math.min(slides.length - 1, Math.max(0, to))]
    if (!next || next.id === slideId.get()) return
    // These belong to the slide that is left, and are cleared before another comes to the front.
    stage.select([])
    group.set(undefined)
    edited.set(undefined)
    slideId.set(next.id)
  }
  // Without an id it is the slide in front, and with no such slide nothing is changed. Only the
  // given fields go into the change.
  const changeSlide: DeckControl['changeSlide'] = (fields, id = lists().slide?.id) => {
    if (id) lists().changeSlides({ changed: new Map([[id, fields]]) })
  }
  const setElements: DeckControl['setElements'] = (elements, id) => changeSlide({ elements }, id)
  const elementsNow = () => lists().slide?.elements ?? []
  const add: DeckControl['add'] = (elements) => {
    const added = placed(elements)
    // New elements go on the slide itself. While a group is entered the stage offers that group's
    // children, so it has to be left before the new ones can be selected.
    group.set(undefined)
    setElements([...elementsNow(), ...added])
    const ids = added.map(({ id }) => id)
    // They stand on the stage once the slide has them.
    queueMicrotask(() => stage.select(ids))
    return ids
  }
  const updateSelected: DeckControl['updateSelected'] = (patch) => {
    // One map for the whole selection, so that it is a single change on the stage.
    const changed = stage.selection().map((element) => [element.id, patch(element)] as const)
    stage.change(new Map(changed))
  }
  const addSlides: DeckControl['addSlides'] = (plans, at) => {
    const { slides, deck, changeSlides } = lists()
    // Where `placesAt` also gives new positions for slides that are there already, these go into
    // the same change as the new slides, so that the order is never stored by halves.
    const { places, positions } = placesAt(slides, at, plans.length)
    const added = plans.map(({ elements, background, notes, transition }, i) =>
      newSlide(deck.id, places[i]!, {
        elements: placed(elements),
        background: background ?? null,
        notes: notes ?? '',
        transition: transition ?? 'none',
      }),
    )
    const moved = positions && [...positions].map(([id, position]) => [id, { position }] as const)
    changeSlides({ added, ...(moved && { changed: new Map(moved) }) })
    stage.select([])
    group.set(undefined)
    // The first of the new slides comes to the front; without plans the present one stays.
    if (added[0]) slideId.set(added[0].id)
  }

  return {
    lists,
    stage,
    slideId,
    edited,
    group,
    index,
    goTo,
    setElements,
    add,
    update: (id, patch) => stage.change(new Map([[id, patch as Record<string, unknown>]])),
    updateSelected,
    write({ slide, groupId }, element, content, seen) {
      // The path names elements by id, not by their number in the list. For an element e in a
      // group g it is elements, g, content, children, e; for one on the slide itself just
      // elements, e.
      const around = ['elements', groupId ?? element.id]
      const at = groupId ? [...around, 'content', 'children', element.id] : around
      // The element, and the group around it, as they were when last seen. They go along as `seen`
      // below. Outside a group both paths are the same and leave one entry.
      const items = [around, at].map((path) => [partName(...path), readPart(slide, path)])
      const fields = (values: Record<string, unknown>) =>
        Object.fromEntries(
          Object.entries(values).map(([key, value]) => [partName(...at, 'content', key), value]),
        )
      // Only new words can call for another letter size. A change of other content leaves size and
      // height alone.
      const fit = typeof content.text === 'string' ? refitted(element, content.text) : undefined
      // What was laid out to fit keeps its place; a text of one's own grows with its words.
      const height =
        typeof content.text === 'string' && !element.content.slot
          ? heightForText(element, content.text)
          : undefined
      // Each value goes under its own path, so the change names just these parts and not the
      // slide's whole list of elements. A height or size that wasn't worked out is left out,
      // rather than stored as undefined.
      const changed = {
        ...(height && { [partName(...at, 'height')]: height }),
        ...fields({ ...content, ...(fit && { fullSize: fit.fullSize }) }),
        ...(fit && { [partName(...at, 'style', 'fontSize')]: fit.fontSize }),
      }
      lists().changeSlides(
        { changed: new Map([[slide.id, changed]]) },
        { seen: new Map([[slide.id, { ...Object.fromEntries(items), ...fields(seen ?? {}) }]]) },
      )
    },
    removeSelected() {
      const ids = stage.selected.get()
      const { slide } = lists()
      if (!slide || !ids.size) return
      const entered = group.get()
      // Inside a group only its children are taken out. The group is then fitted to those that are
      // left, and goes itself when none is.
      const elements = entered
        ? slide.elements.flatMap((element) => {
            if (element.id !== entered) return [element]
            const left = childrenOf(element).filter(({ id }) => !ids.has(id))
            return left.length ? [withChildren(element, left)] : []
          })
        : slide.elements.filter(({ id }) => !ids.has(id))
      stage.select([])
      // The entered group may have gone with its last child, and can't stay entered then.
      if (!elements.some(({ id }) => id === entered)) group.set(undefined)
      setElements(elements)
    },
    reorder(to) {
      const [ids, entered] = [stage.selected.get(), group.get()]
      const elements = elementsNow()
      // In an entered group the children change their order among themselves; the group keeps its
      // place on the slide.
      setElements(
        entered
          ? elements.map((element) =>
              element.id === entered
                ? withChildren(element, reordered(childrenOf(element), ids, to))
                : element,
            )
          : reordered(elements, ids, to),
      )
    },
    groupSelected() {
      const ids = stage.selected.get()
      const elements = elementsNow()
      // Connectors stay on the slide: their place follows from the two elements they join, and
      // they have no box to count in the bounds.
      const own = elements.filter(({ id, type }) => ids.has(id) && type !== 'connector')
      const bounds = boundsOf(own)
      // A group needs two elements at least, and none is made while another group is entered.
      if (own.length < 2 || !bounds || group.get()) return
      // The children are moved by this same rounded corner, so nothing shifts: with bounds at
      // 100.4 the group stands at 100 and the child at 0.4 within it.
      const x = Math.round(bounds.x)
      const y = Math.round(bounds.y)
      const made: SlideElement = {
        id: crypto.randomUUID(),
        type: 'group',
        x,
        y,
        width: Math.round(bounds.width),
        height: Math.round(bounds.height),
        rotation: 0,
        locked: false,
        content: { children: own.map((each) => ({ ...each, x: each.x - x, y: each.y - y })) },
        style: {},
      }
      // `own` has the order of the slide, so its last is the topmost, and the group takes that
      // place. Of a, b, c, d with a and c chosen, b, the group and d are left.
      const top = elements.lastIndexOf(own.at(-1)!)
      const inGroup = new Set(own)
      setElements(
        elements.flatMap((each, i) => (i === top ? [made] : inGroup.has(each) ? [] : [each])),
      )
      queueMicrotask(() => stage.select([made.id]))
    },
    ungroup() {
      const ids = stage.selected.get()
      const freed: string[] = []
      // Children come out where their group was in the order, with `standingIn` working out their
      // place on the slide. Other selected elements stay as they are.
      const elements = elementsNow().flatMap((element) => {
        if (!ids.has(element.id) || element.type !== 'group') return [element]
        return childrenOf(element).map((child) => {
          freed.push(child.id)
          return standingIn(element, child)
        })
      })
      // Nothing came free, so nothing is stored; a selected group without children stays too.
      if (!freed.length) return
      group.set(undefined)
      setElements(elements)
      queueMicrotask(() => stage.select(freed))
    },
    align(kind) {
      const selection = stage.selection().filter(({ type }) => type !== 'connector')
      // One alone goes by the slide.
      const slide = { id: '', x: 0, y: 0, width: slideWidth, height: slideHeight }
      const places = aligned(kind, selection.length === 1 ? [...selection, slide] : selection)
      // The slide took part only as something to align with. Its entry goes before the change,
      // which is for elements.
      places.delete('')
      stage.change(places)
    },
    addSlides,
    copySlide(id) {
      const { slides } = lists()
      const at = slides.findIndex((slide) => slide.id === id)
      // A slide has the fields of a plan, so it can be given as one. An unknown id finds no slide
      // and adds nothing.
      if (slides[at]) addSlides([slides[at]], at + 1)
    },
    removeSlides(ids) {
      const { slides, changeSlides } = lists()
      const gone = new Set(ids)
      const left = slides.filter(({ id }) => !gone.has(id))
      // A deck keeps at least one slide, and ids that match none change nothing.
      if (!left.length || left.length === slides.length) return
      const at = index()
      // The next slide that stays comes to the front, or the last one left. Of a, b, c, d with c
      // in front, removing c and d leads to b. This is worked out while the removed slides are
      // still in the list.
      const next = slides.slice(at).find(({ id }) => !gone.has(id)) ?? left.at(-1)!
      stage.select([])
      group.set(undefined)
      slideId.set(next.id)
      changeSlides({ removed: ids })
    },
    moveSlide(from, to) {
      const { slides, changeSlides } = lists()
      const moved = slides[from]
      if (!moved || from === to) return
      const others = slides.toSpliced(from, 1)
      // `to` counts in the list without the moved slide: taking a from a, b, c leaves b, c, and 2
      // is the place after c.
      const { places, positions } = placesAt(others, to, 1)
      const changed = new Map(
        [...(positions ?? [])].map(([id, position]) => [id, { position }] as const),
      )
      // The moved slide's own position is set last, beside those of others that had to make room.
      changeSlides({ changed: changed.set(moved.id, { position: places[0]! }) })
    },
    changeSlide,
    setTheme(next) {
      const { theme, slides, changeSlides, changeDeck } = lists()
      // All slides are worked out before the deck gets its new theme, because `rethemed` needs the
      // old one to compare with.
      const changed = slides.map((slide) => {
        const { elements, background } = rethemed(slide, theme, next)
        return [slide.id, { elements, background }] as const
      })
      changeDeck({ theme: next as unknown as Deck['theme'] })
      changeSlides({ changed: new Map(changed) })
    },
  }
}

/** Something drawn in the usual colours, in those of a deck. */
export const inTheme = (plan: SlidePlan, theme: DeckTheme): SlidePlan => {
  // Plans are drawn in the default theme, so that is the one to change from. A missing background
  // goes in as null.
  const { elements, background } = rethemed(
    { elements: plan.elements as readonly SlideElement[], background: plan.background ?? null },
    defaultTheme,
    theme,
  )
  return { ...plan, elements, background }
}
