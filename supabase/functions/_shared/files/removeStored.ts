import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { objectStoreOf } from './objectStoreOf.ts'
import { presign } from './presign.ts'

/** Removes files from the suite's own store, each named by its whole path. One that is already gone is fine. */
export async function removeStored(host: FunctionHost, paths: readonly string[]): Promise<void> {
  const store = objectStoreOf(host)
  await Promise.all(
    paths.map(async (path) => {
      const url = presign(store, { method: 'DELETE', path, expiresIn: 60 })
      const { ok, status } = await host.fetch(url, { method: 'DELETE' })
      if (!ok && status !== 404) {
        throw new Refusal(502, 'storage_failed', `The file store did not remove ${path}.`)
      }
    }),
  )
  dataOf(await asService(host).rpc('forget_uploads', { p_paths: [...paths] }))
}
