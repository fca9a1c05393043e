/*
 * Runs the Microsoft sign-in that ties a person's account to a workspace, in two calls: `url`
 * begins it and `exchange` finishes it with the code and state. `exchange` then stores the link,
 * removes the person's other accounts for that workspace and plans the sync. `ready` only tells
 * whether the provider is set up, and `disconnect` deletes the account.
 */
import { z } from 'zod'
import { hasProvider } from '../_shared/accounts/providers.ts'
import { beginSignIn, finishSignIn } from '../_shared/accounts/signIn.ts'
import { actionOf } from '../_shared/actionOf.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { planSync } from '../_shared/outlook/autoSync.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const begin = z.object({ workspaceId: z.guid(), redirectUri: z.string().max(2000) })
const exchange = z.object({ code: z.string().max(5000), state: z.string().max(2000) })
const own = z.object({ workspaceId: z.guid() })
/**
 * A union takes the first schema that fits. `own` stands last because it would also fit the body
 * of `begin` and drop its `redirectUri`.
 */
export const body = z.union([begin, exchange, own])

const scopes = ['Calendars.ReadWrite', 'Contacts.ReadWrite']

const ofPerson = (user_id: string, workspace_id: string) => ({
  user_id,
  workspace_id,
  app: 'dealwright',
  provider: 'microsoft',
})

/** Connects somebody's own Outlook account with a workspace's CRM, and lets go of it. */
export default async function outlookAuth(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const action = actionOf(request, ['ready', 'url', 'exchange', 'disconnect'])
  // Answered before a body is read or a workspace is known, so no role is checked.
  if (action === 'ready') return reply({ isSetUp: hasProvider(host, 'microsoft') })
  const db = asService(host)

  if (action === 'url') {
    const { workspaceId, redirectUri } = await readBody(request, begin)
    await requireWorkspaceRole(person, workspaceId, 'editor')
    const url = await beginSignIn(person, host, {
      provider: 'microsoft',
      app: 'dealwright',
      workspaceId,
      scopes,
      returnTo: redirectUri,
    })
    return reply({ url })
  }
  if (action === 'exchange') {
    const account = await finishSignIn(person, host, await readBody(request, exchange))
    const workspace_id = account.workspace_id ?? ''
    // The workspace comes from the finished sign-in, not from the body, and the role is checked
    // again because it may have changed since `url`.
    await requireWorkspaceRole(person, workspace_id, 'editor')
    // The link moves to the new account before the old one is deleted, since deleting an account
    // takes its connection along. The upsert names no interval, so an existing row keeps its own,
    // which is read back for `planSync`.
    const link = dataOf(
      await db
        .from('dealwright_outlook')
        .upsert({ user_id: person.user.id, workspace_id, account_id: account.id })
        .select('auto_sync_interval')
        .single(),
    )
    // One account at a time: another one takes its place.
    dataOf(
      await db
        .from('connected_accounts')
        .delete()
        .match(ofPerson(person.user.id, workspace_id))
        .neq('id', account.id),
    )
    await planSync(
      host,
      { userId: person.user.id, workspaceId: workspace_id },
      link.auto_sync_interval,
    )
    return reply({ address: account.address, workspaceId: workspace_id })
  }
  const { workspaceId } = await readBody(request, own)
  // Takes the connection along; what came in stays.
  dataOf(await db.from('connected_accounts').delete().match(ofPerson(person.user.id, workspaceId)))
  // Also the answer where no account matched, as deleting no rows is no error.
  return reply({ disconnected: true })
}
