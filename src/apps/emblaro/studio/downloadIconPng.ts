/*
 * Turns an app's icon component into SVG text and, for a download, into a PNG file. The icon is
 * rendered briefly outside the visible page, and its svg element is then coloured, sized and
 * serialised.
 */
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { svgToPng } from '../parts/drawSvg.ts'
import { glyphColor, type IconStyle, type StudioApp } from './iconStyles.ts'

/** The sign alone, as a drawing of its own. */
export async function drawGlyph(
  { icon, brandColor }: StudioApp,
  style: IconStyle,
  size: number,
): Promise<string | undefined> {
  const place = document.createElement('div')
  place.style.cssText = 'position: absolute; left: -9999px'
  document.body.append(place)
  const root = createRoot(place)
  root.render(createElement(icon, { strokeWidth: style.strokeWidth }))
  // React draws in a task of its own.
  await new Promise((done) => setTimeout(done, 50))
  // Must be fetched before unmounting, which empties the container; the element itself stays
  // usable afterwards.
  const drawing = place.querySelector('svg')
  root.unmount()
  place.remove()
  if (!drawing) return undefined
  // "gray" gives #737373, "brand" has no colour of its own and takes the app's, and an unknown
  // mode ends up black.
  const color = glyphColor(style) ?? (style.colorMode === 'brand' ? brandColor : '#000000')
  const attributes = { width: size, height: size, color, stroke: color, opacity: style.opacity }
  for (const [name, value] of Object.entries(attributes)) drawing.setAttribute(name, String(value))
  return new XMLSerializer().serializeToString(drawing)
}

export async function downloadIconPng(
  app: StudioApp,
  style: IconStyle,
  size: number,
): Promise<void> {
  try {
    const drawing = await drawGlyph(app, style, size)
    if (!drawing) return
    // The PNG is finished before saveFile is called, so a failed conversion goes to the catch and
    // saves nothing.
    saveFile(`${app.id}-${size}.png`, await svgToPng(drawing, size))
    toast.success(`Downloaded ${size}px`)
  } catch {
    toast.error('Failed to download')
  }
}
