import { s3Bucket } from '#core/files/s3Bucket.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import type { AddFile, AddPicture } from '../../pictures.ts'

export type MediaKind = 'image' | 'video' | 'audio' | 'file'

type Report = (percent: number) => void

interface Store {
  app: 'editor/images' | 'editor/videos' | 'editor/audio' | 'jotwell'
  folder?: string
  mostBytes: number
  usualType: string
  /** What a file without an active workspace is refused with. */
  homeless: string
}

const mebibyte = 1024 * 1024
const homeless = 'No active workspace — please reload and try again'

const stores: Record<MediaKind, Store> = {
  image: {
    app: 'editor/images',
    mostBytes: 25 * mebibyte,
    usualType: 'image/png',
    homeless,
  },
  video: {
    app: 'editor/videos',
    mostBytes: 250 * mebibyte,
    usualType: 'video/mp4',
    homeless,
  },
  audio: {
    app: 'editor/audio',
    mostBytes: 100 * mebibyte,
    usualType: 'audio/mpeg',
    homeless,
  },
  file: {
    app: 'jotwell',
    folder: 'attachments/',
    mostBytes: 100 * mebibyte,
    usualType: 'application/octet-stream',
    homeless: 'Workspace not ready — try again in a moment.',
  },
}

const names = { image: 'Picture', video: 'Video', audio: 'Audio' }

/** Why a file can't become a node of this kind, if so. */
export function faultOf(kind: MediaKind, file: File): string | undefined {
  const { mostBytes } = stores[kind]
  if (kind === 'file') {
    return file.size > mostBytes ? `File too large (max ${formatFileSize(mostBytes)}).` : undefined
  }
  if (!file.type.toLowerCase().startsWith(`${kind}/`)) {
    return `Please choose ${kind === 'image' ? 'a picture' : kind === 'video' ? 'a video file' : 'an audio file'}`
  }
  if (file.size === 0) return 'This file is empty'
  if (file.size <= mostBytes) return undefined
  return `${names[kind]} must be smaller than ${Math.round(mostBytes / mebibyte)} MB`
}

let lastTime = 0

/** Several files of one name may be dropped at once, and none may take another's place. */
function keyOf({ name }: File): string {
  lastTime = Math.max(Date.now(), lastTime + 1)
  const safe = name.replace(/[^\w.-]+/g, '-').slice(-100)
  return `${lastTime}-${safe || 'file'}`
}

/** Stores a file, and gives the attributes of the node that shows it. */
export async function uploadMedia(
  kind: MediaKind,
  file: File,
  workspaceId: string | undefined,
  onProgress?: Report,
): Promise<Record<string, unknown>> {
  const { app, folder = '', usualType, homeless: reason } = stores[kind]
  const fault = faultOf(kind, file)
  if (fault) throw new Error(fault)
  if (!workspaceId) throw new Error(reason)
  const { data, error } = await s3Bucket(app, workspaceId).upload(folder + keyOf(file), file, {
    contentType: file.type || usualType,
    onProgress,
  })
  if (!data) throw error ?? new Error('Upload failed')
  const { publicUrl, shortKey } = data
  if (!publicUrl && kind === 'audio') throw new Error('Upload succeeded but no URL was returned')
  const place = {
    'data-s3-key': shortKey,
    'data-s3-app': data.app,
    'data-s3-workspace': data.workspaceId,
  }
  const { name, size } = file
  const mimeType = file.type || null
  if (kind === 'image') return { src: publicUrl, alt: name, ...place }
  if (kind === 'file') return { url: publicUrl || null, name, size, mimeType, ...place }
  return { src: publicUrl, mimeType, name, size, url: null, ...place }
}

const kindOf = ({ type }: File): MediaKind =>
  (['video', 'audio'] as const).find((kind) => type.toLowerCase().startsWith(`${kind}/`)) ?? 'file'

/** Where a text's pictures and files go: `<RichTextEditor {...mediaStore(workspaceId)} />`. Call it once. */
export function mediaStore(workspaceId: string | undefined): {
  addPicture: AddPicture
  addFile: AddFile
} {
  const addPicture: AddPicture = async (file, onProgress) =>
    (await uploadMedia('image', file, workspaceId, onProgress)) as { src: string }
  if (workspaceId) addPicture.home = { app: stores.image.app, workspaceId }
  return {
    addPicture,
    addFile: async (file, onProgress) => {
      const kind = kindOf(file)
      return { type: kind, attrs: await uploadMedia(kind, file, workspaceId, onProgress) }
    },
  }
}
