import { createHash } from 'node:crypto'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'

const bucket = 'inkseal-documents'

/** Where a file of an agreement lies, from the workspace's folder on; the table keeps its address. */
export const pathOfFile = (address: string | null): string | undefined =>
  address?.split(`/${bucket}/`)[1]?.split('?')[0]

export const digestOf = (bytes: Uint8Array): string =>
  createHash('sha256').update(bytes).digest('hex')

export async function readAgreementFile(host: FunctionHost, path: string): Promise<Uint8Array> {
  const { data, error } = await asService(host).storage.from(bucket).download(path)
  if (error) throw new Refusal(409, 'file_missing', 'The file of this agreement can’t be read.')
  return new Uint8Array(await data.arrayBuffer())
}

/** Reads a file that must still be the one with this digest. */
export async function readUnchanged(
  host: FunctionHost,
  path: string,
  sha256: string,
): Promise<Uint8Array> {
  const bytes = await readAgreementFile(host, path)
  if (digestOf(bytes) === sha256) return bytes
  throw new Refusal(
    409,
    'file_changed',
    'The stored file of this agreement is no longer the one that was sent. Nobody should sign or rely on it.',
  )
}

export async function storeAgreementFile(
  host: FunctionHost,
  path: string,
  bytes: Uint8Array,
): Promise<string> {
  const files = asService(host).storage.from(bucket)
  dataOf(await files.upload(path, bytes, { contentType: 'application/pdf' }))
  return files.getPublicUrl(path).data.publicUrl
}

/**
 * An address that opens a file for an hour, from the backend's own root on: the page knows by which name
 * it reaches the backend, which on a phone is another than here.
 */
export async function openFileFor(host: FunctionHost, path: string): Promise<string> {
  const { data, error } = await asService(host).storage.from(bucket).createSignedUrl(path, 3600)
  if (error) throw new Refusal(409, 'file_missing', 'The file of this agreement can’t be read.')
  const { pathname, search } = new URL(data.signedUrl)
  return pathname + search
}
