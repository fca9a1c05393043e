import type { Json } from '#lib/database.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { readReturns } from '../mail/readReturns.ts'
import { sendLetters } from '../mail/sendLetters.ts'
import type { DueHandlers } from './handlers.ts'
import { sendLateInvitation } from './sendLateInvitation.ts'

export const mailHandlers: DueHandlers = {
  'send-letters': sendLetters,
  'read-returned-mail': readReturns,
  'send-invitation': sendLateInvitation,
  'tell-of-letters': async (payload, host) => {
    const { app, events } = readObject(payload)
    const told = { p_app: readText(app, ''), p_events: events as Json }
    const { error } = await asService(host).rpc('tell_of_letters', told)
    if (error) throw error
  },
}
