/*
 * Removes from storage those of a workspace's listed pictures that the database calls unused. The
 * payload is parsed first, so a malformed one throws before anything is removed.
 */
import { z } from 'zod'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeStored } from '../files/removeStored.ts'
import type { DueHandlers } from './handlers.ts'

const pictures = z.object({ workspace_id: z.uuid(), keys: z.array(z.string()) })

export const offerlyHandlers: DueHandlers = {
  'offerly-pictures': async (payload, host) => {
    const { workspace_id: p_workspace_id, keys: p_keys } = pictures.parse(payload)
    // Asked when the work runs, so the database decides, not the list.
    const unused = dataOf(
      await asService(host).rpc('offerly_unused_pictures', { p_workspace_id, p_keys }),
    )
    await removeStored(
      host,
      unused.map((key) => `${p_workspace_id}/offerly/${key}`),
    )
  },
}
