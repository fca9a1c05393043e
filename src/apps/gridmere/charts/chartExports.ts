import { copyElementToClipboard, downloadElementAsPng } from '#core/files/elementImage.ts'
import { saveFile } from '#core/files/saveFile.ts'

const plain = { padding: 0, backgroundColor: 'transparent' }

/** Failures are logged for whoever looks into them, and told by the caller. */
async function logged<T>(what: string, run: () => Promise<T> | T): Promise<T> {
  try {
    return await run()
  } catch (error) {
    console.error(`Failed to ${what}:`, error)
    throw error
  }
}

export const exportChartAsPng = (element: HTMLElement, fileName = 'chart.png') =>
  logged('export as PNG', () => downloadElementAsPng(element, fileName, plain))

export const copyChartToClipboard = (element: HTMLElement) =>
  logged('copy to clipboard', () => copyElementToClipboard(element, plain))

/** A colour as every drawing program reads it; the theme's own are written in a newer way. */
function plainColour(colour: string): string {
  const pen = document.createElement('canvas').getContext('2d')
  if (!pen || !/^(?:ok|color|lab|lch)/.test(colour)) return colour
  pen.fillStyle = colour
  pen.fillRect(0, 0, 1, 1)
  const [red, green, blue, alpha = 255] = pen.getImageData(0, 0, 1, 1).data
  return `rgba(${red}, ${green}, ${blue}, ${alpha / 255})`
}

const looks = ['fill', 'stroke', 'font-family', 'font-size', 'font-weight'] as const

/** In a file of its own, a drawing no longer has the page's styles and colours. */
function keepLook(drawing: SVGElement, copy: SVGElement) {
  const originals = [drawing, ...drawing.querySelectorAll<SVGElement>('*')]
  const copies = [copy, ...copy.querySelectorAll<SVGElement>('*')]
  for (const [index, original] of originals.entries()) {
    const style = getComputedStyle(original)
    for (const name of looks) {
      const value = style.getPropertyValue(name)
      // An area's gradient is named by its place in this very drawing.
      if (!value.startsWith('url(')) copies[index]!.style.setProperty(name, plainColour(value))
    }
  }
}

/** The chart as a drawing that stays sharp at any size; as a picture where nothing was drawn in lines. */
export const exportChartAsSvg = async (element: HTMLElement, fileName = 'chart.svg') => {
  const drawing = element.querySelector('svg')
  if (!drawing) return exportChartAsPng(element, fileName.replace('.svg', '.png'))
  return logged('export as SVG', () => {
    const copy = drawing.cloneNode(true) as SVGElement
    keepLook(drawing, copy)
    copy.querySelector('.recharts-tooltip-cursor')?.remove()
    const background = getComputedStyle(element).backgroundColor
    if (background !== 'rgba(0, 0, 0, 0)') {
      const rectangle = document.createElementNS('http://www.w3.org/2000/svg', 'rect')
      rectangle.setAttribute('width', '100%')
      rectangle.setAttribute('height', '100%')
      rectangle.setAttribute('fill', plainColour(background))
      copy.prepend(rectangle)
    }
    const text = new XMLSerializer().serializeToString(copy)
    const file = new Blob([`<?xml version="1.0" encoding="UTF-8"?>\n${text}`], {
      type: 'image/svg+xml',
    })
    saveFile(fileName.endsWith('.svg') ? fileName : `${fileName}.svg`, file)
  })
}
