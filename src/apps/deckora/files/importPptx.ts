/*
 * Turns a PowerPoint file into slide plans in two steps. First the file goes to a function that
 * answers with its title, slides, theme and the grounds that slides share; pictures in that answer
 * are only marks with names from the file's media folder. Once a deck exists, slidesFor unpacks
 * those pictures from the same file, uploads the ones in use and puts their addresses where the
 * marks stood. A caller can thus show the title and count before any picture is uploaded.
 */
import { callFunction } from '#core/data/functions.ts'
import { readText } from '#lib/read.ts'
import { mediaMark, type ReadElement, type ReadSlide } from '#lib/slides/readPptx.ts'
import { readZip } from '#lib/slides/readZip.ts'
import type { SlideBackground, SlideElement, SlidePlan } from '../model/slide.ts'
import { completeTheme, type DeckTheme } from '../model/theme.ts'
import { uploadDeckPicture } from '../records/pictures.ts'
import { captureSlideImage } from './capture.tsx'

const mostMedia = 500 * 1024 * 1024
/** What a browser shows. Others, such as the drawings of older programs, leave an empty frame. */
const types: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
}

/**
 * What is cut from each side, in percent of the whole picture and not in pixels.
 */
interface Crop {
  left: number
  top: number
  right: number
  bottom: number
}

export interface ReadFile {
  title: string
  count: number
  theme: DeckTheme
  /** Puts its pictures into a deck's folder, and gives its slides. */
  slidesFor: (deckId: string, workspaceId: string) => Promise<SlidePlan[]>
}

/** Only the part that is seen: the rest would go along with the deck's link. */
async function cropped(file: Blob, { left, top, right, bottom }: Crop): Promise<Blob> {
  const picture = await createImageBitmap(file)
  // With 10 cut on the left and 30 on the right, a picture 1000 wide keeps 600. It is then drawn
  // at -100, so that the cut parts fall outside the canvas.
  const width = (picture.width * (100 - left - right)) / 100
  const height = (picture.height * (100 - top - bottom)) / 100
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(width)),
    Math.max(1, Math.round(height)),
  )
  canvas
    .getContext('2d')!
    .drawImage(picture, (-picture.width * left) / 100, (-picture.height * top) / 100)
  // Anything but JPEG becomes PNG, which keeps clear parts clear.
  return canvas.convertToBlob({ type: file.type === 'image/jpeg' ? file.type : 'image/png' })
}

const pictureIn = (frame: Pick<ReadElement, 'x' | 'y' | 'width' | 'height'>, src: string) => ({
  ...frame,
  type: 'image',
  rotation: 0,
  locked: true,
  content: { src },
  style: {},
})

/** Reads a PowerPoint file. Its pictures stay on this device until a deck is there that takes them. */
export async function readPptxFile(file: File): Promise<ReadFile> {
  const form = new FormData()
  form.set('file', file)
  const { title, slides, grounds, theme, frame } = await callFunction('deckora-import', form)
  return {
    title: title?.trim() || 'Imported Presentation',
    count: slides.length,
    theme: completeTheme(theme),
    // Each call reads the file again and starts with empty maps, since the uploaded addresses
    // belong to the deck it was called for.
    async slidesFor(deckId, workspaceId) {
      const bytes = new Uint8Array(await file.arrayBuffer())
      const media = readZip(bytes, (name) => name.startsWith('ppt/media/'), mostMedia)
      // Holds promises and not results: the slides are worked on at the same time, and a second
      // one asking during an upload must find it.
      const stored = new Map<string, Promise<string | undefined>>()
      /** Each picture once, however many slides have it. */
      const store = (name: string, crop?: Crop) => {
        // The crop is part of the key, so one picture cropped in two ways is uploaded twice, once
        // for each part.
        const key = `${name} ${JSON.stringify(crop)}`
        const known = stored.get(key)
        if (known) return known
        const work = (async () => {
          const content = media.get(name)
          const type = types[name.split('.').at(-1)!.toLowerCase()]
          // No such entry in the file, or a kind that isn't listed in types: the caller then puts
          // a placeholder or no background.
          if (!content || !type) return undefined
          const whole = new Blob([content as BlobPart], { type })
          const part = crop ? await cropped(whole, crop).catch(() => whole) : whole
          const picture = new File([part], name.split('/').at(-1)!, { type: part.type })
          return uploadDeckPicture(picture, deckId, workspaceId)
        })()
        stored.set(key, work)
        return work
      }
      const isMedia = (src: string) => src.startsWith(mediaMark)
      const taken = (elements: readonly ReadElement[]): Promise<SlideElement[]> => {
        // All ids are made before any element is built, so that a connector can point to one that
        // comes later in the list.
        const ids = new Map(elements.map(({ key }) => [key, crypto.randomUUID() as string]))
        return Promise.all(
          elements.map(async ({ key, joins: _, ...element }) => {
            // Elements without a key would share one entry in the map, so each of them gets a
            // fresh id here.
            const id = (key && ids.get(key)) || crypto.randomUUID()
            if (element.type === 'connector') {
              const [sourceId, targetId] = [element.content.sourceId, element.content.targetId]
              const ends = {
                sourceId: ids.get(sourceId as string),
                targetId: ids.get(targetId as string),
              }
              return { ...element, id, content: { ...element.content, ...ends } }
            }
            const src = readText(element.content.src, '')
            if (!isMedia(src)) return { ...element, id }
            // The crop is taken out of the content because the stored picture is already cut;
            // kept, it could be applied again.
            const { crop, ...content } = element.content
            const address = await store(src.slice(mediaMark.length), crop as Crop | undefined)
            return address
              ? { ...element, id, content: { ...content, src: address } }
              : {
                  ...element,
                  id,
                  type: 'placeholder',
                  content: { label: 'This picture can’t be shown' },
                }
          }),
        )
      }
      // Colours and other values without a mark pass through unchanged. A picture that can't be
      // stored leaves no background.
      const groundOf = async (
        background: ReadSlide['background'],
      ): Promise<SlideBackground | null> => {
        if (!background || !isMedia(background.value)) return background ?? null
        const value = await store(background.value.slice(mediaMark.length))
        return value ? { type: 'image', value } : null
      }
      const drawn = new Map<string, Promise<SlideBackground | null>>()
      /** What a master draws is one picture behind all its slides: it belongs to none of them. */
      const behind = ({ ground, background }: ReadSlide) => {
        const known = grounds[ground ?? '']
        // A slide's own background comes before that of its master.
        const below = background ?? known?.background
        // A picture that was made for narrower slides goes as far as these.
        const isNarrow = below?.type === 'image' && Math.round(frame.width + frame.height) < 3000
        if (!known?.elements.length && !isNarrow) return groundOf(below)
        // Slides with the same master and the same background share one drawn picture; a different
        // background needs its own.
        const key = JSON.stringify([ground, below])
        const work =
          drawn.get(key) ??
          (async () => {
            const elements = known?.elements ?? []
            // For narrower slides the background is drawn as an image in its frame, first in the
            // list so that the master's elements lie above it.
            const picture = await captureSlideImage(
              isNarrow
                ? {
                    elements: await taken([pictureIn(frame, below.value), ...elements]),
                    background: null,
                  }
                : { elements: await taken(elements), background: await groundOf(below) },
              1,
            )
            const file = await new Promise<Blob | null>((done) =>
              picture.toBlob(done, 'image/jpeg', 0.92),
            )
            // If the canvas can't be encoded, the plain background is used, without what the
            // master draws.
            if (!file) return groundOf(below)
            const named = new File([file], 'background.jpg', { type: 'image/jpeg' })
            const value = await uploadDeckPicture(named, deckId, workspaceId)
            return { type: 'image' as const, value }
          })()
        drawn.set(key, work)
        return work
      }
      // The slides are prepared together but come back in their order. A rejection in any of them
      // rejects the whole import.
      return Promise.all(
        slides.map(
          async (slide): Promise<SlidePlan> => ({
            elements: await taken(slide.elements),
            background: await behind(slide),
            notes: slide.notes,
          }),
        ),
      )
    },
  }
}
