import { withPicture } from '#core/files/openPicture.ts'
import type { AddPicture } from '#core/richText/pictures.ts'

/** As wide as a page of paper needs, at twice its size on screen. */
const widest = 1400

/** Keeps a picture in the document itself, as small as it still looks sharp in print. */
export const embedPicture: AddPicture = (file) =>
  withPicture(file, (picture) => {
    const scale = Math.min(1, widest / picture.naturalWidth)
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(picture.naturalWidth * scale)
    canvas.height = Math.round(picture.naturalHeight * scale)
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    // Only a PNG can be seen through.
    const [type, quality] = file.type === 'image/png' ? ['image/png'] : ['image/jpeg', 0.85]
    return { src: canvas.toDataURL(type as string, quality as number), alt: file.name }
  })
