import { type FunctionHost, requiredEnv } from '../host.ts'
import type { ObjectStore } from './presign.ts'

/** The store that the settings name, for `presign`. */
export function objectStoreOf(host: Pick<FunctionHost, 'env'>): ObjectStore {
  return {
    url: requiredEnv(host, 'STORAGE_URL').replace(/\/+$/, ''),
    region: host.env('STORAGE_REGION') ?? 'us-east-1',
    keyId: requiredEnv(host, 'STORAGE_KEY_ID'),
    secret: requiredEnv(host, 'STORAGE_SECRET'),
  }
}
