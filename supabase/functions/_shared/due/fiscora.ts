import { mailCustomReport } from '../finance/mailCustomReport.ts'
import { tellOfAnswer, tellOfPaper } from './financePortalMail.ts'
import type { DueHandlers } from './handlers.ts'
import { tellOfFinance } from './tellOfFinance.ts'

export const fiscoraHandlers: DueHandlers = {
  'fiscora-notice': tellOfFinance,
  'fiscora-report': mailCustomReport,
  'fiscora-portal-paper': tellOfPaper,
  'fiscora-portal-answer': tellOfAnswer,
}
