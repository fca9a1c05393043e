import { asService } from '../clients.ts'
import type { FunctionHost } from '../host.ts'
import { sendNoticeMail } from './sendNoticeMail.ts'
import { sendWelcomeMail } from './sendWelcomeMail.ts'

/** Does one piece of due work; when it throws, the work is tried again later. */
export type DueHandler = (payload: unknown, host: FunctionHost) => Promise<void>

/** What `schedule_work` can be asked for, by kind. */
export const dueHandlers: Record<string, DueHandler | undefined> = {
  'notice-mail': sendNoticeMail,
  'valuation-expiry': warnOfExpiry,
  'welcome-mail': sendWelcomeMail,
}

async function warnOfExpiry(_: unknown, host: FunctionHost): Promise<void> {
  const { error } = await asService(host).rpc('sharewick_warn_of_expiry')
  if (error) throw error
}
