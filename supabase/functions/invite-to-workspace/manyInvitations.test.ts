import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../tests/ground/backend.ts'
import { openMailServer } from '../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
beforeAll(async () => {
  server = await openMailServer()
  backend = await openTestBackend({ ...server.settings, MAIL_FROM: 'Post <post@here.example>' })
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

it('invites more people than an hour has letters for, and writes to the others later', async () => {
  const ann = await backend.user('ann')
  const workspaceId = await backend.workspace(ann)
  const letters = (sql: string) =>
    backend.context.engine.asOwner((db) => db.query(sql, [`by ${ann.id}`]))
  await letters('insert into app.letters (key, count) values ($1, 100)')
  const body = { workspaceId, email: 'cleo@example.com', role: 'viewer' }
  const { data } = await ann.client.functions.invoke('invite-to-workspace', { body })
  expect(data).toMatchObject({ sent: true, isLater: true })
  expect(server.letters).toEqual([])

  // An hour later.
  await letters('delete from app.letters where key = $1')
  await backend.context.engine.asOwner((db) =>
    db.query(`update public.due_work set due_at = now() where kind = 'send-invitation'`),
  )
  await backend.service.functions.invoke('run-due-work')
  expect(server.letters.map(({ to }) => to)).toEqual(['cleo@example.com'])
})

it('floods no mailbox, whoever has the letters sent', async () => {
  const [ben, dan] = [await backend.user('ben'), await backend.user('dan')]
  const [here, elsewhere] = [await backend.workspace(ben), await backend.workspace(dan)]
  const invite = async (who = ben, email = 'flooded@example.com') => {
    const body = { workspaceId: who === ben ? here : elsewhere, email, role: 'viewer' }
    const { error } = await who.client.functions.invoke('invite-to-workspace', { body })
    return error?.context.status
  }
  const answers = []
  for (const who of [ben, ben, ben, dan, dan, dan, ben]) answers.push(await invite(who))
  expect(answers).toEqual([...Array(5).fill(undefined), 429, 429])
  expect(await invite(ben, 'other@example.com')).toBeUndefined()
})
