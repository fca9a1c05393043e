import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../bench.ts'
import { medianTime } from '../median.ts'
import { agentAt, fillDesk, tickets, workspace } from './parts/desk.ts'
import { measureOutage } from './parts/outage.ts'
import { startProcess } from './parts/startProcess.ts'

/** With 200,000 tickets and a million messages: how long each view waits for the server, and what an outage leaves. */
export default async function benchHelpdesk(): Promise<Figure[]> {
  const data = await mkdtemp(join(tmpdir(), 'bench-'))
  await fillDesk(data)
  const backend = await startProcess(data)
  const client = await agentAt(backend)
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
  await backend.stop()
  figures.push(...(await measureOutage(data)))
  await rm(data, { recursive: true })
  return figures
}
