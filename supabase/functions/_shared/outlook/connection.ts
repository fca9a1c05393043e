import type { Json } from '#lib/database.generated.ts'
import { readObject } from '#lib/read.ts'
import { openAccount } from '../accounts/signIn.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { openGraph } from './graph.ts'

/** Whose calendar it is, and for which workspace: connections are personal. */
export interface Owner {
  userId: string
  workspaceId: string
}

export const ownRows = ({ userId, workspaceId }: Owner) => ({
  user_id: userId,
  workspace_id: workspaceId,
})

/** Somebody's connection to Outlook, with what it was told about conflicts. */
export async function openOutlook(host: FunctionHost, owner: Owner) {
  const db = asService(host)
  const link = dataOf(
    await db.from('dealwright_outlook').select().match(ownRows(owner)).maybeSingle(),
  )
  if (!link) throw new Refusal(422, 'not_connected', 'Outlook isn’t connected yet.')
  const member = dataOf(
    await db
      .from('workspace_members')
      .select('role')
      .match(ownRows(owner))
      .in('role', ['owner', 'admin', 'editor'])
      .maybeSingle(),
  )
  if (!member) throw new Refusal(403, 'forbidden', 'Only editors of this workspace can sync.')
  const account = dataOf(
    await db.from('connected_accounts').select('address').eq('id', link.account_id).single(),
  )
  return {
    link,
    settings: readObject(link.settings),
    address: account.address.toLowerCase(),
    graph: openGraph(host, await openAccount(host, link.account_id)),
    save: async (change: { calendar_result?: Json; contacts_result?: Json }) =>
      dataOf(await db.from('dealwright_outlook').update(change).match(ownRows(owner))),
  }
}

interface Counts {
  events_created: number
  events_updated: number
  events_skipped: number
  conflicts_found: number
}

/** Does a sync and writes down how it went, also where it fails. */
export async function logged<T extends { counts: Counts }>(
  host: FunctionHost,
  owner: Owner,
  sync_type: 'calendar' | 'contacts',
  work: () => Promise<T>,
): Promise<T> {
  const db = asService(host)
  const run = dataOf(
    await db
      .from('dealwright_outlook_runs')
      .insert({
        ...ownRows(owner),
        sync_type,
        direction: sync_type === 'calendar' ? 'both' : 'import',
      })
      .select('id')
      .single(),
  )
  const end = async (change: object) =>
    dataOf(
      await db
        .from('dealwright_outlook_runs')
        .update({ ...change, completed_at: new Date().toISOString() })
        .eq('id', run.id),
    )
  try {
    const result = await work()
    await end({ ...result.counts, status: 'completed' })
    return result
  } catch (error) {
    await end({
      status: 'failed',
      error_message: error instanceof Error ? error.message : 'It failed.',
    })
    throw error
  }
}
