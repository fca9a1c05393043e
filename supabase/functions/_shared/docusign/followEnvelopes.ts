import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { hasAccount } from './account.ts'
import { readEnvelopes } from './envelopes.ts'

/** DocuSign lets nobody ask for the same envelope more often than every quarter of an hour. */
const pause = 16 * 60_000

/** Has the backend ask soon where open envelopes stand. One such question waits at a time. */
export async function scheduleLook(db: Client): Promise<void> {
  const next = Math.ceil((Date.now() + pause) / pause) * pause
  dataOf(
    await db.rpc('schedule_work', {
      p_kind: 'docusign-status',
      p_due_at: new Date(next).toISOString(),
      p_occasion: new Date(next).toISOString(),
    }),
  )
}

const atOnce = 100

/** Somebody may still sign. */
const open = ['created', 'sent', 'delivered', 'signed', 'processing']

/** Asks for all open envelopes, and again later while there are any. */
export async function followEnvelopes(_: unknown, host: FunctionHost): Promise<void> {
  if (!hasAccount(host)) return
  const db = asService(host)
  let after = ''
  let isOpen = false
  for (;;) {
    const data = dataOf(
      await db
        .from('sharewick_docusign_envelopes')
        .select('envelope_id')
        .in('status', open)
        .gt('envelope_id', after)
        .order('envelope_id')
        .limit(atOnce),
    )
    const ids = data.map(({ envelope_id }) => envelope_id)
    if (ids.length === 0) break
    after = ids.at(-1)!
    const envelopes = await readEnvelopes(host, ids)
    isOpen ||= envelopes.some(({ status }) => open.includes(status))
    dataOf(await db.rpc('sharewick_note_docusign', { p_envelopes: envelopes }))
  }
  if (isOpen) await scheduleLook(db)
}
