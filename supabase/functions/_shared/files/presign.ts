/**
 * Addresses that carry their own permission, as every S3-compatible store reads them (AWS
 * Signature Version 4 in the query).
 */
import { createHash, createHmac } from 'node:crypto'
import { sameSecret } from '../rights/sameSecret.ts'

/** A bucket and the key pair that may use it. */
export interface ObjectStore {
  /** Address of the bucket, without a slash at the end. */
  url: string
  region: string
  keyId: string
  secret: string
}

type ObjectMethod = 'GET' | 'HEAD' | 'PUT' | 'POST' | 'DELETE'

interface Permission {
  method: ObjectMethod
  /** Path of the object in the bucket. */
  path: string
  expiresIn: number
  /** For GET: what the file is called where it is saved, if not by its key. */
  fileName?: string
  /** For PUT: the only content type that the address accepts. */
  contentType?: string
  /** For PUT: how many bytes it takes, no more and no fewer. */
  size?: number
  /** For PUT: it stores a new file and replaces none. Only a backend's own store knows this rule. */
  isNew?: boolean
  /** What else the address says, such as which part of an upload it takes. */
  query?: Record<string, string>
}

/** The longest time that the signature's format allows. */
export const longestLife = 7 * 24 * 3600

export function presign(
  store: ObjectStore,
  { method, path, expiresIn, fileName, contentType, size, isNew, query: more = {} }: Permission,
  now = new Date(),
): string {
  const date = now.toISOString().replace(/[-:]|\.\d+/g, '')
  const place = `/${path.split('/').map(encode).join('/')}`
  const url = new URL(store.url + place)
  // An address with ".." in it is another address.
  if (!url.pathname.endsWith(place)) throw new Error(`No object can have the path ${path}`)
  const headers: Record<string, string> = { host: url.host }
  if (contentType) headers['content-type'] = contentType
  if (size !== undefined) headers['content-length'] = String(size)
  const query = new Map([
    ['X-Amz-Algorithm', algorithm],
    ['X-Amz-Credential', `${store.keyId}/${scopeOf(date, store.region)}`],
    ['X-Amz-Date', date],
    ['X-Amz-Expires', String(Math.min(Math.max(Math.round(expiresIn), 1), longestLife))],
    ['X-Amz-SignedHeaders', Object.keys(headers).sort().join(';')],
    ...Object.entries(more),
    ...(isNew ? [['x-new', 'true'] as const] : []),
    ...(fileName ? [[nameParameter, `inline; filename*=UTF-8''${encode(fileName)}`] as const] : []),
  ])
  const signature = sign(store, method, url.pathname, query, headers)
  return `${url.origin}${url.pathname}?${textOf(query)}&X-Amz-Signature=${signature}`
}

/** Every such store answers with the header that this names. */
export const nameParameter = 'response-content-disposition'

type Fault = 'missing' | 'malformed' | 'expired' | 'wrong'

/** What is wrong with the permission that a request carries, if anything. */
export function faultOf(request: Request, store: ObjectStore, now = new Date()): Fault | undefined {
  const url = new URL(request.url)
  const query = new Map(url.searchParams)
  const sent = query.get('X-Amz-Signature')
  if (!sent) return 'missing'
  query.delete('X-Amz-Signature')

  const date = query.get('X-Amz-Date') ?? ''
  const signedAt = Date.parse(
    date.replace(/^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/, '$1-$2-$3T$4:$5:$6Z'),
  )
  const life = Number(query.get('X-Amz-Expires'))
  const names = query.get('X-Amz-SignedHeaders')?.split(';') ?? []
  if (!(signedAt > 0 && life > 0 && life <= longestLife) || !names.includes('host')) {
    return 'malformed'
  }

  const headers: Record<string, string> = {}
  // The store answers under one name, whatever a proxy in front of it calls this host.
  for (const name of names) {
    headers[name] = name === 'host' ? new URL(store.url).host : (request.headers.get(name) ?? '')
  }
  const right = sign(store, request.method, url.pathname, query, headers)
  const known = query.get('X-Amz-Credential') === `${store.keyId}/${scopeOf(date, store.region)}`
  if (!known || !sameSecret(sent, right)) return 'wrong'
  return now.getTime() > signedAt + life * 1000 ? 'expired' : undefined
}

const algorithm = 'AWS4-HMAC-SHA256'
const scopeOf = (date: string, region: string) => `${date.slice(0, 8)}/${region}/s3/aws4_request`

function sign(
  { region, secret }: ObjectStore,
  method: string,
  pathname: string,
  query: Map<string, string>,
  headers: Record<string, string>,
): string {
  const date = query.get('X-Amz-Date') ?? ''
  const names = Object.keys(headers).sort()
  const request = [
    method,
    pathname,
    textOf(query),
    ...names.map((name) => `${name}:${headers[name]?.trim()}`),
    '',
    names.join(';'),
    'UNSIGNED-PAYLOAD',
  ].join('\n')
  const digest = createHash('sha256').update(request).digest('hex')
  const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text)
  const key = [date.slice(0, 8), region, 's3', 'aws4_request'].reduce<string | Buffer>(
    (outer, part) => hmac(outer, part).digest(),
    `AWS4${secret}`,
  )
  return hmac(key, [algorithm, date, scopeOf(date, region), digest].join('\n')).digest('hex')
}

/** Every character but letters, digits and -._~ as its bytes, which is stricter than a browser is. */
const encode = (text: string): string =>
  encodeURIComponent(text).replace(
    /[!'()*]/g,
    (char) => `%${char.charCodeAt(0).toString(16).toUpperCase()}`,
  )

const textOf = (query: Map<string, string>): string =>
  [...query]
    .map(([name, value]) => `${encode(name)}=${encode(value)}`)
    .sort()
    .join('&')
