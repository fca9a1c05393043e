/*
 * Maps three kinds of work to their functions; the daily care is a single database call whose
 * error must surface through dataOf.
 */
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeListed } from '../files/removeListed.ts'
import { transcribe } from '../recordings/transcribe.ts'
import type { DueHandlers } from './handlers.ts'

export const gatheronHandlers: DueHandlers = {
  'gatheron-transcribe': transcribe,
  'gatheron-remove-files': removeListed,
  'gatheron-care': async (_, host) => {
    dataOf(await asService(host).rpc('gatheron_care'))
  },
}
