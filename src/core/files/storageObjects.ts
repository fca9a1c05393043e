import { pageSettings } from '#core/data/pageSettings.ts'
import { isStorageKey } from '#lib/storageKey.ts'
import { publicFileAddress } from './publicFileAddress.ts'

/** Names one stored file: every app keeps its files apart in each workspace. */
export interface StorageObjectRef {
  workspaceId: string
  app: string
  key: string
}

/** What a screen has in hand of a file: its reference, or an address that may or may not be ours. */
export type StorageSource =
  | (Partial<StorageObjectRef> & { url?: undefined; ttlSeconds?: number })
  | { url: string | null | undefined; ttlSeconds?: number }

export interface ResolvedSource {
  resolved?: StorageObjectRef & { ttlSeconds: number }
  passthrough?: string
}

/** The address of the bucket's objects, also where a hosted project or a store outside keeps them. */
const publicBaseUrl = () =>
  import.meta.env.VITE_STORAGE_URL?.replace(/\/+$/, '') ??
  `${pageSettings().url}/storage/v1/s3/orvane-hub`

export const objectPath = ({ workspaceId, app, key }: StorageObjectRef): string =>
  `${workspaceId}/${app}/${key}`

export const publicUrlOf = (file: StorageObjectRef): string =>
  `${publicBaseUrl()}/${objectPath(file)}`

export function assertStorageKey(key: string): void {
  if (!isStorageKey(key)) throw new Error(`A file can't be stored under the name "${key}".`)
}

/** The file that an address of the suite's buckets names, whether it is signed or not. */
export function parseS3Url(url: string): StorageObjectRef | undefined {
  const [workspaceId, second, third, ...rest] = pathOf(url)?.split(/[?#]/)[0]?.split('/') ?? []
  if (!workspaceId || !second || third === undefined) return undefined
  // The editor keeps each kind of media as an app of its own.
  if (second === 'editor' && /^(audio|images|videos)$/.test(third) && rest.length > 0) {
    return { workspaceId, app: `editor/${third}`, key: rest.join('/') }
  }
  return { workspaceId, app: second, key: [third, ...rest].join('/') }
}

function pathOf(url: string): string | undefined {
  const base = `${publicBaseUrl()}/`
  if (url.startsWith(base)) return url.slice(base.length)
  // The bucket stands in the path of a backend's own store, whatever its port was when the address
  // was written down, and in the host name of a store outside.
  return /^https?:\/\/(?:[^/]+\/storage\/v1\/s3\/(?:orvane-hub|orvane-storage)|(?:orvane-hub|orvane-storage)\.[^/]+)\/(.*)$/i.exec(
    url,
  )?.[1]
}

/** What has to be signed before it can be shown, or what can be shown as it is. */
export function resolveStorageSource(source: StorageSource | null | undefined): ResolvedSource {
  if (!source) return {}
  const { ttlSeconds = 3600 } = source
  if (source.url === undefined && 'key' in source) {
    const { workspaceId, app, key } = source
    return workspaceId && app && key ? { resolved: { workspaceId, app, key, ttlSeconds } } : {}
  }
  if (!source.url) return {}
  const file = /^(data|blob):/i.test(source.url) ? undefined : parseS3Url(source.url)
  return file
    ? { resolved: { ...file, ttlSeconds } }
    : { passthrough: publicFileAddress(source.url) }
}
