import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { type Owner, ownRows } from './connection.ts'
import { syncCalendar } from './syncCalendar.ts'

const lengths: Record<string, number | undefined> = { hourly: 3_600_000, daily: 86_400_000 }

/** Plans the next sync that happens by itself, once however often it is asked for. */
export async function planSync(host: FunctionHost, owner: Owner, interval: string): Promise<void> {
  const length = lengths[interval]
  if (!length) return
  const { userId, workspaceId } = owner
  const due = Date.now() + length
  dataOf(
    await asService(host).rpc('schedule_work', {
      p_kind: 'dealwright-outlook',
      p_payload: { user_id: userId, workspace_id: workspaceId, lane: userId },
      p_due_at: new Date(due).toISOString(),
      p_occasion: `${userId} ${workspaceId} ${interval} ${Math.floor(due / length)}`,
    }),
  )
}

export async function runPlannedSync(payload: unknown, host: FunctionHost): Promise<void> {
  const { user_id, workspace_id } = readObject(payload)
  const owner = { userId: readText(user_id, ''), workspaceId: readText(workspace_id, '') }
  const link = dataOf(
    await asService(host)
      .from('dealwright_outlook')
      .select('auto_sync_interval')
      .match(ownRows(owner))
      .maybeSingle(),
  )
  if (!link || !lengths[link.auto_sync_interval]) return
  let failure: unknown
  await syncCalendar(host, owner).catch((error) => {
    failure = error
  })
  // Whoever has to sign in anew, or has left, is asked; the run says why.
  if (failure instanceof Refusal && [401, 403, 404, 422].includes(failure.status)) return
  // A bad day of the service doesn't end them.
  await planSync(host, owner, link.auto_sync_interval)
  if (failure) throw failure
}
