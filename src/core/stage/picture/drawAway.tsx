import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { Box } from '#lib/shapes/box.ts'
import { writeSvg } from './writeSvg.ts'

/** Pictures that don't come are left out. */
const patience = 8000

const isThere = (image: HTMLImageElement) => image.complete && image.src !== ''

async function settled(root: HTMLElement): Promise<void> {
  const end = Date.now() + patience
  await document.fonts.ready
  const isWaiting = () =>
    [...root.querySelectorAll('img')].some((image) => !isThere(image)) ||
    root.querySelector('[data-waiting]') !== null
  while (isWaiting() && Date.now() < end) await new Promise((done) => setTimeout(done, 50))
}

/**
 * Draws something away from the screen, in the light theme, and gives it as a plain SVG. `box` is what of it is shown, in
 * its own units. What it draws needs nothing but its values: it stands outside the page's providers.
 */
export async function drawAway(content: ReactNode, box: Box, background?: string): Promise<string> {
  // Whoever leaves a screen asks for its picture while React is still at work.
  await Promise.resolve()
  const holder = document.createElement('div')
  holder.className = 'light'
  holder.setAttribute('aria-hidden', 'true')
  Object.assign(holder.style, {
    position: 'fixed',
    left: '0',
    top: '0',
    width: '0',
    height: '0',
    zIndex: '-1',
    pointerEvents: 'none',
    contain: 'layout style',
    color: 'var(--foreground)',
    clipPath: 'inset(100%)',
  })
  document.body.append(holder)
  const root = createRoot(holder)
  try {
    // What moves or fades in would be caught on its way.
    const still = '[data-drawn-away] * { transition: none !important; animation: none !important }'
    flushSync(() =>
      root.render(
        <div data-drawn-away>
          <style>{still}</style>
          {content}
        </div>,
      ),
    )
    await settled(holder)
    return await writeSvg(holder, box, background)
  } finally {
    root.unmount()
    holder.remove()
  }
}

/** The fonts within an SVG, which are missing from a picture that is drawn before the browser has read them. */
const readFonts = (svg: string) =>
  Promise.allSettled(
    [...svg.matchAll(/src:(url\(data:font[^)]+\))/g)].map(([, source]) =>
      new FontFace('within a picture', source!).load(),
    ),
  )

/** An SVG as a PNG, twice as sharp as it is large. */
export async function svgToPng(svg: string, sharpness = 2): Promise<Blob> {
  await readFonts(svg)
  const address = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
  try {
    const image = new Image()
    image.src = address
    await image.decode().catch(() => {
      throw new Error('Failed to load SVG')
    })
    const canvas = document.createElement('canvas')
    // Browsers draw nothing on a canvas that is larger.
    const scale = Math.min(sharpness, 16_000 / Math.max(image.naturalWidth, image.naturalHeight, 1))
    canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
    canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
    const file = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
    if (!file) throw new Error('Failed to create blob')
    return file
  } finally {
    URL.revokeObjectURL(address)
  }
}
