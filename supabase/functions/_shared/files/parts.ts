import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { objectStoreOf } from './objectStoreOf.ts'
import { presign } from './presign.ts'

/** Uploads in parts, as every S3-compatible store takes them. Its answers are XML without attributes. */

const textIn = (xml: string, name: string): string =>
  new RegExp(`<${name}>([^<]*)</${name}>`).exec(xml)?.[1]?.replaceAll('&quot;', '"') ?? ''

async function ask(
  host: FunctionHost,
  method: 'GET' | 'HEAD' | 'POST',
  path: string,
  query: Record<string, string>,
  { body, contentType }: { body?: string; contentType?: string } = {},
) {
  const url = presign(objectStoreOf(host), { method, path, expiresIn: 60, query, contentType })
  const response = await host.fetch(url, {
    method,
    body,
    ...(contentType && { headers: { 'content-type': contentType } }),
  })
  const text = await response.text()
  // A store that begins to answer early can still fail in the end.
  return { status: response.status, text, isFine: response.ok && !text.includes('<Error>') }
}

const failed = (status: number) =>
  new Refusal(502, 'storage_failed', `The file store answered ${status}. Please try again.`)

export async function beginParts(
  host: FunctionHost,
  path: string,
  contentType: string,
): Promise<string> {
  const { status, text, isFine } = await ask(host, 'POST', path, { uploads: '' }, { contentType })
  const id = textIn(text, 'UploadId')
  if (!isFine || !id) throw failed(status)
  return id
}

/** What has arrived, or nothing where there is no such upload: it has ended, or was given up. */
export async function storedParts(host: FunctionHost, path: string, uploadId: string) {
  const parts: { number: number; size: number; tag: string }[] = []
  for (let after = '0'; ; ) {
    const { status, text, isFine } = await ask(host, 'GET', path, {
      uploadId,
      'part-number-marker': after,
    })
    if (status === 404) return undefined
    if (!isFine) throw failed(status)
    for (const [part] of text.matchAll(/<Part>.*?<\/Part>/gs)) {
      parts.push({
        number: Number(textIn(part, 'PartNumber')),
        size: Number(textIn(part, 'Size')),
        tag: textIn(part, 'ETag'),
      })
    }
    if (textIn(text, 'IsTruncated') !== 'true') return parts
    after = textIn(text, 'NextPartNumberMarker')
  }
}

/** Makes one file of the parts. Asked again after its answer was lost, it finds the file. */
export async function endParts(host: FunctionHost, path: string, uploadId: string): Promise<void> {
  const parts = await storedParts(host, path, uploadId)
  if (!parts) {
    const { status } = await ask(host, 'HEAD', path, {})
    if (status === 200) return
    throw new Refusal(410, 'expired', 'This upload was given up. Please begin it anew.')
  }
  const list = parts.map(
    ({ number, tag }) =>
      `<Part><PartNumber>${number}</PartNumber><ETag>${tag.replaceAll('"', '&quot;')}</ETag></Part>`,
  )
  const body = `<CompleteMultipartUpload>${list.join('')}</CompleteMultipartUpload>`
  const { status, isFine } = await ask(
    host,
    'POST',
    path,
    { uploadId },
    { body, contentType: 'application/xml' },
  )
  if (!isFine) throw failed(status)
}
