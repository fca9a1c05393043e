import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import type { ObjectStore } from './presign.ts'

/** The store that the settings name, for `presign`. */
export function objectStoreOf(host: Pick<FunctionHost, 'env'>): ObjectStore {
  const [url, keyId, secret] = ['STORAGE_URL', 'STORAGE_KEY_ID', 'STORAGE_SECRET'].map(host.env)
  if (!url || !keyId || !secret) {
    throw new Refusal(503, 'storage_not_set_up', 'File storage is not set up.')
  }
  return {
    url: url.replace(/\/+$/, ''),
    region: host.env('STORAGE_REGION') ?? 'us-east-1',
    keyId,
    secret,
  }
}
