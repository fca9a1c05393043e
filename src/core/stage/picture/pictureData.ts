import { openPicture } from '../../files/openPicture.ts'

/** A picture is written into another one no sharper than it is seen there. */
const sharpness = 2

const dataOf = (canvas: HTMLCanvasElement, type: string) => canvas.toDataURL(type, 0.9)

/** A picture of the page as an address that holds it, so that it opens anywhere. */
export async function pictureData(
  image: HTMLImageElement,
  width: number,
  height: number,
): Promise<string | undefined> {
  const address = image.currentSrc || image.src
  if (!address) return undefined
  if (address.startsWith('data:')) return address
  try {
    const picture =
      image.complete && image.crossOrigin ? image : await openPicture(address, 'anonymous')
    const [wide, high] = [picture.naturalWidth || width, picture.naturalHeight || height]
    const scale = Math.min(1, sharpness * Math.max(width / wide, height / high) || 1)
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(wide * scale))
    canvas.height = Math.max(1, Math.round(high * scale))
    canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return dataOf(canvas, /\.jpe?g(\?|$)/i.test(address) ? 'image/jpeg' : 'image/png')
  } catch {
    return undefined
  }
}
