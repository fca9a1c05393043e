import { openPicture, withPicture } from '#core/files/openPicture.ts'
import { pictureAddress } from '#core/stage/picture/pictureStore.ts'
import { toast } from '#core/ui/toast.tsx'
import { readText } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { type NewElement, slideHeight, slideWidth } from '../model/slide.ts'
import { uploadDeckPicture } from '../records/pictures.ts'
import type { DeckControl } from './deckControl.ts'

/** Asks for pictures on this device; none where nothing is chosen. */
export const choosePictures = (multiple = false): Promise<File[]> =>
  new Promise((done) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = 'image/*'
    input.multiple = multiple
    input.onchange = () => done([...(input.files ?? [])])
    input.oncancel = () => done([])
    input.click()
  })

const [widest, highest] = [1000, 760]

/** Puts a picture into the deck's folder, and says how large it should stand on a slide. */
export async function takePicture(deck: DeckControl, file: File) {
  const { id, workspace_id } = deck.lists().deck
  const size = await withPicture(file, ({ naturalWidth, naturalHeight }) => {
    // A drawing may have no size of its own.
    const [width, height] = [naturalWidth || 600, naturalHeight || 400]
    const scale = Math.min(1, widest / width, highest / height)
    return { width: Math.round(width * scale), height: Math.round(height * scale) }
  })
  return { src: await uploadDeckPicture(file, id, workspace_id), ...size }
}

const telling = async (work: () => Promise<unknown>) => {
  try {
    await work()
  } catch (error) {
    toast.error('Failed to upload image', { description: (error as Error).message })
  }
}

export const addPictures = (deck: DeckControl, files: readonly File[], at?: Point) =>
  telling(async () => {
    const middle = at ?? { x: slideWidth / 2, y: slideHeight / 2 }
    const taken = await Promise.all(files.map((file) => takePicture(deck, file)))
    const elements = taken.map(
      // What the file is called stays here: whoever has the deck's link would read it.
      ({ src, width, height }, i): NewElement => ({
        type: 'image',
        x: Math.round(middle.x - width / 2 + 30 * i),
        y: Math.round(middle.y - height / 2 + 30 * i),
        width,
        height,
        rotation: 0,
        locked: false,
        content: { src },
        style: {},
      }),
    )
    if (elements.length) deck.add(elements)
  })

/** Another picture in an element's place; a placeholder becomes one. */
export const replacePicture = (deck: DeckControl, id: string, file: File) =>
  telling(async () => {
    const { src } = await takePicture(deck, file)
    const element = deck.stage.element(id)
    if (!element) return
    // The old description goes with the old picture.
    const { alt: _, ...content } = element.content
    const isEmpty = element.type === 'placeholder'
    deck.update(id, { type: 'image', content: isEmpty ? { src } : { ...content, src } })
  })

export const setBackgroundPicture = (deck: DeckControl, file: File) =>
  telling(async () => {
    const { src } = await takePicture(deck, file)
    deck.changeSlide({ background: { type: 'image', value: src } })
  })

/** A moving picture from outside, kept with the deck: whoever looks at a slide asks nobody else for it. */
export const addGif = (deck: DeckControl, address: string) =>
  telling(async () => {
    const response = await fetch(address)
    if (!response.ok) throw new Error('The picture could not be read.')
    const file = await response.blob()
    await addPictures(deck, [new File([file], 'picture.gif', { type: 'image/gif' })])
  })

/**
 * Cuts a picture to a part of it, in percent. The part is a picture of its own: what was cut away would still be there for
 * whoever has the deck's link or its file.
 */
export const cropPicture = (
  deck: DeckControl,
  id: string,
  part: { x: number; y: number; width: number; height: number },
) =>
  telling(async () => {
    const element = deck.stage.element(id)
    if (!element) return
    const address = await pictureAddress(readText(element.content.src, ''))
    const picture = await openPicture(address ?? '', 'anonymous')
    const [wide, high] = [picture.naturalWidth, picture.naturalHeight]
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round((wide * part.width) / 100))
    canvas.height = Math.max(1, Math.round((high * part.height) / 100))
    canvas
      .getContext('2d')!
      .drawImage(picture, (-wide * part.x) / 100, (-high * part.y) / 100, wide, high)
    const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
    if (!blob) throw new Error('The picture could not be cut.')
    const { id: deckId, workspace_id } = deck.lists().deck
    const file = new File([blob], 'cropped.png', { type: 'image/png' })
    const src = await uploadDeckPicture(file, deckId, workspace_id)
    const { x, y, width } = element
    const height = (width * canvas.height) / canvas.width
    deck.update(id, { x, y, width, height, content: { ...element.content, src } })
  })
