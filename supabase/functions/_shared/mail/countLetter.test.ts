/*
 * Calls the database function count_letter on a test backend and counts how many calls pass, so
 * the limits on letters are measured from outside. The tests share one backend, one workspace
 * variable and whatever was counted before. Their order therefore matters: each sets the
 * workspace's age that it needs, and some empty the tables first.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let workspaceId: string
let memberEmail: string
beforeAll(async () => {
  backend = await openTestBackend()
  const owner = await backend.user('owner')
  const member = await backend.user('member')
  workspaceId = await backend.workspace(owner, [[member, 'editor']])
  memberEmail = member.email
})
afterAll(() => backend.close())

/** How many of so many letters go out. */
async function send(times: number, letter: (i: number) => { to: string; about?: string }) {
  let sent = 0
  for (let i = 0; i < times; i++) {
    const { to, about } = letter(i)
    // Two within one moment count as one.
    for (const now = Date.now(); Date.now() === now; ) await nextTurn()
    // A refusal comes back as an error in the result and is not thrown, so the loop goes on to the
    // last letter and only the accepted ones add up.
    const { error } = await backend.service.rpc('count_letter', {
      p_to: to,
      p_sender: null as unknown as string,
      ...(about && { p_workspace_id: workspaceId, p_about: about }),
    })
    if (!error) sent += 1
  }
  return sent
}
/**
 * Changes every workspace there is, but none made afterwards; age(0) makes them new again.
 */
const age = (days: number) =>
  backend.context.engine.asOwner((db) =>
    db.query(`update workspaces set created_at = now() - interval '${days} days'`),
  )

it('keeps strangers’ mailboxes from being flooded', async () => {
  expect(await send(7, () => ({ to: 'stranger@x.example' }))).toBe(5)
  // Naming one record seven times doesn't help: five pass, as for a stranger.
  expect(await send(7, () => ({ to: 'customer@x.example', about: 'invoice 1' }))).toBe(5)
})

it('lets thirty invoices reach one customer, once the workspace is no longer new', async () => {
  // Each letter names a record of its own, so the limit of five for one record can't be what stops
  // them.
  const invoices = (to: string) => send(30, (i) => ({ to, about: `invoice ${to} ${i}` }))
  expect(await invoices('new@x.example')).toBe(10)
  await age(10)
  expect(await invoices('old@x.example')).toBe(30)
  expect(await invoices(memberEmail)).toBe(30)
})

it('reaches few people in its first days, and five hundred later', async () => {
  const people = (name: string) =>
    send(500, (i) => ({ to: `${name}${i}@x.example`, about: `agreement ${name}${i}` }))
  await age(0)
  // An upper bound, since people reached in the tests before may take up part of the fifty.
  expect(await people('early')).toBeLessThanOrEqual(50)
  await age(10)
  expect(await people('late')).toBe(500)
})

it('leaves room for others when many are written to who wrote first', async () => {
  // The hundreds of people reached above would otherwise leave a new workspace no room.
  await backend.context.engine.asOwner((db) => db.query('truncate app.people_reached, app.letters'))
  await age(0)
  // Sixty is more than the fifty that a new workspace reaches, and throwOnError fails the test at
  // the first refusal. The letter afterwards goes without p_per_day, under the usual limit.
  for (let i = 0; i < 60; i++)
    await backend.service
      .rpc('count_letter', {
        p_to: `wrote${i}@x.example`,
        p_sender: null as unknown as string,
        p_workspace_id: workspaceId,
        p_about: `ticket ${i}`,
        p_per_day: 100_000,
      })
      .throwOnError()
  expect(await send(1, () => ({ to: 'phoned@x.example', about: 'ticket' }))).toBe(1)
})

it('reaches as many people in a day as whoever runs the system says, whoever writes', async () => {
  await age(100)
  const people = () => send(9, (i) => ({ to: `said${i}@x.example`, about: `deal ${i}` }))
  await backend.context.engine.asOwner((db) => db.query('delete from app.people_reached'))
  await backend.service.rpc('set_people_per_day', { p_most: 4 })
  expect(await people()).toBe(4)
  // Without p_most the limit of four is gone again, also for the test below.
  await backend.service.rpc('set_people_per_day', {})
  expect(await people()).toBe(9)
})

it('counts the new workspaces of one account together, also those that it deleted', async () => {
  const flooder = await backend.user('flooder')
  let sent = 0
  for (let made = 0; made < 3; made++) {
    // Replaces the shared variable, because send reads the workspace from there.
    workspaceId = await backend.workspace(flooder)
    sent += await send(10, (i) => ({ to: 'target@x.example', about: `invoice ${made} ${i}` }))
    // If each workspace counted alone, or deletion wiped the count, three times ten would give 30
    // letters.
    await flooder.client.from('workspaces').delete().eq('id', workspaceId).throwOnError()
  }
  // Two within one moment count as one.
  expect(sent).toBeLessThan(15)
})
