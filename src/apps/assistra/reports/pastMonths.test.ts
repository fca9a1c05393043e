/*
 * Checks against a test backend that the report of a past period stays the same when its tickets,
 * deadlines and people change later. The tests share one workspace with two users, and time passes
 * by moving stored times back, not by waiting.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend({ PAGE_URL: 'http://page.test' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

/** Lets hours pass, seen from the tickets. */
const pass = (hours: number) =>
  backend.context.engine.asOwner(async (db) => {
    // Builds one assignment per column. A time that isn't set stays null, as null less an interval
    // is null.
    const back = (...columns: string[]) =>
      columns.map((column) => `${column} = ${column} - interval '${hours} hours'`).join(', ')
    await db.exec(`
      set app.is_quiet = 'on';
      update assistra_tickets set ${back('created_at', 'resolved_at', 'paused_at', 'first_response_at', 'first_response_due', 'resolution_due', 'resolution_missed_at')};
      update app.assistra_solutions set ${back('solved_at', 'reopened_at')};
      set app.is_quiet = ''`)
    // Runs after the shift, so that it meets the tickets at their new age.
    await db.query('select public.assistra_pass()')
  })

/**
 * Both bounds are in days before now: report(40, 10) covers the time from 40 days ago to 10 days
 * ago.
 */
const report = async (from: number, to: number) => {
  const at = (daysAgo: number) => new Date(Date.now() - daysAgo * 86_400_000).toISOString()
  const { data, error } = await ann.client.rpc('assistra_report', {
    p_workspace_id: workspace_id,
    p_from: at(from),
    p_to: at(to),
    p_zone: 'UTC',
  })
  if (error) throw error
  // Who waits now changes with every message, so it would spoil the comparison with the earlier
  // report.
  const { waiting: _, ...figures } = data as Record<string, unknown>
  return figures
}

it('prints a past month again as it was, whatever happens to its tickets and people', async () => {
  const policies = ann.client.from('assistra_sla_policies')
  await policies
    .insert({ workspace_id, name: 'Usual', priority: 'medium', resolution_hours: 24 })
    .throwOnError()
  const { data: id } = await ann.client.rpc('assistra_create_ticket', {
    p_workspace_id: workspace_id,
    p_ticket: { subject: 'Lamp', assignee_id: ben.id, contact: { name: 'Zoe' } },
  })
  // supabase-js hands errors back as values; throwOnError makes a refused step fail the test at
  // once.
  const change = (values: object) =>
    ann.client.from('assistra_tickets').update(values).eq('id', id!).throwOnError()
  const say = (sender_type: string) =>
    ann.client
      .from('assistra_messages')
      .insert({ workspace_id, ticket_id: id!, body: 'Thanks!', sender_type })
      .throwOnError()
  await pass(5)
  await change({ status: 'resolved' })
  // The ticket is now 30 days and 5 hours old, which puts it inside the window from 40 to 10 days
  // ago. Solved after 5 of its 24 hours, it missed no deadline.
  await pass(30 * 24)
  const printed = await report(40, 10)
  expect(printed).toMatchObject({
    total: 1,
    resolved: 1,
    breaches: 0,
    avgResolutionHours: 5,
    agents: [{ assignee_id: ben.id, name: 'ben', resolvedCount: 1 }],
  })

  await say('customer')
  await policies.update({ resolution_hours: 1 }).eq('name', 'Usual').throwOnError()
  await change({ assignee_id: ann.id, priority: 'critical' })
  await backend.service.from('workspace_members').delete().eq('user_id', ben.id).throwOnError()
  await pass(2)
  expect(await report(40, 10)).toEqual(printed)
  // Today it is open again, and still within what was promised.
  expect(await report(40, 0)).toMatchObject({ resolved: 0, breaches: 0 })

  await say('agent')
  await change({ status: 'resolved' })
  // Solved a second time, the ticket counts 5 hours before the first solution and 2 after it was
  // reopened, hence the 7 below; the 30 days between are left out.
  expect(await report(40, 10)).toEqual(printed)
  // The month in which it stood solved is nobody's work.
  expect(await report(40, 0)).toMatchObject({
    breaches: 0,
    avgResolutionHours: 7,
    agents: [{ assignee_id: ann.id }],
  })
})
