import { createHash } from 'node:crypto'
import { mkdir, open, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { HubProgressEvent } from '#desktop/bridge.ts'
import { makerDomain } from '#desktop/origins.ts'
import { isMakerAddress } from './catalog.ts'

const PROGRESS_INTERVAL_MS = 150

interface Download {
  appId: string
  url: string
  destination: string
  /** Base64 of the digest that the catalog promises. */
  sha512: string
  size: number
  signal: AbortSignal
  request: typeof fetch
  emitProgress: (event: HubProgressEvent) => void
}

/** Writes an installer to disk piece by piece, and keeps it only if it is the one that was published. */
export async function downloadWithProgress(download: Download): Promise<void> {
  const { appId, url, destination, sha512, size, signal, request, emitProgress } = download
  const response = await request(url, { cache: 'no-store', signal })
  assertMakerAddress(response.url)
  if (!response.ok || !response.body) {
    throw new Error(`Download failed with status ${response.status}`)
  }
  await mkdir(dirname(destination), { recursive: true })
  const stated = Number(response.headers.get('content-length'))
  const total = stated > 0 ? stated : size || 0

  const digest = createHash('sha512')
  const file = await open(destination, 'w', 0o700)
  let transferred = 0
  let lastEvent = 0
  try {
    for await (const chunk of response.body) {
      digest.update(chunk)
      transferred += chunk.length
      await file.writeFile(chunk)
      if (Date.now() - lastEvent <= PROGRESS_INTERVAL_MS && transferred !== total) continue
      lastEvent = Date.now()
      const percent = total > 0 ? Math.min(100, (transferred / total) * 100) : 0
      emitProgress({ appId, phase: 'downloading', percent, transferred, total })
    }
  } finally {
    await file.close()
  }

  emitProgress({ appId, phase: 'verifying' })
  if (digest.digest('base64') !== sha512) {
    await rm(destination, { force: true })
    throw new Error('Installer checksum mismatch; download discarded')
  }
}

/** Also for the address that the server sent us on to. */
export function assertMakerAddress(url: string): void {
  if (!isMakerAddress(url)) {
    throw new Error(`Installer URL is outside the ${makerDomain} domain`)
  }
}
