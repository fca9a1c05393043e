import { openPdf } from './openPdf.ts'

/** Fine enough for small print, in pixels to an inch. */
const sharpness = 220

/**
 * Opens the system's print dialog for a PDF. Its pages go there as pictures: not every window can show a PDF
 * by itself, and none tells when one that is shown has loaded.
 */
export async function printPdf(bytes: Uint8Array): Promise<void> {
  const task = await openPdf(bytes)
  const frame = document.createElement('iframe')
  try {
    const pdf = await task.promise
    const pictures: string[] = []
    let size = { width: 0, height: 0 }
    for (let number = 1; number <= pdf.numPages; number += 1) {
      const page = await pdf.getPage(number)
      if (number === 1) size = page.getViewport({ scale: 1 / 72 })
      const viewport = page.getViewport({ scale: sharpness / 72 })
      const canvas = document.createElement('canvas')
      canvas.width = Math.round(viewport.width)
      canvas.height = Math.round(viewport.height)
      await page.render({ canvas, viewport, intent: 'print' }).promise
      pictures.push(canvas.toDataURL('image/png'))
    }
    frame.style.cssText = 'position:fixed;width:0;height:0;border:0'
    frame.setAttribute('aria-hidden', 'true')
    document.body.append(frame)
    const target = frame.contentDocument!
    const style = target.createElement('style')
    style.textContent = `@page{margin:0;size:${size.width}in ${size.height}in}body{margin:0}img{display:block;width:100%;break-after:page}img:last-child{break-after:auto}`
    target.head.append(style)
    const shown = pictures.map((address) => {
      const picture = target.createElement('img')
      picture.src = address
      target.body.append(picture)
      return picture.decode()
    })
    await Promise.all(shown)
    const view = frame.contentWindow!
    // The dialog may still read the page after `print` has returned.
    view.onafterprint = () => setTimeout(() => frame.remove())
    view.focus()
    view.print()
  } catch (error) {
    frame.remove()
    throw error
  } finally {
    void task.destroy()
  }
}
