import { openPicture } from '#core/files/openPicture.ts'
import { pictureOf } from '#core/papers/pictureOf.ts'
import { type RichNode, textAttribute } from '#lib/richText/document.ts'
import { storedFileOf } from './media/fileAddress.ts'
import { renderDiagram } from './renderDiagram.ts'

interface Drawing {
  src: string
  /** In pixels of the page, while the picture itself is finer. */
  width: number
}

/** As many pixels as a printer needs for one of the page. */
const fineness = 3

const drawings: Record<string, { source: string; draw: (source: string) => Promise<Drawing> }> = {
  equation: { source: 'latex', draw: drawFormula },
  diagram: { source: 'source', draw: drawDiagram },
}

/**
 * The text as papers take it: its formulas and diagrams as pictures, unless they have a fault, and its
 * stored files by their names, since their addresses open for nobody outside.
 */
export async function drawBlocks(node: RichNode): Promise<RichNode> {
  const drawing = drawings[node.type]
  const source = drawing && textAttribute(node, drawing.source)
  if (source) {
    try {
      const attrs = { ...(await drawing.draw(source)), alt: source, align: 'center' }
      return { type: 'image', attrs }
    } catch (error) {
      console.error(`This ${node.type} could not be drawn:`, error)
      return node
    }
  }
  if (/^(video|audio|file)$/.test(node.type) && storedFileOf(node.attrs ?? {})) {
    return { ...node, attrs: { ...node.attrs, src: null, url: null } }
  }
  if (!node.content) return node
  const content: RichNode[] = []
  // One after the other: diagrams are measured on the page while they are drawn.
  for (const child of node.content) content.push(await drawBlocks(child))
  return { ...node, content }
}

async function drawFormula(latex: string): Promise<Drawing> {
  const { typeset } = await import('./typeset.ts')
  const place = document.createElement('div')
  place.style.cssText =
    'position:absolute;top:0;left:-10000px;width:max-content;padding:4px;color:#000;font-size:14px'
  document.body.append(place)
  try {
    typeset(latex, place, true)
    if (place.querySelector('.katex-error')) throw new Error('Its source has a mistake.')
    await document.fonts.ready
    return { src: await pictureOf(place), width: place.offsetWidth }
  } finally {
    place.remove()
  }
}

async function drawDiagram(source: string): Promise<Drawing> {
  const { svg } = await renderDiagram(source)
  const drawn = new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement
  const [, , width = 0, height = 0] = (drawn.getAttribute('viewBox') ?? '')
    .split(/[\s,]+/)
    .map(Number)
  if (!(width > 0 && height > 0)) throw new Error('It has no size.')
  drawn.setAttribute('width', String(width * fineness))
  drawn.setAttribute('height', String(height * fineness))
  const text = new XMLSerializer().serializeToString(drawn)
  const picture = await openPicture(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}`)
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * fineness)
  canvas.height = Math.round(height * fineness)
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('This browser draws no pictures.')
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return { src: canvas.toDataURL('image/png'), width }
}
