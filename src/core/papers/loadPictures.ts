import { openPicture } from '#core/files/openPicture.ts'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { getCachedSignedUrl } from '#core/files/signedUrls.ts'
import { storedFileOf } from '#core/richText/blocks/media/fileAddress.ts'
import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'

/**
 * The pictures of a text as a paper takes them, by their nodes, and the logo by its address. One
 * that can't be loaded is left out: its description stands in its place.
 */
export async function loadPictures(content: RichDocument, logo: string | null = null) {
  const found = new Map<RichNode | string, string>()
  const wanted: Promise<void>[] = []
  const load = async (key: RichNode | string, address: Promise<string>) => {
    try {
      found.set(key, await asPng(await address))
    } catch (error) {
      console.error('A picture of this text could not be loaded:', error)
    }
  }
  walkDoc(content, (node) => {
    if (node.type === 'image') wanted.push(load(node, addressOf(node)))
  })
  if (logo) wanted.push(load(logo, Promise.resolve(publicFileAddress(logo))))
  await Promise.all(wanted)
  return found
}

async function addressOf(node: RichNode): Promise<string> {
  const address = textAttribute(node, 'src') ?? ''
  // Readers with a link get addresses that are signed, and may not ask for others.
  const isSigned = /[?&]X-Amz-Signature=/i.test(address) && !node.attrs?.['data-s3-key']
  const file = isSigned ? undefined : storedFileOf(node.attrs ?? {})
  return file ? getCachedSignedUrl(file.app, file.workspaceId, file.key, 3600) : address
}

async function asPng(address: string): Promise<string> {
  if (/^data:image\/(png|jpeg)/.test(address)) {
    // One that is damaged would take the whole file along.
    await openPicture(address)
    return address
  }
  const answer = await fetch(address)
  if (!answer.ok) throw new Error(`The store answered ${answer.status}`)
  const file = URL.createObjectURL(await answer.blob())
  try {
    const picture = await openPicture(file)
    const canvas = document.createElement('canvas')
    // A drawing may have no size of its own, and more than this no printer shows.
    const scale = Math.min(1, 2400 / (picture.naturalWidth || 1))
    canvas.width = Math.round((picture.naturalWidth || 600) * scale)
    canvas.height = Math.round((picture.naturalHeight || 400) * scale)
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/png')
  } finally {
    URL.revokeObjectURL(file)
  }
}
