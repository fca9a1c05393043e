import { withPicture } from './openPicture.ts'

/**
 * A picture as a plain PNG of at most this size: an SVG could carry scripts, photographs tell where they
 * were taken, and mail programs show few kinds.
 */
export const drawAnew = (file: Blob, mostWidth: number, mostHeight = mostWidth): Promise<Blob> =>
  withPicture(file, (picture) => {
    // An SVG may have no size of its own.
    const [width, height] = [picture.naturalWidth || 400, picture.naturalHeight || 160]
    const isDrawing = file.type.startsWith('image/svg')
    const scale = Math.min(mostWidth / width, mostHeight / height, isDrawing ? Infinity : 1)
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(width * scale))
    canvas.height = Math.max(1, Math.round(height * scale))
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return new Promise<Blob>((done, fail) => canvas.toBlob((blob) => (blob ? done(blob) : fail())))
  }).catch(() => {
    throw new Error('This picture can’t be read.')
  })
