import { ownMediaPath, ownMediaPaths } from '#lib/forms/theme.ts'
import type { JsonObject } from '#lib/read.ts'
import { mediaAddress } from '../player/formLook.ts'
import { uploadMedia } from '../records/media.ts'

/** Larger films and recordings stay where they are. */
export const mostHeldMB = 10

const asText = (content: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(content)
  })

/** The pictures, films and sounds of a form as texts, by where they lie, and how many are too large for that. */
export async function heldMedia(form: object) {
  const media: Record<string, string> = {}
  let leftOut = 0
  for (const path of ownMediaPaths(form)) {
    const response = await fetch(mediaAddress(path)!)
    // What is gone can't be seen in the form either.
    if (!response.ok) continue
    const content = await response.blob()
    if (content.size > mostHeldMB * 1024 * 1024) leftOut += 1
    else media[path] = await asText(content)
  }
  return { media, leftOut }
}

/** Stores what a file holds as the reader's own, and has the form name it there. */
export async function withBroughtMedia(form: JsonObject, media: JsonObject, userId: string) {
  let text = JSON.stringify(form)
  for (const path of ownMediaPaths(form)) {
    const [, type, content] =
      /^data:((?:image|video|audio)\/[\w.+-]+);base64,(.+)$/.exec(String(media[path])) ?? []
    if (!type || !content) continue
    const bytes = Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))
    const file = new File([bytes], path, { type })
    const address = await uploadMedia(userId, file, {
      mostMB: mostHeldMB,
      kind: type,
      extension: 'bin',
    })
    text = text.replaceAll(path, ownMediaPath(address)!)
  }
  return JSON.parse(text) as JsonObject
}
