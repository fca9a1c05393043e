/*
 * Brings the same two tickets into one workspace twice, then writes them as CSV and brings them
 * into a second one, all against a test backend. bringIn takes rows the way of an import, from
 * matched columns to the database call, and table reads them back through the export, so that what
 * went in can be compared with what comes out. The steps build on one another: the number expected
 * near the end depends on the first import.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { readCsv, writeCsv } from '#lib/csv.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { ticketTable } from './exportTickets.ts'
import { ticketFields, ticketOfFile } from './ticketFile.ts'

let backend: TestBackend
let ann: TestUser
// The user is made by the backend, so the backend has to be open first. The one test works with
// this pair.
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
})
afterAll(() => backend.close())

/**
 * Any assignee id is written as Ann, and a missing one gives no member, which leaves the Agent
 * cell of the second row empty.
 */
const table = async (workspaceId: string) => {
  const rows = ann.client
    .from('assistra_tickets')
    .select('*, contact:assistra_contacts (name, email)')
  // Rows are compared in order, so #7 has to come before #8.
  const { data } = await rows.eq('workspace_id', workspaceId).order('ticket_number').throwOnError()
  return ticketTable(data as never, (id) => (id ? ({ display_name: 'Ann' } as never) : undefined))
}
const bringIn = async (workspaceId: string, rows: string[][]) => {
  const { records, problems } = readRecords(rows, {
    fields: ticketFields,
    match: matchColumns(rows[0]!, ticketFields),
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  expect(problems).toEqual([])
  // Whatever name stands under Agent becomes Ann's id here; a row without one gets null.
  const p_tickets = records.map((record) => ticketOfFile(record, () => ann.id))
  const call = { p_workspace_id: workspaceId, p_tickets }
  return (await ann.client.rpc('assistra_import_tickets', call).throwOnError()).data
}

it('takes tickets to another workspace as they are, once, and tells nobody', async () => {
  const home = await backend.workspace(ann)
  const file = [
    [
      'Number',
      'Subject',
      'Status',
      'Priority',
      'Channel',
      'Customer',
      'E-mail',
      'Agent',
      'Tags',
      'Created',
      'Resolved',
      'Rating',
      'Description',
    ],
    [
      '#7',
      'Where is it?',
      'Closed',
      'High',
      'phone',
      'Ida',
      'ida@mill.example',
      'Ann',
      'vip; "a, b"',
      '2026-03-01 09:30',
      '2026-03-02 10:00',
      '4',
      'Two lines\nof text',
    ],
    [
      '#8',
      'Broken',
      'On Hold',
      'Medium',
      'email',
      'Ida',
      'ida@mill.example',
      '',
      '',
      '2026-04-01 09:30',
      '',
      '',
      '',
    ],
  ]
  expect(await bringIn(home, file)).toBe(2)
  const there = await table(home)
  expect(there).toEqual(file)
  // The same file once more adds nothing: 0 tickets instead of 2.
  expect(await bringIn(home, file)).toBe(0)

  const elsewhere = await backend.workspace(ann)
  // Going through CSV text puts the quoted comma in the tags and the line break in the description
  // to the test.
  expect(await bringIn(elsewhere, readCsv(writeCsv(there)))).toBe(2)
  expect(await table(elsewhere)).toEqual(there)
  // The next one is counted on from there.
  const ticket = { subject: 'New', contact: { name: 'Ida' } }
  const next = await ann.client.rpc('assistra_create_ticket', {
    p_workspace_id: home,
    p_ticket: ticket,
  })
  const made = await ann.client
    .from('assistra_tickets')
    .select('ticket_number')
    .eq('id', next.data!)
    .single()
  // 7 and 8 came with the file, so the new ticket gets 9.
  expect(made.data).toEqual({ ticket_number: 9 })
  const letters = await backend.service.from('notices').select('id').eq('app', 'assistra')
  expect(letters.data).toEqual([])
})
