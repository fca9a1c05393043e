import type { FunctionHost } from '../host.ts'
import { sendWelcomeMail } from './sendWelcomeMail.ts'

/** Does one piece of due work; when it throws, the work is tried again later. */
export type DueHandler = (payload: unknown, host: FunctionHost) => Promise<void>

/** What `schedule_work` can be asked for, by kind. */
export const dueHandlers: Record<string, DueHandler | undefined> = {
  'welcome-mail': sendWelcomeMail,
}
