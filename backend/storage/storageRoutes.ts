import { Hono } from 'hono'
import type { BackendContext } from '../context.ts'
import { bucketRoutes } from './bucketRoutes.ts'
import { openObjectStore } from './objectStore.ts'
import { presignedRoutes } from './presignedRoutes.ts'

/** Stored files, served under `/storage/v1`. */
export function storageRoutes(context: BackendContext): Hono {
  const store = openObjectStore(context)
  return new Hono()
    .route('/s3', presignedRoutes(context, store))
    .route('/', bucketRoutes(context, store))
}
