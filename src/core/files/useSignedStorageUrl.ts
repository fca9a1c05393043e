import { useEffect, useState } from 'react'
import { expiryOf, getCachedSignedUrl, margin } from './signedUrls.ts'
import {
  objectPath,
  type ResolvedSource,
  resolveStorageSource,
  type StorageSource,
} from './storageObjects.ts'

interface Shown {
  url?: string
  isLoading: boolean
  error?: Error
}

/** The address at which a stored file can be shown, kept fresh for as long as it is on screen. */
export function useSignedStorageUrl(source: StorageSource | null | undefined): Shown {
  const { resolved, passthrough } = resolveStorageSource(source)
  const identity = resolved ? `${objectPath(resolved)}|${resolved.ttlSeconds}` : (passthrough ?? '')
  const first: Shown = { url: passthrough, isLoading: Boolean(resolved) }
  const [state, setState] = useState({ identity, ...first })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the identity stands for the source, which callers write anew for every render
  useEffect(() => {
    if (resolved) return keepSigned(resolved, (next) => setState({ identity, ...next }))
  }, [identity])

  // What was loaded for another file must not appear as this one.
  const { identity: loaded, ...shown } = state
  return loaded === identity ? shown : first
}

/** Shows a signed address, and a new one before it ends. Returns how to stop. */
function keepSigned(
  file: NonNullable<ResolvedSource['resolved']>,
  show: (next: Shown) => void,
): () => void {
  const { app, workspaceId, key, ttlSeconds } = file
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopped = false
  let url: string | undefined

  const load = async () => {
    try {
      url = await getCachedSignedUrl(app, workspaceId, key, ttlSeconds)
      if (stopped) return
      show({ url, isLoading: false })
      // Another screen may have asked for this address long ago, so its own end counts.
      timer = setTimeout(load, Math.max(30_000, expiryOf(file) - margin - Date.now()))
    } catch (error) {
      if (!stopped) show({ url, isLoading: false, error: error as Error })
    }
  }
  void load()
  return () => {
    stopped = true
    clearTimeout(timer)
  }
}
