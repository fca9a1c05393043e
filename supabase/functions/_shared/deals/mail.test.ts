/*
 * Runs the deals' mail functions against a test backend and a local mail server, and reads the
 * letters that arrive. One workspace, one deal and one mailbox serve all the tests, which
 * therefore depend on their order: the series test expects the "Offer" letter of the test before
 * it. Time passes by moving due dates into the past, and what a recipient does is reported to the
 * database as an event on the latest letter.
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
let vic: TestUser
let workspaceId: string
let deal: { id: string; workspace_id: string }

beforeAll(async () => {
  server = await openMailServer()
  backend = await openTestBackend({
    ...server.settings,
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Post <post@here.example>',
  })
  ann = await backend.user('ann')
  vic = await backend.user('vic')
  // Ann owns the deal, and vic is only a viewer, so that the tests can show what a viewer may read
  // and that he can't send.
  workspaceId = await backend.workspace(ann, [[vic, 'viewer']])
  await ann.client.rpc('dealwright_begin', { p_workspace_id: workspaceId })
  // The deal needs a stage and its pipeline, so this has to come after dealwright_begin.
  const { data: stage } = await ann.client
    .from('dealwright_stages')
    .select()
    .eq('position', 0)
    .single()
  const { data } = await ann.client
    .from('dealwright_deals')
    .insert({
      workspace_id: workspaceId,
      pipeline_id: stage!.pipeline_id,
      stage_id: stage!.id,
      title: 'Roof',
      contact_name: 'Zoe Day',
      contact_email: 'zoe@x.example',
      owner_id: ann.id,
      expected_close_date: new Date().toISOString().slice(0, 10),
    })
    .select()
    .single()
  deal = data!
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

/** Does what is due by a day from now. */
async function run(days = 0) {
  // The clock stays as it is and the due dates move back instead: with 3 days, a step due in 2
  // days is a day overdue. With 0 nothing moves, and only what is due already gets done.
  await backend.context.engine.asOwner((db) =>
    db.exec(`
      update public.dealwright_runs set due_at = due_at - interval '${days} days';
      update public.due_work set due_at = due_at - interval '${days} days' where status = 'waiting';`),
  )
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
}
const subjects = () =>
  server.lettersTo('zoe@x.example').map((text) => /Subject: (.*)\r/.exec(text)?.[1])
/**
 * Events attach to the most recently sent letter, so each call has to follow the letter that it is
 * about.
 */
const tell = async (event: string) => {
  const { data } = await ann.client
    .from('dealwright_email_sends')
    .select('id')
    .order('sent_at', { ascending: false })
    .limit(1)
    .single()
  const events = [{ id: data!.id, event, at: new Date().toISOString() }]
  expect((await backend.service.rpc('note_letters', { p_events: events })).error).toBeNull()
}

it('counts the pipeline each day, and mails a digest to who wants it', async () => {
  await ann.client
    .from('dealwright_notification_prefs')
    .insert({ workspace_id: workspaceId, email_digest: true })
  await run(2)
  const [digest] = server.lettersTo('ann@example.com')
  // The one deal that closes soon is the one from the setup, whose expected close date is today.
  expect(digest).toMatch(/^Subject: Your deals today: 1 closing soon, 0 due/m)
  const { data: snapshots } = await vic.client.from('dealwright_pipeline_snapshots').select()
  expect(snapshots).toMatchObject([{ open_deals: 1, total_deals: 1 }])
  // The invocation can succeed although a single piece of work failed, so the errors noted with
  // the work are checked as well.
  const failed = await backend.context.engine.asOwner((db) =>
    db.query(`select kind, last_error from public.due_work where last_error is not null`),
  )
  expect(failed.rows).toEqual([])
})

it('writes in its author’s name, notes it with the deal, and keeps out who may not', async () => {
  const send = (user: TestUser, toEmail = 'zoe@x.example') =>
    user.client.functions.invoke('dealwright-send-email', {
      body: {
        workspaceId,
        dealId: deal.id,
        toEmail,
        subject: 'Offer',
        bodyText: 'Dear <Zoe>,\nhi',
      },
    })
  expect((await send(vic)).error).toBeTruthy()
  // Two addresses in one field are refused, so a letter can't be spread to more recipients that
  // way.
  expect((await send(ann, 'zoe@x.example, all@x.example')).error).toBeTruthy()
  expect((await send(ann)).error).toBeNull()
  await run()
  const [letter = '', ...others] = server.lettersTo('zoe@x.example')
  // One letter in all: neither of the two refused attempts left anything to be sent.
  expect(others).toEqual([])
  expect(letter).toMatch(/^From: ann <post@here\.example>/m)
  expect(letter).toMatch(/^Reply-To: ann@example\.com/m)
  const { data: activities } = await ann.client.from('dealwright_activities').select('type, title')
  expect(activities).toEqual([{ type: 'email', title: 'Email: Offer' }])

  await tell('opened')
  // The same letter opened twice still counts as one opened letter.
  await tell('opened')
  const { data: engagement } = await vic.client.from('dealwright_deal_engagement').select().single()
  // There is no mailbox for returned mail, so answers can't be counted.
  expect(engagement).toMatchObject({ emails_sent: 1, emails_opened: 1, emails_replied: null })
})

it('ends a series of mails when the customer answers', async () => {
  const steps = [
    { subject: 'One for {contact.firstName}', body: 'Hi', delayDays: 0 },
    { subject: 'Two', body: 'Still there?', delayDays: 2 },
    { subject: 'Three', body: 'Last one', delayDays: 2 },
  ]
  const start = () =>
    ann.client.rpc('dealwright_start_sequence', {
      p_deal_id: deal.id,
      p_sequence: { name: 'Follow-up', steps },
    })
  expect((await start()).error).toBeNull()
  // The first series is still under way, so a second one for the same deal is refused.
  expect((await start()).error?.message).toMatch(/already gets/)
  await run()
  await run()
  // Two runs bring only the first step, because the second waits two days. The contact "Zoe Day"
  // fills the placeholder with "Zoe".
  expect(subjects()).toEqual(['Offer', 'One for Zoe'])
  // Deleted by mistake, and brought back.
  for (const deleted_at of [new Date().toISOString(), null]) {
    await ann.client.from('dealwright_deals').update({ deleted_at }).eq('id', deal.id)
  }
  await run(3)
  await run()
  // Deleting the deal and bringing it back neither ended the series nor started it over: the next
  // letter is "Two", and it comes once.
  expect(subjects()).toEqual(['Offer', 'One for Zoe', 'Two'])
  await tell('replied')
  await run(3)
  await run()
  // "Three" would have been due after two days. Three have passed, and the count is still 3,
  // because the reply ended the series.
  expect(subjects()).toHaveLength(3)
  const { data: notice } = await ann.client.from('notices').select('title')
  expect(notice).toEqual([{ title: 'Email reply received' }])
})

it('lets a stage write in the name of whoever wrote its mails', async () => {
  const ben = await backend.user('ben')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: workspaceId, user_id: ben.id, role: 'editor' })
  const { data: stage } = await ann.client
    .from('dealwright_stages')
    .select()
    .eq('position', 1)
    .single()
  const steps = (subject: string) => ({ steps: [{ subject, body: 'Hi', delayDays: 0 }] })
  const { data: trigger } = await ann.client
    .from('dealwright_stage_triggers')
    .insert({ workspace_id: workspaceId, stage_id: stage!.id, sequence_config: steps('Welcome') })
    .select()
    .single()
  // Ann created the trigger, but ben rewrites its mail. From here on the letter must carry his
  // name, not hers and not that of whoever moves the deal.
  await ben.client
    .from('dealwright_stage_triggers')
    .update({ sequence_config: steps('Pay now') })
    .eq('id', trigger!.id)
  await ann.client.from('dealwright_deals').update({ stage_id: stage!.id }).eq('id', deal.id)
  await run()
  await run()
  const letter = server.lettersTo('zoe@x.example').at(-1)
  expect(letter).toMatch(/^From: ben </m)
  expect(letter).toMatch(/^Subject: Pay now/m)
})

// This has to stay last, since no letter reaches this contact afterwards. The address is written
// with a capital Z to show that the block doesn't depend on upper or lower case.
it('never writes to who asked for no more', async () => {
  await tell('left')
  const { error } = await ann.client.functions.invoke('dealwright-send-email', {
    body: {
      workspaceId,
      dealId: deal.id,
      toEmail: 'Zoe@x.example',
      subject: 'Again',
      bodyText: 'Hi',
    },
  })
  expect(error?.context.status).toBe(422)
})
