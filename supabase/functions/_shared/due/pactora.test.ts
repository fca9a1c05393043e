/*
 * Checks the mails about contracts from the database to the letter that arrives, with a mail
 * server of its own. The tests share one workspace and run in order: the second reuses the
 * contracts and the setting that the first one stored. Three people with different roles show who
 * is told what.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let ben: TestUser
let vic: TestUser
let workspaceId: string

beforeAll(async () => {
  server = await openMailServer()
  backend = await openTestBackend({
    ...server.settings,
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Post <post@here.example>',
    PAGE_URL: 'https://here.example',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** Without the breaks that mail puts into long lines. */
const lettersTo = ({ email }: TestUser) => server.lettersTo(email).join().replaceAll('=\r\n', '')

/**
 * Brings the waiting work of one kind forward to now, since a digest is otherwise due at a later
 * time, and then runs whatever is due.
 */
async function runDue(kind: string) {
  await sql(`update public.due_work set due_at = now() where status = 'waiting' and kind = $1`, [
    kind,
  ])
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
}

it('sums up the day for those who see the contracts, each morning that is wanted', async () => {
  const { error } = await ann.client.from('pactora_contracts').insert([
    { workspace_id: workspaceId, title: 'Lease of the mill', contract_type: 'lease' },
    { workspace_id: workspaceId, title: 'Pay of Fay', contract_type: 'employment' },
  ])
  expect(error).toBeNull()
  // The digest tells of yesterday, so what was created just now is moved back by a day.
  await sql(`update public.history set created_at = created_at - interval '1 day'`)
  const waiting = () =>
    sql(`select from public.due_work where kind = 'pactora-digest' and status = 'waiting'`)
  // Nothing waits until the setting is stored; storing it is what puts the digest in line.
  expect(await waiting()).toHaveLength(0)
  await ann.client
    .from('pactora_settings')
    .insert({ workspace_id: workspaceId, key: 'notif.dailyDigest', value: true })
    .throwOnError()
  expect(await waiting()).toHaveLength(1)
  await runDue('pactora-digest')
  const [toAnn, toBen] = [lettersTo(ann), lettersTo(ben)]
  // Ann sees both contracts. Ben, an editor, must not learn of the employment contract, not even
  // by its title.
  expect(toAnn).toContain('Lease of the mill, Pay of Fay')
  expect(toBen).toContain('Created: Lease of the mill')
  expect(toBen).not.toContain('Fay')
  // Two letters for three members: the viewer gets none.
  expect(server.letters).toHaveLength(2)
})

it('reports on Mondays where all contracts stand', async () => {
  // Pins the workspace's day to a Monday, whatever day the test runs on. The contract that ends on
  // March 20 is then 19 days away, within the 30 that the report looks ahead.
  await sql(`create or replace function app.workspace_day(p_workspace_id uuid) returns date
    language sql as 'select date ''2032-03-01'''`)
  // Turns the one stored setting from daily into weekly, so no daily digest is wanted any more.
  await sql(`update public.pactora_settings set key = 'notif.weeklyReport'`)
  await sql(`update public.pactora_contracts set status = 'active', value = 1200, expiration_date = '2032-03-20'
    where title = 'Lease of the mill'`)
  server.letters.length = 0
  await runDue('pactora-digest')
  const letter = lettersTo(ben)
  // Two contracts exist, but ben's figures count the one he may see.
  expect(letter).toContain('1 of 1 contracts are active, worth $1,200.00.')
  expect(letter).toContain('03/20/2032: Lease of the mill')
})
