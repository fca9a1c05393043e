import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { readSupportMail } from '../support/readSupportMail.ts'
import { runTicketRule } from '../support/runTicketRule.ts'
import type { DueHandlers } from './handlers.ts'

export const assistraHandlers: DueHandlers = {
  'assistra-mailbox': readSupportMail,
  'assistra-run': runTicketRule,
  'assistra-pass': async (_, host) => {
    dataOf(await asService(host).rpc('assistra_pass'))
  },
}
