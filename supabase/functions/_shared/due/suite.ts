import { deliverWebhook } from '../outgoing/deliverWebhook.ts'
import { runRule } from '../rules/runRule.ts'
import type { DueHandlers } from './handlers.ts'
import { sendWelcomeMail } from './sendWelcomeMail.ts'

export const suiteHandlers: DueHandlers = {
  'welcome-mail': sendWelcomeMail,
  'webhook-delivery': deliverWebhook,
  rule: runRule,
}
