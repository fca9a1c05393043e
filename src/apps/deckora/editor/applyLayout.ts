import { readText } from '#lib/read.ts'
import type { SlideLayout } from '../model/layouts.ts'
import { placed, type SlideElement } from '../model/slide.ts'
import { type DeckControl, inTheme } from './deckControl.ts'

const textOf = ({ content }: Pick<SlideElement, 'content'>) => readText(content.text, '')

/** Arranges the slide in front as a layout has it. Its own texts and pictures take the places of the layout's. */
export function applyLayout(deck: DeckControl, { elements }: SlideLayout): void {
  const { slide, theme } = deck.lists()
  if (!slide) return
  const left = [...slide.elements]
  const plan = inTheme({ elements }, theme)
  const fresh = placed(plan.elements).map((place): SlideElement => {
    const fits = ({ type }: SlideElement) =>
      place.type === 'placeholder'
        ? type === 'image' || type === 'placeholder'
        : type === place.type
    // A drawn shape is part of the old arrangement, unless somebody wrote in it.
    const at = place.type === 'shape' ? -1 : left.findIndex(fits)
    const own = left[at]
    if (!own) return place
    left.splice(at, 1)
    const { x, y, width, height } = place
    const style = own.type === 'text' ? { ...own.style, ...place.style } : own.style
    return { ...own, x, y, width, height, rotation: 0, style }
  })
  const isOwnWork = (element: SlideElement) =>
    element.type !== 'placeholder' && (element.type !== 'shape' || textOf(element) !== '')
  deck.stage.select([])
  deck.setElements([...fresh, ...left.filter(isOwnWork)])
}
