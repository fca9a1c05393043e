import { getCachedSignedUrl } from '#core/files/signedUrls.ts'
import type { StorageObjectRef } from '#core/files/storageObjects.ts'
import { storedFileOf } from './blocks/media/fileAddress.ts'
import { type PastedPicture, pictureMark } from './cleanPaste.ts'

/**
 * Of a text copied in one of our editors, hands over the pictures that lie elsewhere than those of the text it goes to:
 * its readers may not see them there, and they go when that other text does.
 */
export function copyPictures(
  html: string,
  home: Omit<StorageObjectRef, 'key'>,
  keep: (pictures: PastedPicture[]) => void,
): string {
  if (!html.includes('data-pm-slice')) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const copied = [...body.querySelectorAll('img')].flatMap((picture): PastedPicture[] => {
    const attributes = [...picture.attributes].map(({ name, value }) => [name, value])
    const stored = storedFileOf(Object.fromEntries(attributes))
    if (!stored || (stored.app === home.app && stored.workspaceId === home.workspaceId)) return []
    const mark = pictureMark()
    const line = body.ownerDocument.createElement('p')
    line.textContent = mark
    // Says how what was copied fits into the text.
    const slice = picture.getAttribute('data-pm-slice')
    if (slice !== null) line.setAttribute('data-pm-slice', slice)
    picture.replaceWith(line)
    const name = picture.alt || 'Picture'
    return [
      { file: new File([], name, { type: 'image/png' }), mark, load: () => load(stored, name) },
    ]
  })
  if (copied.length === 0) return html
  keep(copied)
  return body.innerHTML
}

async function load({ app, workspaceId, key }: StorageObjectRef, name: string): Promise<File> {
  const answer = await fetch(await getCachedSignedUrl(app, workspaceId, key, 3600))
  if (!answer.ok) throw new Error('The picture could not be read where it lies.')
  const content = await answer.blob()
  return new File([content], name, { type: content.type })
}
