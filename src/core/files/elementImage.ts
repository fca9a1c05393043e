import { saveFile } from './saveFile.ts'

interface ImageOptions {
  pixelRatio?: number
  backgroundColor?: string
  /** Room on every side, in page pixels. */
  padding?: number
  /** Draws the element in the light theme, whatever the page is in. */
  forceLight?: boolean
}

const drawnColours = ['color', 'fill', 'stroke', 'stop-color'] as const

/** Icons and charts were copied with the colours of the page's own theme, and take those of the copy here. */
function recolourDrawings(element: HTMLElement, copy: HTMLElement) {
  const drawnIn = (root: HTMLElement) => [...root.querySelectorAll<SVGElement>('svg, svg *')]
  const originals = drawnIn(element)
  const copies = drawnIn(copy)
  for (const [i, { style }] of copies.entries()) {
    const own = originals[i]?.style
    for (const name of drawnColours) style.setProperty(name, own?.getPropertyValue(name) ?? '')
  }
  const view = copy.ownerDocument.defaultView ?? window
  for (const part of copies) {
    const light = view.getComputedStyle(part)
    for (const name of drawnColours) part.style.setProperty(name, light.getPropertyValue(name))
  }
}

/** A part of the page as a picture. The page itself keeps its theme: the light one is put on the copy that is drawn. */
export async function captureElementToPng(
  element: HTMLElement,
  {
    pixelRatio = 2,
    backgroundColor = '#ffffff',
    padding = 30,
    forceLight = false,
  }: ImageOptions = {},
): Promise<HTMLCanvasElement> {
  const { default: draw } = await import('html2canvas-pro')
  const picture = await draw(element, {
    scale: pixelRatio,
    backgroundColor: backgroundColor === 'transparent' ? null : backgroundColor,
    logging: false,
    ignoreElements: ({ tagName }) => tagName === 'NOSCRIPT',
    onclone: ({ documentElement: root, head }, copy) => {
      // They begin anew in the copy, and what fades in would be missing.
      const still = copy.ownerDocument.createElement('style')
      still.textContent =
        '*, ::before, ::after { animation: none !important; transition: none !important }'
      head.append(still)
      // What marks a chart under the pointer is no part of it.
      for (const mark of copy.querySelectorAll('.recharts-tooltip-cursor')) mark.remove()
      if (!forceLight) return
      root.classList.remove('dark')
      root.classList.add('light')
      root.style.colorScheme = 'light'
      recolourDrawings(element, copy)
    },
  })
  const margin = padding * pixelRatio
  const canvas = document.createElement('canvas')
  canvas.width = picture.width + 2 * margin
  canvas.height = picture.height + 2 * margin
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('Failed to create canvas 2D context')
  pen.fillStyle = backgroundColor
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(picture, margin, margin)
  return canvas
}

const pngOf = (canvas: HTMLCanvasElement) =>
  new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))

/** Hands a part of the page to the user as a picture. */
export async function downloadElementAsPng(
  element: HTMLElement,
  fileName: string,
  options?: ImageOptions,
): Promise<void> {
  const canvas = await captureElementToPng(element, options)
  const file = await pngOf(canvas)
  if (file) saveFile(fileName.endsWith('.png') ? fileName : `${fileName}.png`, file)
}

/** Puts a picture of a part of the page on the clipboard. */
export async function copyElementToClipboard(
  element: HTMLElement,
  options?: ImageOptions,
): Promise<void> {
  const file = await pngOf(await captureElementToPng(element, options))
  if (file) await navigator.clipboard.write([new ClipboardItem({ 'image/png': file })])
}

export const getElementDataUrl = async (
  element: HTMLElement,
  options?: ImageOptions,
): Promise<string> => (await captureElementToPng(element, options)).toDataURL('image/png')
