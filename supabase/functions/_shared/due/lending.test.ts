import { expect, it, vi } from 'vitest'
import { openTestBackend } from '../../../../tests/ground/backend.ts'
import type { FunctionHost } from '../host.ts'
import type { Mail } from '../mail/mail.ts'
import { lendingHandlers } from './lending.ts'

it('writes to whom the server looks up, and to a reviewer only while they are one', async () => {
  const backend = await openTestBackend()
  const [owner, ben, cleo] = [
    await backend.user('owner'),
    await backend.user('ben'),
    await backend.user('cleo'),
  ]
  const workspace_id = await backend.workspace(owner, [
    [ben, 'editor'],
    [cleo, 'viewer'],
  ])
  const { data: loan } = await ben.client
    .from('ledgra_loan_applications')
    .insert({ workspace_id, legal_name: 'Harbor & Pine', contact_email: 'contact@harbor.example' })
    .select()
    .single()
  const p_id = loan!.id
  const query = <Row>(text: string) =>
    backend.context.engine.asOwner(async (db) => (await db.query<Row>(text)).rows)
  await query(`update ledgra_loan_applications set status = 'submitted', submitted_at = now()`)
  await owner.client.rpc('ledgra_assign_loan', { p_id, p_assignee_id: cleo.id })
  const decision = { p_id, p_from: 'submitted', p_to: 'rejected', p_notes: 'Too early' }
  expect((await cleo.client.rpc('ledgra_decide_loan', decision)).error).toBeNull()

  const { url, anonKey, serviceKey } = backend.context
  const settings: Record<string, string> = {
    SUPABASE_URL: url,
    SUPABASE_ANON_KEY: anonKey,
    SUPABASE_SERVICE_ROLE_KEY: serviceKey,
    PAGE_URL: 'https://app.example',
  }
  const sendMail = vi.fn(async (_: Mail) => true)
  const host: FunctionHost = {
    env: (name) => settings[name],
    fetch: async (input, init) => backend.app.fetch(new Request(input, init)),
    sendMail,
    finishLater: () => {},
  }
  const due = await query<{ kind: string; payload: unknown }>(
    `select kind, payload from due_work where kind like 'ledgra-loan-%' order by kind`,
  )
  const send = ({ kind, payload }: (typeof due)[number]) => lendingHandlers[kind]!(payload, host)
  for (const work of due) await send(work)
  expect(sendMail.mock.calls.map(([{ to }]) => to)).toEqual([cleo.email, 'contact@harbor.example'])
  expect(sendMail.mock.lastCall![0].text).toContain('Too early')
  expect(sendMail.mock.lastCall![0].text).toContain(`https://app.example/fiscora?loan=${p_id}`)

  // By now nobody reviews it.
  await owner.client.rpc('ledgra_assign_loan', { p_id })
  await send(due[0]!)
  expect(sendMail).toHaveBeenCalledTimes(2)
  await backend.close()
})
