import { readList, readObject } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeStored } from '../files/removeStored.ts'
import type { DueHandlers } from './handlers.ts'

export const deckoraHandlers: DueHandlers = {
  'deckora-care': async (_, host) => {
    dataOf(await asService(host).rpc('deckora_care'))
  },
  'deckora-remove-files': (payload, host) =>
    removeStored(host, readList(readObject(payload).paths).map(String)),
}
