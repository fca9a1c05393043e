/*
 * Maps each kind of finance work to the function that does it. Only the watch is written out here,
 * as it is a single database call; the others are handed on as they are.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { mailCustomReport } from '../finance/mailCustomReport.ts'
import { mailStatement } from '../finance/mailStatement.ts'
import { tellOfAnswer, tellOfPaper } from './financePortalMail.ts'
import type { DueHandlers } from './handlers.ts'
import { mailDigest, tellOfFinance } from './tellOfFinance.ts'

export const fiscoraHandlers: DueHandlers = {
  'fiscora-watch': async (payload, host) => {
    const p_company_id = readText(readObject(payload).company_id, '')
    // An error has to surface through dataOf, or failed work would pass as done.
    dataOf(await asService(host).rpc('ledgra_watch_books', { p_company_id }))
  },
  'fiscora-statement': mailStatement,
  'fiscora-digest': mailDigest,
  'fiscora-notice': tellOfFinance,
  'fiscora-report': mailCustomReport,
  'fiscora-portal-paper': tellOfPaper,
  'fiscora-portal-answer': tellOfAnswer,
}
