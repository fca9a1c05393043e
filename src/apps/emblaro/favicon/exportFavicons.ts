/*
 * Draws the chosen icon sizes on canvases and saves them as one zip, together with a JSON manifest
 * and the link tags for the page head. exportFaviconBundle picks the entries, waits for the font,
 * has drawIcon paint each entry in turn, and then packs the collected bytes. The names in the
 * archive and in the two text files both come from fileNameOf, so they agree.
 */
import { strToU8, zip } from 'fflate'
import { withPicture } from '#core/files/openPicture.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { drawFitting, pngOf, svgFile } from '../parts/drawSvg.ts'
import {
  cornerOf,
  type FaviconDesign,
  type FaviconSize,
  faviconSizes,
  fileNameOf,
  headTagsOf,
  letterScale,
  manifestOf,
} from './faviconSizes.ts'

/** The icon at its full size, as the preview shows it. */
async function drawIcon({ size, category }: FaviconSize, design: FaviconDesign): Promise<Blob> {
  const isWide = category === 'og'
  const canvas = document.createElement('canvas')
  // 630 has to match the height written into the fixed name that fileNameOf gives the og picture.
  const [width, height] = [size, isWide ? 630 : size]
  canvas.width = width
  canvas.height = height
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('This browser can’t draw.')
  if (design.hasBackground) {
    pen.fillStyle = design.backgroundColor
    // Systems cut maskable and Apple icons to their own shape, and links show whole pictures.
    const isWhole = isWide || category === 'pwa' || category === 'apple'
    // cornerOf gives a percentage, the canvas wants pixels: a circle at size 32 gets 0.5 * 32 =
    // 16, half the side.
    const corner = isWhole ? 0 : (cornerOf(design.shape) / 100) * size
    pen.beginPath()
    pen.roundRect(0, 0, width, height, corner)
    pen.fill()
  }
  // Maskable icons get smaller content, so that it keeps away from the edges that may be cut off.
  const share = isWide ? 0.3 : category === 'pwa' ? 0.4 : 0.5
  if (design.mark) {
    const side = size * (isWide ? 0.3 : category === 'pwa' ? 0.56 : 0.7)
    const box = { x: (width - side) / 2, y: (height - side) / 2, width: side, height: side }
    await withPicture(svgFile(design.mark), (picture) => drawFitting(pen, picture, box))
  } else {
    pen.fillStyle = design.textColor
    pen.font = `bold ${size * share * letterScale(design.letters)}px "Inter Variable", system-ui, sans-serif`
    pen.textAlign = 'center'
    pen.textBaseline = 'alphabetic'
    const { actualBoundingBoxAscent: up, actualBoundingBoxDescent: down } = pen.measureText(
      design.letters,
    )
    // Centres the ink of these very letters, not their line box. With 70 above the baseline, 10
    // below and a height of 200, the baseline lies at 130 and the ink reaches from 60 to 140.
    pen.fillText(design.letters, width / 2, height / 2 + (up - down) / 2)
  }
  return pngOf(canvas)
}

/** Everything that a website needs of its icon, in one archive. */
export async function exportFaviconBundle(
  selected: ReadonlySet<string>,
  design: FaviconDesign,
): Promise<void> {
  const entries = faviconSizes.filter(({ name }) => selected.has(name))
  if (entries.length === 0) {
    toast.error('Select at least one icon size')
    return
  }
  toast.info(`Generating ${entries.length} icons...`)
  try {
    // A canvas doesn't wait for a web font; drawn too early, the letters would come out in a
    // fallback.
    await document.fonts.load('bold 32px "Inter Variable"')
    const files: Record<string, Uint8Array> = {}
    for (const entry of entries) {
      const icon = await drawIcon(entry, design)
      files[fileNameOf(entry)] = new Uint8Array(await icon.arrayBuffer())
    }
    files['manifest-icons.json'] = strToU8(manifestOf(entries))
    files['head-tags.html'] = strToU8(headTagsOf(entries))
    // Turns the callback into a promise, so that a packing error reaches the catch below like a
    // failed drawing does.
    const packed = await new Promise<Uint8Array<ArrayBuffer>>((done, fail) =>
      zip(files, { level: 6 }, (error, data) =>
        error ? fail(error) : done(data as Uint8Array<ArrayBuffer>),
      ),
    )
    saveFile('favicon-bundle.zip', new Blob([packed], { type: 'application/zip' }))
    toast.success(`Exported ${entries.length} icons + manifest!`)
  } catch (error) {
    console.error(error)
    toast.error('Export failed')
  }
}
