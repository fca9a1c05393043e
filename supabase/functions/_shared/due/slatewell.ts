/*
 * Maps two kinds of due work to a database routine and to the removal of stored files, whose paths
 * come as a list in the payload.
 */
import { readList, readObject } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeStored } from '../files/removeStored.ts'
import type { DueHandlers } from './handlers.ts'

export const slatewellHandlers: DueHandlers = {
  'slatewell-care': async (_, host) => {
    dataOf(await asService(host).rpc('slatewell_care'))
  },
  'slatewell-remove-files': (payload, host) =>
    removeStored(host, readList(readObject(payload).paths).map(String)),
}
