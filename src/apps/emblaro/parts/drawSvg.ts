import { withPicture } from '#core/files/openPicture.ts'
import { saveFile } from '#core/files/saveFile.ts'

export const svgFile = (markup: string): Blob => new Blob([markup], { type: 'image/svg+xml' })

/** A picture as a square PNG, in the middle and as large as it fits. */
export const squarePng = (file: Blob, size: number): Promise<Blob> =>
  withPicture(file, (picture) => {
    const canvas = document.createElement('canvas')
    canvas.width = size
    canvas.height = size
    drawFitting(canvas.getContext('2d')!, picture, { x: 0, y: 0, width: size, height: size })
    return pngOf(canvas)
  })

export const svgToPng = (markup: string, size: number): Promise<Blob> =>
  squarePng(svgFile(markup), size)

export const pngOf = (canvas: HTMLCanvasElement): Promise<Blob> =>
  new Promise((done, fail) =>
    canvas.toBlob(
      (blob) => (blob ? done(blob) : fail(new Error('The picture can’t be made.'))),
      'image/png',
    ),
  )

interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** Draws a picture into a box without changing its proportions. */
export function drawFitting(
  pen: CanvasRenderingContext2D,
  picture: HTMLImageElement,
  { x, y, width, height }: Box,
): void {
  // A drawing may have no size of its own.
  const [ownWidth, ownHeight] = [picture.naturalWidth || 1, picture.naturalHeight || 1]
  const scale = Math.min(width / ownWidth, height / ownHeight)
  const [drawnWidth, drawnHeight] = [ownWidth * scale, ownHeight * scale]
  pen.drawImage(
    picture,
    x + (width - drawnWidth) / 2,
    y + (height - drawnHeight) / 2,
    drawnWidth,
    drawnHeight,
  )
}

export const saveSvg = (name: string, markup: string): void =>
  saveFile(`${name}.svg`, svgFile(markup))
