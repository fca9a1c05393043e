import { readText } from '#lib/read.ts'
import { type SlideLayout, slideLayouts } from '../model/layouts.ts'
import { type NewElement, placed, type SlideElement } from '../model/slide.ts'
import { type DeckControl, inTheme } from './deckControl.ts'

const textOf = ({ content }: Pick<SlideElement, 'content'>) => readText(content.text, '')

/** What a layout put there by itself, and nobody touched since. */
const keyOf = (element: NewElement) => {
  const { type, x, y, width, height } = element
  return [type, x, y, width, height, textOf(element)].join(' ')
}
const untouched = new Set(slideLayouts.flatMap(({ elements }) => elements.map(keyOf)))

/** Not the drawings of an arrangement before, nor the words that it came with. */
const isOwnWork = (element: SlideElement) =>
  element.type !== 'placeholder' &&
  !readText(element.content.slot, '').endsWith('.decor') &&
  !untouched.has(keyOf(element))

/** Arranges the slide in front as a layout has it. Its own texts and pictures take the places of the layout's. */
export function applyLayout(deck: DeckControl, { elements }: SlideLayout): void {
  const { slide, theme } = deck.lists()
  if (!slide) return
  const left = slide.elements.filter(isOwnWork)
  const plan = inTheme({ elements }, theme)
  const fresh = placed(plan.elements).map((place): SlideElement => {
    const wanted = place.type === 'placeholder' ? 'image' : place.type
    // A shape is part of an arrangement, and not what is arranged.
    const at = place.type === 'shape' ? -1 : left.findIndex(({ type }) => type === wanted)
    const own = left[at]
    if (!own) return place
    left.splice(at, 1)
    const { x, y, width, height } = place
    const style = own.type === 'text' ? { ...own.style, ...place.style } : own.style
    return { ...own, x, y, width, height, rotation: 0, style }
  })
  deck.stage.select([])
  deck.setElements([...fresh, ...left])
}
