import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { loadFonts } from '#core/fonts/fonts.ts'
import { fontFaces } from '#core/stage/picture/fontFaces.ts'
import { PictureContext } from '#core/stage/picture/Picture.tsx'
import { pictureData } from '#core/stage/picture/pictureData.ts'
import { ElementDrawing } from '../elements/ElementDrawing.tsx'
import { type DrawnSlide, SlideDrawing } from '../elements/SlideDrawing.tsx'
import { slideFonts } from '../elements/slideFonts.ts'
import { type SlideElement, slideHeight, slideWidth } from '../model/slide.ts'
import { useSlidePicture } from '../records/pictures.ts'

// Slides and elements as pictures, with everything that a browser can draw: gradients, glowing letters, blurred glass. They
// are laid out away from the screen, and the browser draws the result from a copy that holds all that it needs.

/** Pictures that don't come are left out. */
const patience = 8000

async function settled(root: HTMLElement): Promise<void> {
  const end = Date.now() + patience
  const isWaiting = () =>
    root.querySelector('[data-waiting]') !== null ||
    // Icons come one by one; one that nobody drew stays empty.
    (Date.now() < end - patience + 3000 && root.querySelector('svg:empty') !== null) ||
    [...root.querySelectorAll('img')].some((image) => !image.complete)
  while (isWaiting() && Date.now() < end) await new Promise((done) => setTimeout(done, 25))
  await document.fonts.ready
}

/** Properties by which a copy looks like its original without the page's style sheets. */
const carried = [
  'align-content',
  'align-items',
  'align-self',
  'aspect-ratio',
  'backdrop-filter',
  'background-clip',
  'background-color',
  'background-image',
  'background-position',
  'background-repeat',
  'background-size',
  'border-bottom-color',
  'border-bottom-style',
  'border-bottom-width',
  'border-collapse',
  'border-left-color',
  'border-left-style',
  'border-left-width',
  'border-radius',
  'border-right-color',
  'border-right-style',
  'border-right-width',
  'border-spacing',
  'border-top-color',
  'border-top-style',
  'border-top-width',
  'bottom',
  'box-shadow',
  'box-sizing',
  'clip-path',
  'color',
  'column-count',
  'column-gap',
  'direction',
  'display',
  'fill',
  'fill-opacity',
  'filter',
  'flex-basis',
  'flex-direction',
  'flex-grow',
  'flex-shrink',
  'flex-wrap',
  'font-family',
  'font-size',
  'font-style',
  'font-variant-numeric',
  'font-weight',
  'grid-template-columns',
  'grid-template-rows',
  'height',
  'justify-content',
  'justify-items',
  'left',
  'letter-spacing',
  'line-height',
  'margin-bottom',
  'margin-left',
  'margin-right',
  'margin-top',
  'max-width',
  'min-width',
  'object-fit',
  'object-position',
  'opacity',
  'overflow-wrap',
  'overflow-x',
  'overflow-y',
  'padding-bottom',
  'padding-left',
  'padding-right',
  'padding-top',
  'place-items',
  'position',
  'right',
  'rotate',
  'row-gap',
  'scale',
  'stop-color',
  'stroke',
  'stroke-dasharray',
  'stroke-dashoffset',
  'stroke-linecap',
  'stroke-linejoin',
  'stroke-opacity',
  'stroke-width',
  'table-layout',
  'text-align',
  'text-anchor',
  'text-decoration-line',
  'text-shadow',
  'text-transform',
  'top',
  'transform',
  'transform-origin',
  'translate',
  'vector-effect',
  'vertical-align',
  'visibility',
  'white-space-collapse',
  'text-wrap-mode',
  'width',
  'word-break',
  'word-spacing',
  '-webkit-text-fill-color',
  '-webkit-text-stroke-color',
  '-webkit-text-stroke-width',
  'z-index',
  'dominant-baseline',
]
const idle = new Set(['none', 'normal', 'auto', '0px', '0s', ''])
/** What counts unless something else is said, though it looks idle: a copy would inherit it. */
const inherited = new Set([
  'border-bottom-width',
  'border-left-width',
  'border-right-width',
  'border-top-width',
  'letter-spacing',
  'text-transform',
  'text-shadow',
  'line-height',
  'word-spacing',
  'font-style',
  'fill',
  'stroke',
  'text-decoration-line',
  'display',
])

async function carryOver(
  original: Element,
  copy: Element,
  fonts: Map<string, Set<number>>,
  pictures: Promise<void>[],
): Promise<void> {
  const pairs: [Element, Element][] = [[original, copy]]
  for (let pair = pairs.pop(); pair; pair = pairs.pop()) {
    const [from, to] = pair
    const style = getComputedStyle(from)
    const text = carried
      .map((name) => [name, style.getPropertyValue(name)] as const)
      .filter(([name, value]) => value && (!idle.has(value) || inherited.has(name)))
      .map(([name, value]) => `${name}:${value}`)
      .join(';')
    to.removeAttribute('class')
    to.setAttribute('style', text)
    for (const node of from.childNodes) {
      if (!(node instanceof Text) || !node.data.trim()) continue
      const letters = fonts.get(style.fontFamily) ?? new Set()
      for (const letter of node.data) letters.add(letter.codePointAt(0)!)
      fonts.set(style.fontFamily, letters)
    }
    if (from instanceof HTMLImageElement) {
      const { width, height } = from.getBoundingClientRect()
      pictures.push(
        pictureData(from, width, height).then((data) => {
          to.removeAttribute('crossorigin')
          to.setAttribute('src', data ?? '')
        }),
      )
    }
    for (const [i, child] of [...from.children].entries()) {
      const other = to.children[i]
      if (other) pairs.push([child, other])
    }
  }
}

/** Draws a node of the page, as large as it is told and so many times as sharp. */
export async function captureNodeAsSvgImage(
  node: HTMLElement,
  width = slideWidth,
  height = slideHeight,
  sharpness = 1,
): Promise<HTMLCanvasElement> {
  const copy = node.cloneNode(true) as HTMLElement
  const fonts = new Map<string, Set<number>>()
  const pictures: Promise<void>[] = []
  await carryOver(node, copy, fonts, pictures)
  Object.assign(copy.style, {
    margin: '0',
    position: 'relative',
    left: '0',
    top: '0',
    transform: 'none',
    scale: 'none',
  })
  const [faces] = await Promise.all([fontFaces(fonts), ...pictures])
  const markup = new XMLSerializer().serializeToString(copy)
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width * sharpness}" height="${height * sharpness}" viewBox="0 0 ${width} ${height}"><style>${faces}</style><foreignObject width="${width}" height="${height}">${markup}</foreignObject></svg>`
  const image = new Image()
  // Of a blob's address the browser refuses to give the pixels back.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  await image.decode().catch((error) => {
    throw new Error(`SVG foreignObject rendering failed: ${error}`)
  })
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * sharpness))
  canvas.height = Math.max(1, Math.round(height * sharpness))
  const pen = canvas.getContext('2d')!
  pen.drawImage(image, 0, 0, canvas.width, canvas.height)
  if (faces) {
    // Fonts within a picture are read after it is drawn for the first time.
    await new Promise((done) => setTimeout(done, 30))
    pen.clearRect(0, 0, canvas.width, canvas.height)
    pen.drawImage(image, 0, 0, canvas.width, canvas.height)
  }
  return canvas
}

/** Lays something out away from the screen, for as long as it is looked at. */
async function withLaidOut<T>(
  content: ReactNode,
  width: number,
  height: number,
  look: (node: HTMLElement) => Promise<T>,
): Promise<T> {
  const holder = document.createElement('div')
  holder.className = 'light'
  holder.setAttribute('aria-hidden', 'true')
  Object.assign(holder.style, {
    position: 'fixed',
    left: '-9999px',
    top: '0',
    width: `${width}px`,
    height: `${height}px`,
    pointerEvents: 'none',
    contain: 'layout style',
    zIndex: '-1',
  })
  document.body.append(holder)
  const root = createRoot(holder)
  const still = '[data-laid-out] * { transition: none !important; animation: none !important }'
  try {
    flushSync(() =>
      root.render(
        <PictureContext value={useSlidePicture}>
          <style>{still}</style>
          <div data-laid-out className="slide" style={{ position: 'relative', width, height }}>
            {content}
          </div>
        </PictureContext>,
      ),
    )
    await settled(holder)
    return await look(holder.querySelector<HTMLElement>('[data-laid-out]')!)
  } finally {
    root.unmount()
    holder.remove()
  }
}

/** A stored slide as a picture, without being shown. */
export async function captureSlideImage(
  slide: DrawnSlide,
  sharpness = 2,
): Promise<HTMLCanvasElement> {
  await loadFonts(slideFonts([slide])).catch(() => {})
  // An empty frame for a picture is no part of a talk.
  const elements = slide.elements.filter(({ type }) => type !== 'placeholder')
  return withLaidOut(
    <SlideDrawing slide={{ ...slide, elements }} />,
    slideWidth,
    slideHeight,
    (node) => captureNodeAsSvgImage(node, slideWidth, slideHeight, sharpness),
  )
}

/** How far an element's shadow, its glow or its arrowheads may reach beyond its box. */
export const reachOf = ({ style }: SlideElement): number =>
  style.boxShadow || style.textGlowEnabled || style.text3dEnabled || style.endArrow ? 60 : 4

/** One element, upright, with some room around it for what glows. */
export async function captureElement(
  element: SlideElement,
  sharpness = 2,
): Promise<HTMLCanvasElement> {
  await loadFonts(slideFonts([{ elements: [element] }])).catch(() => {})
  const reach = reachOf(element)
  const [width, height] = [element.width + 2 * reach, element.height + 2 * reach]
  return withLaidOut(
    <div
      style={{
        position: 'absolute',
        left: reach,
        top: reach,
        width: element.width,
        height: element.height,
      }}
    >
      <ElementDrawing element={element} />
    </div>,
    width,
    height,
    (node) => captureNodeAsSvgImage(node, width, height, sharpness),
  )
}
