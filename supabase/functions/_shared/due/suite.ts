/*
 * Maps the kinds of work that belong to no single app to their handlers, and clears a workspace's
 * leftover files in repeated passes.
 */
import { z } from 'zod'
import { removeOrphans } from '../files/removeOrphans.ts'
import { deliverWebhook } from '../outgoing/deliverWebhook.ts'
import { runRule } from '../rules/runRule.ts'
import type { DueHandlers } from './handlers.ts'
import { sendWelcomeMail } from './sendWelcomeMail.ts'

const deleted = z.object({ workspace_id: z.uuid() })

export const suiteHandlers: DueHandlers = {
  'welcome-mail': sendWelcomeMail,
  'webhook-delivery': deliverWebhook,
  'workspace-files': async (payload, host) => {
    const { workspace_id } = deleted.parse(payload)
    // The empty body is meant: each call removes one portion, and the loop ends at the first
    // answer without hasMore.
    while ((await removeOrphans(host, { p_workspace_id: workspace_id })).hasMore);
  },
  rule: runRule,
}
