import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createClient } from '@supabase/supabase-js'
import { sign } from 'hono/jwt'
import { migratedSnapshot } from '../../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../../backend/engine/openEngine.ts'
import type { Database } from '../../src/lib/database.generated.ts'
import type { Figure } from '../bench.ts'
import { medianTime } from '../median.ts'
import { startProcess } from './parts/startProcess.ts'

const tickets = Number(process.env.TICKETS ?? 200_000)
const secret = 'a secret for a bench, long enough to sign with'
const [ann, workspace] = [crypto.randomUUID(), crypto.randomUUID()]

/** Years of a busy helpdesk: five messages for each ticket, and two thousand tickets that aren't closed. */
async function fillDesk(data: string) {
  await mkdir(data, { recursive: true })
  await writeFile(join(data, 'settings.env'), `SECRET=${secret}\n`)
  const engine = await openEngine({
    folder: join(data, 'database'),
    snapshot: await migratedSnapshot(),
    ownerLimit: Infinity,
  })
  await engine.asOwner(async (db) => {
    await db.exec(`
      insert into auth.users (id, email, email_confirmed_at) values ('${ann}', 'ann@example.com', now());
      insert into public.workspaces (id, name, created_by) values ('${workspace}', 'Northwind', '${ann}');
      set local session_replication_role = replica;
      insert into public.assistra_contacts (id, workspace_id, name, email)
      select md5('c' || n)::uuid, '${workspace}', 'Customer ' || n, 'customer' || n || '@example.com'
      from generate_series(1, ${tickets / 4}) n;
      insert into public.assistra_tickets
        (id, workspace_id, ticket_number, subject, status, contact_id, assignee_id, waiting_since, created_at, updated_at, resolved_at, closed_at)
      select md5('t' || n)::uuid, '${workspace}', n, 'Question about order ' || n % 9973,
        case when n > ${tickets} - 2000 then 'open' else 'closed' end, md5('c' || 1 + n % ${tickets / 4})::uuid, '${ann}',
        case when n > ${tickets} - 2000 then at end, at, at,
        case when n <= ${tickets} - 2000 then at + interval '5 hours' end, case when n <= ${tickets} - 2000 then at + interval '5 hours' end
      from (select n, now() - (${tickets} - n) * interval '5 minutes' as at from generate_series(1, ${tickets}) n) t;
      insert into app.assistra_numbers values ('${workspace}', ${tickets});`)
    for (let from = 1; from <= tickets; from += 20_000) {
      await db.exec(`insert into public.assistra_messages (workspace_id, ticket_id, body, sender_type, created_at)
        select '${workspace}', md5('t' || n)::uuid,
          'Hello, this is about my order ' || n || '. The ' || (array['lamp','chair','desk','shelf','sofa'])[1 + n % 5] || ' number ' || n * m % 99991 || ' did not arrive.',
          case m % 2 when 0 then 'agent' else 'customer' end, now() - (${tickets} - n) * interval '5 minutes' + m * interval '1 minute'
        from generate_series(${from}, ${from + 19_999}) n, generate_series(1, 5) m`)
    }
  })
  await engine.asOwner((db) => db.exec('analyze'))
  await engine.close()
}

/** How long each view of the helpdesk waits for the server, with 200,000 tickets and a million messages. */
export default async function benchHelpdesk(): Promise<Figure[]> {
  const data = await mkdtemp(join(tmpdir(), 'bench-'))
  await fillDesk(data)
  const { url, anonKey, stop } = await startProcess(data)
  const claims = { sub: ann, role: 'authenticated', aud: 'authenticated' }
  const exp = Math.floor(Date.now() / 1000) + 3600
  const token = await sign({ ...claims, email: 'ann@example.com', exp }, secret, 'HS256')
  const client = createClient<Database>(url, anonKey, { accessToken: async () => token })
  const must = async (answer: PromiseLike<{ error: unknown }>) => {
    const { error } = await answer
    if (error) throw error
  }
  const open = () => client.from('assistra_tickets').select('*, contact:assistra_contacts (name)')
  const one = client
    .from('assistra_tickets')
    .select('id')
    .eq('ticket_number', tickets / 2)
    .single()
  const ticket_id = (await one).data?.id ?? ''
  const month = new Date(Date.now() - 30 * 86_400_000).toISOString()
  const find = (p_text: string) =>
    client.rpc('assistra_find_tickets', { p_workspace_id: workspace, p_text })
  const views: Record<string, () => PromiseLike<{ error: unknown }>> = {
    'open tickets, a page of 1000': () =>
      open().eq('workspace_id', workspace).neq('status', 'closed').order('id').range(0, 999),
    'closed tickets': () =>
      open()
        .match({ workspace_id: workspace, status: 'closed' })
        .order('updated_at', { ascending: false })
        .order('id')
        .limit(51),
    'a conversation': () =>
      client
        .from('assistra_messages')
        .select('*, files:assistra_attachments (id)')
        .eq('ticket_id', ticket_id)
        .order('created_at')
        .order('id'),
    customers: () =>
      client
        .from('assistra_contacts')
        .select()
        .eq('workspace_id', workspace)
        .order('name')
        .order('id')
        .limit(200),
    'the report of a month': () =>
      client.rpc('assistra_report', {
        p_workspace_id: workspace,
        p_from: month,
        p_to: new Date().toISOString(),
        p_zone: 'UTC',
      }),
    'a search for a rare word': () => find('4711'),
    'a search for a common word': () => find('lamp'),
    'an answer': () =>
      client.from('assistra_messages').insert({
        workspace_id: workspace,
        ticket_id,
        body: 'It leaves today.',
        is_internal: true,
      }),
  }
  const figures: Figure[] = []
  for (const [what, view] of Object.entries(views)) {
    const time = await medianTime(() => must(view()), 9)
    figures.push({ what, measured: `${Math.round(time)} ms`, promised: 'at most 300 ms' })
  }
  await stop()
  await rm(data, { recursive: true })
  return figures
}
