import { openPicture, withPicture } from '#core/files/openPicture.ts'

/** Makes every point see-through whose three colours are all above the threshold. */
export function clearWhite(points: Uint8ClampedArray, threshold: number): void {
  for (let at = 0; at < points.length; at += 4) {
    if (points[at]! > threshold && points[at + 1]! > threshold && points[at + 2]! > threshold) {
      points[at + 3] = 0
    }
  }
}

function cut(picture: HTMLImageElement, threshold: number): HTMLCanvasElement | undefined {
  const canvas = document.createElement('canvas')
  canvas.width = picture.naturalWidth
  canvas.height = picture.naturalHeight
  const pen = canvas.getContext('2d')
  if (!pen) return undefined
  pen.drawImage(picture, 0, 0)
  const area = pen.getImageData(0, 0, canvas.width, canvas.height)
  clearWhite(area.data, threshold)
  pen.putImageData(area, 0, 0)
  return canvas
}

/** The picture at an address on a clear ground, or the address as it was where its points can't be read. */
export async function removeWhiteBackground(address: string, threshold = 240): Promise<string> {
  try {
    return (
      cut(await openPicture(address, 'anonymous'), threshold)?.toDataURL('image/png') ?? address
    )
  } catch {
    return address
  }
}

export const withoutWhite = (picture: Blob, threshold = 240): Promise<Blob> =>
  withPicture(picture, (image) => {
    const canvas = cut(image, threshold)
    return new Promise<Blob>((done) => {
      if (canvas) canvas.toBlob((blob) => done(blob ?? picture), 'image/png')
      else done(picture)
    })
  })
