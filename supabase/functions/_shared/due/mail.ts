import { readReturns } from '../mail/readReturns.ts'
import { sendLetters } from '../mail/sendLetters.ts'
import type { DueHandlers } from './handlers.ts'

export const mailHandlers: DueHandlers = {
  'send-letters': sendLetters,
  'read-returned-mail': readReturns,
}
