/*
 * Tries the mailbox's database functions on a test backend, as signed-in people and as the
 * service. Most of what is checked happens in Ann's one mailbox, which is opened once and filled
 * further by test after test. The order of the tests therefore matters: later ones look for
 * threads by subject or count them, and rely on what earlier ones stored. Search and sequences are
 * tried with people and mailboxes of their own, so Ann's mails don't disturb their numbers.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { connectMailbox, mailHead } from '../../../../tests/ground/mailHeads.ts'

/**
 * Set once before the tests and shared by them; `box` is Ann's mailbox, with its account id, its
 * folders and the way to store mails in it.
 */
let backend: TestBackend
let ann: TestUser
let ben: TestUser
let eve: TestUser
let workspaceId: string
let box: Awaited<ReturnType<typeof connectMailbox>>
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  eve = await backend.user('eve')
  // Eve runs the workspace, and reads nobody's mail for that.
  workspaceId = await backend.workspace(eve, [
    [ann, 'editor'],
    [ben, 'viewer'],
  ])
  // Only Ann gets a mailbox here. Ben is her colleague in the workspace, which alone doesn't let
  // him read it.
  box = await connectMailbox(backend, ann)
})
afterAll(() => backend.close())

/**
 * Asks for threads without naming an account, so the answer shows what this person may see at all.
 * The ascending `listed_at` lets tests take threads by their place.
 */
const threads = async ({ client }: TestUser) =>
  (await client.from('postara_threads').select().order('listed_at').throwOnError()).data
/**
 * Acts on Ann's mailbox whoever the client is, which lets Ben try it too. `p_threads` gives for
 * each thread id the `last_seq` that the person had seen. The result comes back unthrown, so a
 * test has to look at its `error`.
 */
const act = (
  { client }: TestUser,
  p_threads: Record<string, number>,
  p_action: string,
  more = {},
) => client.rpc('postara_act', { p_account_id: box.accountId, p_threads, p_action, ...more })
/**
 * The changes that the provider hasn't been told of yet.
 */
const waiting = async () =>
  (await backend.service.from('postara_changes').select('what, wanted').order('what')).data

it('joins mails to threads, also where the one that they answer comes last', async () => {
  await box.store([
    mailHead(1, { answers: ['<plan@here.example>'], subject: 'Re: Plan' }),
    mailHead(2, { answers: ['<other@here.example>'], subject: 'Re: Plan' }),
    mailHead(3, { subject: 'Lunch' }),
  ])
  // The two mails named "Re: Plan" answer different mails and stay apart, so the same subject
  // isn't enough to join them. With "Lunch" that makes three threads.
  expect(await threads(ann)).toHaveLength(3)
  // The missing link: this is the mail that mail 1 answers, and it answers the same mail as mail
  // 2. Both threads become one of three mails, and "Lunch" stays alone.
  await box.store([
    mailHead(0, {
      mail_id: '<plan@here.example>',
      answers: ['<other@here.example>'],
      subject: 'Plan',
    }),
  ])
  const [plan, lunch] = await threads(ann)
  expect(plan).toMatchObject({ subject: 'Plan', message_count: 3, is_read: false })
  expect(plan).toMatchObject({ participant_emails: ['zoe@x.example'], sender_name: 'Zoe' })
  expect(lunch).toMatchObject({ subject: 'Lunch', is_archived: false })
})

it('lets what somebody did stand until the provider knows it, and leaves the mail alone that came just now', async () => {
  // Read before mail 4 comes in, so its `last_seq` ends at the third mail. Both actions below use
  // this older number and must not touch mail 4.
  const [plan] = await threads(ann)
  await box.store([mailHead(4, { answers: ['<plan@here.example>'] })])
  expect((await act(ann, { [plan!.id]: plan!.last_seq }, 'mark_read')).error).toBeNull()
  expect((await act(ann, { [plan!.id]: plan!.last_seq }, 'archive')).error).toBeNull()
  const boxes = async () =>
    (
      await ann.client
        .from('postara_messages')
        .select('box, is_read')
        .eq('thread_id', plan!.id)
        .order('seq')
    ).data!.map(({ box: at, is_read }) => `${at} ${is_read}`)
  // In the order of `seq`: the three mails that were seen are archived and read, and mail 4 is as
  // it came.
  const wanted = ['archive true', 'archive true', 'archive true', 'inbox false']
  expect(await boxes()).toEqual(wanted)
  // The provider still has them as they were.
  const marks = {
    p_folder_id: box.folder('INBOX'),
    p_marks: { 0: [false, false], 1: [false, false] },
  }
  // The provider's old marks, and then mail 1 stored once more, both speak against what Ann did.
  // Her changes still wait to be told, so the mails keep her state.
  await backend.service.rpc('postara_keep_marks', marks).throwOnError()
  await box.store([mailHead(1, { answers: ['<plan@here.example>'] })])
  expect(await boxes()).toEqual(wanted)
  const { data } = await backend.service.rpc('postara_waiting_changes', {
    p_account_id: box.accountId,
  })
  // Two changes, read and archived, for each of three mails: 3 × 2 = 6. Mail 4 adds none.
  expect(data).toHaveLength(6)
  await backend.service
    .rpc('postara_told', { p_account_id: box.accountId, p_changes: data as never })
    .throwOnError()
  // Once the changes are reported as told, nothing is left waiting.
  expect(await waiting()).toEqual([])
})

it('puts a thread off, and brings it back on top, or earlier with an answer', async () => {
  const lunch = (await threads(ann)).find(({ subject }) => subject === 'Lunch')!
  const p_wake_at = new Date(Date.now() + 3_600_000).toISOString()
  // Taken once and used for all three snoozes below, the last of them after the thread has woken.
  const seen = { [lunch.id]: lunch.last_seq }
  expect((await act(ann, seen, 'snooze', { p_wake_at })).error).toBeNull()
  // Putting the same thread off twice must not leave two snoozes: only one pending row is expected
  // below.
  expect((await act(ann, seen, 'snooze', { p_wake_at })).error).toBeNull()
  const listed = async (folder: string) =>
    (
      await ann.client
        .rpc('postara_list', { p_account_id: box.accountId, p_wish: { folder } })
        .throwOnError()
    ).data.map(({ subject }) => subject)
  expect(await listed('inbox')).toEqual(['Plan'])
  expect(await listed('snoozed')).toEqual(['Lunch'])
  const snoozes = backend.service.from('postara_snoozes')
  expect((await snoozes.select().eq('status', 'pending')).data).toHaveLength(1)
  // Moves the hour to now instead of waiting for it, so that the next `postara_wake` finds the
  // snooze due.
  await snoozes.update({ wake_at: new Date().toISOString() }).eq('status', 'pending').throwOnError()
  await backend.service.rpc('postara_wake').throwOnError()
  // Back in the inbox, "Lunch" stands above "Plan", which was there the whole time.
  expect(await listed('inbox')).toEqual(['Lunch', 'Plan'])

  await act(ann, seen, 'snooze', { p_wake_at })
  // Mail 5 answers the mail of "Lunch" while the thread is put off for an hour. The thread returns
  // at once, and its snooze doesn't stay pending to wake it a second time.
  await box.store([mailHead(5, { answers: ['<3@here.example>'] })])
  expect(await listed('inbox')).toContain('Lunch')
  expect((await snoozes.select().eq('status', 'pending')).data).toEqual([])
})

it('is open to its owner, and to colleagues whom they let in, but for letters that open the account', async () => {
  const code = { is_private: true, subject: 'Your new password' }
  // The third thread of Ann's mailbox, and the one that a delegate must not find. The counts of
  // two and three below differ by just this thread.
  await box.store([mailHead(9, code)])
  expect(await threads(eve)).toEqual([])
  expect(await threads(ben)).toEqual([])
  const invite = (who: TestUser, p_email: string) =>
    who.client.rpc('postara_invite_delegate', {
      p_account_id: box.accountId,
      p_email,
      p_permissions: { organize: true },
    })
  // 42501 is the code of Postgres for a missing right: Ben can't let himself in. Ann may invite,
  // but not herself.
  expect((await invite(ben, ben.email)).error?.code).toBe('42501')
  expect((await invite(ann, ann.email)).error?.message).toContain('yourself')
  expect((await invite(ann, ben.email)).error).toBeNull()

  const seen = await threads(ben)
  expect(seen).toHaveLength(2)
  const p_account_id = box.accountId
  // The list has to keep the same border as the table: two threads for Ben, three for Ann.
  const all = { p_account_id, p_wish: { folder: 'all' } }
  expect((await ben.client.rpc('postara_list', all)).data).toHaveLength(2)
  expect((await ann.client.rpc('postara_list', all)).data).toHaveLength(3)
  // "password" stands in the private subject. A hit would tell Ben that such a letter exists, so
  // he gets an empty result and no error.
  const found = { p_account_id, p_query: 'password' }
  expect((await ben.client.rpc('search_postara_threads', found)).data).toEqual([])
  expect((await ann.client.rpc('search_postara_threads', found)).data).toHaveLength(1)
  // He may put mail in order, and neither write in her name nor have it sent on for ever.
  expect((await act(ben, { [seen[0]!.id]: seen[0]!.last_seq }, 'star')).error).toBeNull()
  const letter = { to: [{ email: 'x@x.example', name: '' }], subject: '', body_html: '' }
  const queued = await ben.client.rpc('postara_queue', {
    p_account_id,
    p_key: '1',
    p_letter: letter,
  })
  // The right to organize was enough for the star above, but not for queueing a letter here or for
  // adding a filter below.
  expect(queued.error?.code).toBe('42501')
  const filter = { account_id: p_account_id, name: 'Mine' }
  expect((await ben.client.from('postara_filters').insert(filter)).error?.code).toBe('42501')

  // Leaving the workspace ends what Ann allowed. The row that is put back later has the same user
  // and workspace, yet the invitation doesn't come to life with it.
  const left = { workspace_id: workspaceId, user_id: ben.id }
  await backend.service.from('workspace_members').delete().match(left).throwOnError()
  expect(await threads(ben)).toEqual([])
  // Back for another job, he isn't back in her mail.
  const again = { ...left, role: 'viewer' } as const
  await backend.service.from('workspace_members').insert(again).throwOnError()
  expect(await threads(ben)).toEqual([])
})

it('closes when somebody else sets the owner’s password, until it is connected anew', async () => {
  // Called by the service for Ann, and not by herself. Her threads vanish for her too, while the
  // row of the account stays readable; the connection id for opening it again comes from there.
  await backend.service.rpc('prepare_set_password', { p_user_id: ann.id }).throwOnError()
  expect(await threads(ann)).toEqual([])
  const own = await ann.client.from('postara_accounts').select('closed_at, connection_id').single()
  expect(own.data?.closed_at).toBeTruthy()
  const reopen = { p_connection_id: own.data!.connection_id! }
  // The same account id comes back, so it is the old mailbox that opens and not a new one. The
  // three threads are there again.
  expect((await backend.service.rpc('postara_keep_account', reopen)).data).toBe(box.accountId)
  expect(await threads(ann)).toHaveLength(3)
})

it('hands a letter to one sender, to another where that one was stopped early, and to none after the server had it', async () => {
  const p_account_id = box.accountId
  const p_letter = { to: [{ email: 'x@x.example', name: '' }], subject: 'Once', body_html: '' }
  const queued = { p_account_id, p_key: 'once', p_letter }
  const { data } = await ann.client.rpc('postara_queue', queued).throwOnError()
  // The same `p_key` gives the same row, so queueing twice doesn't make two letters.
  expect((await ann.client.rpc('postara_queue', queued)).data?.id).toBe(data.id)
  // Where there is nothing to claim, the tests look for a missing `id` and not for an error.
  const claim = async () =>
    (await backend.service.rpc('postara_claim_send', { p_account_id }).throwOnError()).data
  const begin = async (p_attempt: number) =>
    (await backend.service.rpc('postara_begin_send', { p_id: data.id, p_attempt }).throwOnError())
      .data
  const sends = backend.service.from('postara_scheduled_sends')
  // Sets a time four minutes back, in place of waiting. The table's own triggers are off
  // meanwhile, so that none of them acts on this update. It touches all rows of the table.
  const wait = (column: 'updated_at' | 'handed_at') =>
    backend.context.engine.asOwner((db) =>
      db.exec(
        `alter table postara_scheduled_sends disable trigger user; update postara_scheduled_sends set ${column} = now() - interval '4 minutes'; alter table postara_scheduled_sends enable trigger user`,
      ),
    )
  expect((await claim())?.id).toBe(data.id)
  // The first claim is still fresh, so a second sender gets nothing.
  expect((await claim())?.id).toBeFalsy()
  await wait('updated_at')
  // Four minutes without a sign free the letter for another sender, and the attempt counts up from
  // 1 to 2.
  expect(await claim()).toMatchObject({ id: data.id, attempt_count: 2 })
  // The number of the attempt decides who may send: the first sender comes too late with 1, the
  // second goes on with 2.
  expect(await begin(1)).toBe(false)
  expect(await begin(2)).toBe(true)
  await wait('handed_at')
  // From here on the letter may already be out. However long it takes, no third sender gets it,
  // and it ends as "uncertain" rather than being sent twice.
  expect((await claim())?.id).toBeFalsy()
  expect((await sends.select('status').eq('id', data.id).single()).data?.status).toBe('uncertain')
})

it('finds words that no space parts and names of files, and has filters follow a renamed label', async () => {
  const kim = await backend.user('kim')
  // A mailbox of Kim's own, so that the hits counted below come from this one mail.
  const { accountId, store } = await connectMailbox(backend, kim)
  const plan = { id: '2', filename: 'Büroplan.pdf', content_type: 'application/pdf', size_bytes: 1 }
  await store([mailHead(1, { subject: '来週の打ち合わせについて', attachments: [plan] })])
  const hits = async (p_query: string) =>
    (await kim.client.rpc('search_postara_threads', { p_account_id: accountId, p_query })).data
      ?.length
  // The first is a piece from the middle of the subject. The second finds "Büroplan.pdf" without
  // its umlaut. The third has two characters of the subject in an order that doesn't occur there,
  // so it must find nothing.
  expect(await Promise.all(['打ち合わせ', 'buroplan', '合打'].map(hits))).toEqual([1, 1, 0])

  const own = { account_id: accountId }
  await kim.client
    .from('postara_labels')
    .insert({ ...own, name: 'Money' })
    .throwOnError()
  // The filter writes "money" where the label is called "Money". The rename has to reach it all
  // the same, and leave the archive action as it was.
  const actions = [{ type: 'archive' }, { type: 'label', value: 'money' }]
  const filter = { ...own, name: 'Bills', actions }
  await kim.client.from('postara_filters').insert(filter).throwOnError()
  await kim.client.from('postara_labels').update({ name: 'Taxes' }).eq('name', 'Money')
  const { data } = await kim.client.from('postara_filters').select('actions').single()
  expect(data?.actions).toEqual([{ type: 'archive' }, { type: 'label', value: 'Taxes' }])
})

it('keeps pinned threads above all others, however many came since', async () => {
  // Dated 2020, so by its time alone it would stand far below the others.
  await box.store([mailHead(900, { subject: 'Pinned long ago', sent_at: '2020-01-01T00:00:00Z' })])
  const list = (more = {}) =>
    ann.client
      .rpc('postara_list', { p_account_id: box.accountId, p_wish: { folder: 'all' }, ...more })
      .throwOnError()
  const old = (await list()).data.find(({ subject }) => subject === 'Pinned long ago')!
  const p_notes = { is_pinned: true }
  const noted = { p_account_id: box.accountId, p_threads: [old.id], p_notes }
  await ann.client.rpc('postara_note', noted).throwOnError()
  const { data: first } = await list({ p_limit: 1 })
  expect(first.map(({ subject }) => subject)[0]).toBe('Pinned long ago')
  // Two rows for a limit of 1: the pinned thread comes on top of the limit and doesn't use it up.
  expect(first).toHaveLength(2)
  // The last row is an ordinary thread and serves as the mark for the next page. The pinned one
  // was already shown and must not come again.
  const last = first.at(-1)!
  const { data: next } = await list({ p_before: last.listed_at, p_before_id: last.id })
  expect(next.some(({ id }) => id === old.id)).toBe(false)
})

it('goes on with the next letter of a sequence where somebody waits for one that is taken out', async () => {
  const lou = await backend.user('lou')
  const { accountId: account_id } = await connectMailbox(backend, lou)
  const made = await lou.client
    .from('postara_sequences')
    .insert({ account_id, name: 'Welcome' })
    .select('id')
    .single()
    .throwOnError()
  const own = { account_id, sequence_id: made.data.id }
  const letters = [1, 2, 3].map((step_order) => ({ ...own, step_order, body: 'Hello' }))
  const { data: steps } = await lou.client
    .from('postara_sequence_steps')
    .insert(letters)
    .select('id')
    .order('step_order')
    .throwOnError()
  const person = { ...own, contact_email: 'max@x.example' }
  await lou.client.from('postara_sequence_enrollments').insert(person).throwOnError()
  const people = backend.service.from('postara_sequence_enrollments')
  // Puts the person at the second of three letters by hand; nothing has to be sent for that.
  await people.update({ step_id: steps[1]!.id }).match(person).throwOnError()
  // Deletes the step at this place, counted from 0, and reads where the person stands afterwards.
  const without = async (at: number) => {
    await lou.client.from('postara_sequence_steps').delete().eq('id', steps[at]!.id).throwOnError()
    return (await people.select('step_id, status').match(person).single()).data
  }
  // The second letter goes, and the person moves on to the third. When that goes too, no letter is
  // left and the sequence counts as completed.
  expect(await without(1)).toEqual({ step_id: steps[2]!.id, status: 'pending' })
  expect(await without(2)).toEqual({ step_id: null, status: 'completed' })
})

it('keeps spam, and who is blocked, out of the threads that they name', async () => {
  await box.store([mailHead(40, { subject: 'Rent', snippet: 'Due on Monday' })])
  const forged = { answers: ['<40@here.example>'], subject: 'Re: Rent', snippet: 'New account!' }
  const rent = async () => (await threads(ann)).filter(({ subject }) => subject === 'Rent')
  // The mail names mail 40 as the one it answers, but it lands in Junk. It gets a thread of its
  // own, and the snippet and count of the real one don't change.
  await box.store([mailHead(41, forged)], 'Junk')
  expect(await rent()).toMatchObject([
    { snippet: 'Due on Monday', is_junk: false, message_count: 1 },
    { snippet: 'New account!', is_junk: true },
  ])
  await ann.client
    .from('postara_blocklist')
    .insert({ account_id: box.accountId, pattern: 'eve@x.example', pattern_type: 'email' })
    .throwOnError()
  // The same claim from a blocked address, this time without naming Junk. It must not show in the
  // thread either, nor pull that into the trash.
  await box.store([mailHead(42, { ...forged, from_email: 'eve@x.example' })])
  const [thread] = await rent()
  expect(thread).toMatchObject({ snippet: 'Due on Monday', message_count: 1, is_trashed: false })
  // What somebody does to the thread is about the mails that they see.
  const seen = { [thread!.id]: thread!.last_seq }
  // Read and unread have to follow the one visible mail; the hidden ones must not hold the
  // thread's mark back.
  expect((await act(ann, seen, 'mark_read')).error).toBeNull()
  expect((await rent())[0]).toMatchObject({ is_read: true })
  expect((await act(ann, seen, 'mark_unread')).error).toBeNull()
  expect((await rent())[0]).toMatchObject({ is_read: false })
})
