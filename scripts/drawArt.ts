/**
 * Draws the icons and installer art of all products from their `logo.svg`. The results are kept in the
 * repository, so that packaging needs no browser; run this after a drawing has changed.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { findChromium } from '../shell/platform/chromium/findChromium.ts'
import { getDesktopTargetIds, resolveDesktopTarget } from '../shell/target.ts'

const root = join(import.meta.dirname, '..')
const font = readFileSync(
  join(root, 'node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2'),
).toString('base64')

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()

/** A picture of some HTML, without a background of its own. */
async function draw(width: number, height: number, html: string): Promise<Buffer> {
  await page.setViewportSize({ width, height })
  await page.setContent(`<style>
    @font-face { font-family: Inter; font-weight: 100 900; src: url(data:font/woff2;base64,${font}) }
    body { margin: 0; height: ${height}px; font-family: Inter }
    svg { display: block }
  </style>${html}`)
  await page.evaluate(() => document.fonts.ready)
  return page.screenshot({ omitBackground: true })
}

/** Windows icons hold one picture for each size. */
async function drawIcon(svg: string, sizes = [16, 24, 32, 48, 64, 128, 256]): Promise<Buffer> {
  const pictures: Buffer[] = []
  for (const size of sizes) pictures.push(await draw(size, size, svg))
  const header = Buffer.alloc(6 + 16 * pictures.length)
  header.writeUInt16LE(1, 2)
  header.writeUInt16LE(pictures.length, 4)
  let offset = header.length
  pictures.forEach((picture, index) => {
    const entry = 6 + 16 * index
    const size = sizes[index] ?? 0
    // 256 is written as 0.
    header.writeUInt8(size % 256, entry)
    header.writeUInt8(size % 256, entry + 1)
    header.writeUInt16LE(1, entry + 4)
    header.writeUInt16LE(32, entry + 6)
    header.writeUInt32LE(picture.length, entry + 8)
    header.writeUInt32LE(offset, entry + 12)
    offset += picture.length
  })
  return Buffer.concat([header, ...pictures])
}

/** The Windows installer takes its art as uncompressed bitmaps only. */
async function drawBitmap(width: number, height: number, html: string): Promise<Buffer> {
  const picture = await draw(width, height, html)
  const pixels = await page.evaluate(
    async (url) => {
      const image = await createImageBitmap(await (await fetch(url)).blob())
      const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')
      canvas?.drawImage(image, 0, 0)
      return [...(canvas?.getImageData(0, 0, image.width, image.height).data ?? [])]
    },
    `data:image/png;base64,${picture.toString('base64')}`,
  )
  const row = Math.ceil((width * 3) / 4) * 4
  const bitmap = Buffer.alloc(54 + row * height)
  bitmap.write('BM')
  bitmap.writeUInt32LE(bitmap.length, 2)
  bitmap.writeUInt32LE(54, 10)
  bitmap.writeUInt32LE(40, 14)
  bitmap.writeInt32LE(width, 18)
  bitmap.writeInt32LE(height, 22)
  bitmap.writeUInt16LE(1, 26)
  bitmap.writeUInt16LE(24, 28)
  // Rows go from the bottom up, colours from blue to red.
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const from = (y * width + x) * 4
      const [red = 0, green = 0, blue = 0] = pixels.slice(from, from + 3)
      bitmap.set([blue, green, red], 54 + (height - 1 - y) * row + x * 3)
    }
  }
  return bitmap
}

const write = (path: string, content: Buffer) => writeFileSync(join(root, path), content)

for (const id of getDesktopTargetIds()) {
  const { productName, tagline, icon, icons, installer } = resolveDesktopTarget(id)
  const logo = readFileSync(join(root, icon.replace('.png', '.svg')), 'utf8')
  write(icon, await draw(512, 512, logo))
  if (icons) write(icons.win, await drawIcon(logo))
  if (!installer) continue

  const grey = `<div style="filter: grayscale(1)">${logo}</div>`
  write(installer.icon, await drawIcon(logo))
  write(installer.headerIcon, await drawIcon(logo))
  if (installer.uninstallerIcon !== installer.icon) {
    write(installer.uninstallerIcon, await drawIcon(grey))
  }
  const header = `<body style="background: #fff"><div style="width: 37px; margin: 10px 10px 10px auto">${logo}</div>`
  write(installer.header, await drawBitmap(150, 57, header))
  const sidebar = `<body style="background: linear-gradient(#171922, #0d0e13); color: #fff">
    <div style="width: 56px; margin: 36px 0 0 22px">${logo}</div>
    <p style="margin: 18px 22px 0; font-size: 19px; font-weight: 650; letter-spacing: -.02em">${productName}</p>
    <p style="margin: 6px 22px 0; font-size: 11.5px; line-height: 17px; color: #a3a7b5">${tagline}</p>`
  write(installer.sidebar, await drawBitmap(164, 314, sidebar))
  write(installer.uninstallerSidebar, await drawBitmap(164, 314, sidebar))
}

const favicon = readFileSync(join(root, 'public/favicon.svg'), 'utf8')
write('public/favicon.ico', await drawIcon(favicon, [16, 32]))
// iOS rounds the corners itself.
const touchIcon = favicon.replace('rx="7.5"', '')
write('public/apple-touch-icon.png', await draw(180, 180, touchIcon))
await browser.close()
