/*
 * Runs the due work against a real test backend to see that one team's reminder still arrives when
 * another team owns thousands of repeating meetings. The backend is opened once and closed after
 * the test.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

const sql = (text: string, params: unknown[] = []) =>
  backend.context.engine.asOwner((db) => db.query(text, params))

// 5001 daily series belong to mal's workspace, so a look through all series that stops at some
// limit could miss ann's single meeting.
it('reminds of a meeting, however many series another team has', async () => {
  const ann = await backend.user('ann')
  const mal = await backend.user('mal')
  const [own, other] = [await backend.workspace(ann), await backend.workspace(mal)]
  // Without triggers the 5001 rows go in as bare data; they are back on before the meeting under
  // test is inserted.
  await sql('alter table workspace_meetings disable trigger user')
  await sql(
    `insert into workspace_meetings (workspace_id, title, starts_at, ends_at, recurrence_type, reminder_minutes)
     select $1, 'Daily', '2001-01-01 09:00Z', '2001-01-01 09:05Z', 'daily', 0 from generate_series(1, 5001)`,
    [other],
  )
  await sql('alter table workspace_meetings enable trigger user')
  // It starts in 20 minutes with a reminder 30 minutes ahead, so the reminder has been due for 10
  // minutes.
  const start = Date.now() + 20 * 60_000
  await ann.client
    .from('workspace_meetings')
    .insert({
      workspace_id: own,
      title: 'Board',
      starts_at: new Date(start).toISOString(),
      ends_at: new Date(start + 3_600_000).toISOString(),
      reminder_minutes: 30,
    })
    .throwOnError()
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const { data } = await ann.client.from('notices').select('title').eq('event', 'soon')
  expect(data).toEqual([{ title: 'Board' }])
}, 60_000)
