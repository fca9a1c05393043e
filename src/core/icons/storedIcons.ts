import { createContext, useContext, useEffect, useState } from 'react'
import { parseS3Url } from '#core/files/storageObjects.ts'

/** An uploaded icon, by its place in the workspace's files: "<workspace>/glyphen/<key>?v=<time>". */
export interface StoredIconRef {
  workspaceId: string
  app: 'glyphen'
  shortKey: string
}

function readPath(text: string): StoredIconRef | undefined {
  const [workspaceId, app, ...key] = text.split('?')[0]!.split('/').filter(Boolean)
  return workspaceId && app === 'glyphen' && key.length > 0
    ? { workspaceId, app, shortKey: key.join('/') }
    : undefined
}

export function parseStoredIconRef(value: string | null | undefined): StoredIconRef | undefined {
  if (!value || /^(blob|data):/i.test(value)) return undefined
  if (!/^https?:/i.test(value)) return readPath(value)
  const url = URL.parse(value)
  if (!url || url.searchParams.has('X-Amz-Signature') || url.searchParams.has('Signature')) {
    return undefined
  }
  const file = parseS3Url(value)
  if (file) return readPath(`${file.workspaceId}/${file.app}/${file.key}`)
  return /^\/[^/]+\/glyphen\//.test(url.pathname) ? readPath(url.pathname) : undefined
}

export const isImageReference = (value: string): boolean =>
  /^(https?:|data:|blob:)/i.test(value) || parseStoredIconRef(value) !== undefined

type Sign = (file: StoredIconRef) => Promise<string>

/** In seconds. */
const life = 300

const signAsMember: Sign = async ({ app, workspaceId, shortKey }) => {
  // Loaded here, since most pages show no uploaded icon.
  const { getCachedSignedUrl } = await import('#core/files/signedUrls.ts')
  return getCachedSignedUrl(app, workspaceId, shortKey, life)
}

/** How uploaded icons are opened; people without an account have another way than members. */
export const SignIconContext = createContext<Sign>(signAsMember)

/** Where the picture of an uploaded icon can be loaded from; empty until that is known. */
export function useSignedIconUrl(value: string | null | undefined): string {
  const sign = useContext(SignIconContext)
  const file = parseStoredIconRef(value)
  const key = file && `${file.workspaceId}/${file.app}/${file.shortKey}`
  const [signed, setSigned] = useState<{ key: string; url: string }>()
  const url = signed?.key === key ? (signed?.url ?? '') : ''
  useEffect(() => {
    if (!key || url) return
    let isWanted = true
    sign(readPath(key)!).then(
      (next) => isWanted && setSigned({ key, url: next }),
      // The place stays as it is while it loads.
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [key, url, sign])
  return key ? url : (value ?? '')
}
