import { readNumber, readText } from '#lib/read.ts'
import type { Box } from '#lib/shapes/box.ts'
import { countLines, fittingSize } from '../model/fitText.ts'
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

/** More texts than places: they stand one under another in the last one. */
function stacked(texts: readonly SlideElement[], { x, y, width, height }: Box): SlideElement[] {
  const gap = 16
  const wanted = texts.map((text) => {
    const size = readNumber(text.style.fontSize, 32)
    const isBold = text.style.fontWeight === 'bold'
    return { size, isBold, high: countLines(textOf(text), width, size, isBold) * size * 1.35 }
  })
  const all = wanted.reduce((sum, { high }) => sum + high + gap, 0)
  const share = Math.min(1, height / all)
  let top = y
  return texts.map((text, i) => {
    const { size, isBold, high } = wanted[i]!
    const box = { x, y: Math.round(top), width, height: Math.round(high * share) }
    top += (high + gap) * share
    const fontSize = fittingSize(textOf(text), box, size, { isBold })
    return { ...text, ...box, rotation: 0, style: { ...text.style, fontSize, textAlign: 'left' } }
  })
}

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
  const own = new Set(slide.elements.map(({ id }) => id))
  const last = fresh.findLast(({ id, type }) => type === 'text' && own.has(id))
  const more = left.filter(({ type }) => type === 'text')
  const shared = last && more.length ? [last, ...more] : []
  const others = [...fresh, ...left].filter((element) => !shared.includes(element))
  deck.stage.select([])
  deck.setElements([...others, ...(last ? stacked(shared, last) : [])])
}
