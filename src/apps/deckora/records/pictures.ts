import { resolveStorageSource } from '#core/files/storageObjects.ts'
import {
  openPictureStore,
  pictureAddress,
  useMemberPicture,
} from '#core/stage/picture/pictureStore.ts'
import type { NewElement, SlidePlan } from '../model/slide.ts'

const { upload, own } = openPictureStore('deckora')

/** Puts a picture into a deck's own folder, from which alone its link shows any, and gives its address. */
export const uploadDeckPicture = upload

const isOurs = (stored: string) => Boolean(resolveStorageSource({ url: stored }).resolved)
const isHeld = (stored: string) => /^(?:data:image\/|blob:)/.test(stored)

/** The address at which a slide's picture opens. One from elsewhere isn't fetched: its owner would learn who looks. */
export function useSlidePicture(stored: string): { url?: string; failed?: boolean } {
  const member = useMemberPicture(isOurs(stored) ? stored : '')
  if (isOurs(stored)) return member
  return isHeld(stored) ? { url: stored } : { failed: true }
}

/** The same for files, and for what is fetched before a show. */
export async function slidePictureAddress(stored: string): Promise<string | undefined> {
  if (isOurs(stored)) return pictureAddress(stored)
  return isHeld(stored) ? stored : undefined
}

/** A slide whose pictures lie in the folder of the deck in which it will stand. */
export async function withOwnPictures<S extends SlidePlan>(
  slide: S,
  deckId: string,
  workspaceId: string,
): Promise<S> {
  const ownOf = async (address: string) => {
    try {
      return await own(address, deckId, workspaceId)
    } catch {
      // It is gone, or the reader may not see it. The rest of the slide comes all the same.
      return address
    }
  }
  const change = async <E extends NewElement>(element: E): Promise<E> => {
    const { content } = element
    if (typeof content.src === 'string') {
      return { ...element, content: { ...content, src: await ownOf(content.src) } }
    }
    if (!Array.isArray(content.children)) return element
    const children = await Promise.all(content.children.map(change))
    return { ...element, content: { ...content, children } }
  }
  const { background } = slide
  return {
    ...slide,
    elements: await Promise.all(slide.elements.map(change)),
    background:
      background?.type === 'image'
        ? { ...background, value: await ownOf(background.value) }
        : background,
  }
}
