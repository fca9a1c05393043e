/*
 * Passes a person's contact work to one of three helpers: comparing needs just the owner,
 * importing takes a list of ids, and merging takes pairs of records with the fields to set. The
 * lists are limited to 500 entries a call.
 */
import { z } from 'zod'
import { actionOf } from '../_shared/actionOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { compareContacts, importContacts, mergeContacts } from '../_shared/outlook/syncContacts.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const text = z.string().max(500).optional()
/**
 * `strictObject` refuses a merge with a field other than these four, where a plain object would
 * silently drop it. Each of the four may be left out.
 */
const merge = z.object({
  dealwright_id: z.guid(),
  outlook_id: z.string().max(500),
  fields: z.strictObject({ name: text, email: text, phone: text, company: text }),
})
export const body = z.object({
  workspaceId: z.guid(),
  ids: z.array(z.string().max(500)).max(500).optional(),
  merges: z.array(merge).max(500).optional(),
})

/** Compares somebody's address book with the CRM, and brings over what they choose. */
export default async function outlookContacts(request: Request, host: FunctionHost) {
  const { user } = await caller(request, host)
  const action = actionOf(request, ['compare', 'import', 'merge'])
  const { workspaceId, ids = [], merges = [] } = await readBody(request, body)
  const owner = { userId: user.id, workspaceId }
  if (action === 'compare') return reply(await compareContacts(host, owner))
  // "compare" has returned by now, so what isn't "import" is a merge.
  return action === 'import'
    ? reply(await importContacts(host, owner, ids))
    : reply(await mergeContacts(host, owner, merges))
}
