/*
 * Runs the mail functions against a test backend, a Dovecot mailbox and a mail server, with broken
 * mails, odd filters and people who ask for what isn't theirs. Ann owns the mailbox, Ben is at
 * times her delegate, and phone is a second mail client that puts letters into her inbox. The
 * tests share one mailbox and build on each other, so their order matters: the mail "nested" from
 * the first is looked for in later ones, and Ben's access is given, taken away and given again.
 */
import type { ImapFlow } from 'imapflow'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Json } from '#lib/database.generated.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openDovecot } from '../../../tests/ground/dovecot.ts'
import { openMailServer } from '../../../tests/ground/mailServer.ts'

let backend: TestBackend
let mailboxes: Awaited<ReturnType<typeof openDovecot>>
let letters: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let ben: TestUser
let phone: ImapFlow
let accountId: string
/** Where no other is set. */
const sender = 'no-reply@127.0.0.1'

/**
 * Gives the body of a refusal just like that of a success, so a test can compare either without
 * catching.
 */
const call = async (name: string, body: object, who = ann) => {
  const { data, error } = await who.client.functions.invoke(name, { body })
  return error ? await error.context.json() : data
}
/**
 * What is passed in replaces whole top-level fields: a new imap replaces all of Ann's IMAP
 * settings and leaves smtp alone.
 */
const connect = (more: object = {}) =>
  call('postara-imap-connect', {
    mode: 'save',
    email: ann.email,
    imap: mailboxes.server(ann.email),
    smtp: {
      host: '127.0.0.1',
      port: Number(letters.settings.SMTP_PORT),
      secure: false,
      username: ann.email,
      password: 'secret',
    },
    ...more,
  })
const sync = () => call('postara-sync', { accountId })
/**
 * Heads are written with plain line feeds and sent with the CRLF that mail needs. The empty line
 * ends the head.
 */
const arrive = (head: string, text = 'Hello') =>
  phone.append('INBOX', `${head.replace(/\n/g, '\r\n')}\r\n\r\n${text}\r\n`)
const subjects = async (who = ann) =>
  (
    await who.client.from('postara_messages').select('subject').order('seq').throwOnError()
  ).data.map(({ subject }) => subject)

beforeAll(async () => {
  // Both mail servers come first, because the backend's settings need the port of the second.
  mailboxes = await openDovecot()
  letters = await openMailServer()
  backend = await openTestBackend({
    ALLOW_LOCAL_CALLS: 'true',
    SMTP_HOST: '127.0.0.1',
    SMTP_PORT: letters.settings.SMTP_PORT,
    SIGN_IN_MAIL_FROM: 'Orvane <door@auth.example>',
  })
  ;[ann, ben] = (await Promise.all(['ann', 'ben'].map(backend.user))) as [TestUser, TestUser]
  await backend.workspace(ann, [[ben, 'editor']])
  phone = await mailboxes.phone(ann.email)
  accountId = (await connect()).accountId
  expect(await sync()).toEqual({ isMore: false })
})
// The question marks let this clean up even when the setup stopped halfway.
afterAll(async () => {
  await phone?.logout()
  await backend?.close()
  await letters?.close()
  await mailboxes?.close()
})

const named = (name: string) => `From: zoe@x.example
Message-ID: <${name.replaceAll(' ', '-')}@x.example>
Subject: ${name}`
const depth = 300
/**
 * Each level names its boundary, b0 to b299, and opens the next level inside it. None is ever
 * closed.
 */
const nested = Array.from(
  { length: depth },
  (_, at) => `Content-Type: multipart/mixed; boundary=b${at}\r\n\r\n--b${at}\r\n`,
).join('')

// Neither date fits PostgreSQL, which has no year 0 and begins at 4713 BC, though JavaScript can
// hold both. "signs" puts NUL characters into two headers, and "crowd" makes a To line of 140,000
// characters.
it.each([
  ['nested', `${named('nested')}\n${nested}`],
  ['year 0', `${named('year 0')}\nDate: 0000-01-01T00:00:00Z`],
  ['year -271820', `${named('year -271820')}\nDate: -271820-01-01T00:00:00Z`],
  ['signs', `${named('signs')}\nList-Unsubscribe: <https://x.example/\0a>\nReferences: <a\0b@c>`],
  ['crowd', `${named('crowd')}\nTo: ${'a@b.c, '.repeat(20_000)}`],
])('reads on after a mail that is broken on purpose: %s', async (name, head) => {
  await arrive(head)
  // The sound mail behind the broken one shows that reading went on past it.
  await arrive(named(`after ${name}`))
  expect(await sync()).toEqual({ isMore: false })
  expect(await subjects()).toEqual(expect.arrayContaining([name, `after ${name}`]))
})

it('throws nothing away by a filter that leaves something open, and reads on after one that can’t be understood', async () => {
  // In turn: an empty value, an unknown field, a word for a number, an object for a range, far too
  // many conditions, and a condition that is no object.
  const conditions = [
    [{ field: 'subject', operator: 'contains', value: '' }],
    [{ field: 'nothing', operator: 'contains', value: 'x' }],
    [{ field: 'megabytes', operator: 'greater_than', value: 'many' }],
    [{ field: 'megabytes', operator: 'between', value: { a: 1 } }],
    Array.from({ length: 500 }, () => ({ field: 'subject', operator: 'is_set' })),
    ['subject'],
  ]
  const filters = ann.client.from('postara_filters')
  const actions = [{ type: 'trash' }]
  await filters
    .insert(
      conditions.map((each, at) => ({
        account_id: accountId,
        name: `${at}`,
        conditions: each,
        actions,
      })),
    )
    .throwOnError()
  await arrive(named('after filters'))
  expect(await sync()).toEqual({ isMore: false })
  const { data } = await ann.client
    .from('postara_messages')
    .select('box')
    .eq('subject', 'after filters')
  // One matching filter would have been enough to trash the mail, so "inbox" shows that none of
  // the six matched.
  expect(data).toEqual([{ box: 'inbox' }])
  // Later tests use the same mailbox and must not meet these filters.
  await filters.delete().eq('account_id', accountId).throwOnError()
})

it('shows nobody’s words under somebody else’s name', async () => {
  // Both letters carry the same Message-ID and subject, so only the sender and the text tell them
  // apart.
  const head = (from: string) => `From: ${from}\nMessage-ID: <boss@x.example>\nSubject: Invoice`
  await arrive(head('boss@x.example'), 'Pay nothing')
  await sync()
  await arrive(head('eve@x.example'), 'Pay Eve')
  await sync()
  await phone.mailboxOpen('INBOX')
  // With the first letter gone from the server, a lookup by Message-ID alone would find Eve's text
  // for the boss's row. Whether that row remains is left open below.
  await phone.messageDelete({ from: 'boss@x.example' })
  await sync()
  const { data } = await ann.client
    .from('postara_messages')
    .select('id, from_email')
    .eq('subject', 'Invoice')
  const shown = await Promise.all(
    data!.map(async ({ id, from_email }) => [
      from_email,
      (await call('postara-open', { messageId: id })).text?.trim(),
    ]),
  )
  expect(shown).toEqual(expect.arrayContaining([['eve@x.example', 'Pay Eve']]))
  expect(shown).not.toContainEqual(['boss@x.example', 'Pay Eve'])
})

it('shows what kind of file came with a mail, whatever way its name is turned', async () => {
  // The encoded character is U+202E, which turns the reading direction, so the name would look
  // like "billexe.pdf". The stored name has to lose it and show its real ending.
  const file = "attachment; filename*=UTF-8''bill%E2%80%AEfdp.exe"
  await arrive(`${named('turned')}\nContent-Type: application/pdf\nContent-Disposition: ${file}`)
  await sync()
  const { data } = await ann.client
    .from('postara_messages')
    .select('attachments')
    .eq('subject', 'turned')
  expect(data).toMatchObject([{ attachments: [{ filename: 'billfdp.exe' }] }])
})

/**
 * Queues a letter for an hour from now, so that it isn't due while a test looks at it. The random
 * key makes each call a new letter.
 */
const queue = (who: TestUser, attachment: Json) =>
  who.client.rpc('postara_queue', {
    p_account_id: accountId,
    p_key: crypto.randomUUID(),
    p_letter: { to: [{ email: 'x@y.example', name: '' }], attachments: [attachment] },
    p_send_at: new Date(Date.now() + 3_600_000).toISOString(),
  })

it('sends nobody’s files but the writer’s own', async () => {
  const [{ id: message_id }] = (
    await ann.client.from('postara_messages').select('id').limit(1).throwOnError()
  ).data as [{ id: string }]
  // Ben's folder by itself, then beside a message Ann may read, then reached by dots and by
  // encoded dots, and last a message that doesn't exist.
  const refused = [
    { path: `${ben.id}/plan.txt` },
    { path: `${ben.id}/plan.txt`, message_id },
    { path: `${ann.id}/../${ben.id}/plan.txt` },
    { path: `${ann.id}/%2e%2e/%2e%2e/inkseal-documents/a/b.pdf`, message_id },
    { message_id: crypto.randomUUID() },
  ]
  // 42501 is PostgreSQL's code for a missing privilege.
  for (const each of refused) expect((await queue(ann, each)).error?.code).toBe('42501')
  expect((await queue(ann, { path: `${ann.id}/plan.txt` })).error).toBeNull()
  expect((await queue(ann, { message_id, part: '1' })).error).toBeNull()
})

const letIn = () =>
  ann.client
    .rpc('postara_invite_delegate', {
      p_account_id: accountId,
      p_email: ben.email,
      p_permissions: { organize: true, send: true },
    })
    .throwOnError()

it('keeps the suite’s own letters from a delegate, and what their owner writes from nobody', async () => {
  await letIn()
  // The three differ in what gives them away: the default sender, a link to this backend's sign-in
  // check, and the sender set in SIGN_IN_MAIL_FROM.
  await arrive(
    `From: No <${sender}>\nTo: ${ann.email}\nMessage-ID: <c1@x>\nSubject: Code`,
    '123456',
  )
  await arrive(
    `From: a@auth.example\nMessage-ID: <c2@x>\nSubject: Reset`,
    `${backend.context.url}/auth/v1/verify`,
  )
  await arrive('From: door@auth.example\nMessage-ID: <c3@x>\nSubject: Your code', '654321')
  await sync()
  expect(await subjects()).toEqual(expect.arrayContaining(['Code', 'Reset', 'Your code']))
  const seen = await subjects(ben)
  // Shows that Ben does read this mailbox, without which the three absences below would prove
  // nothing.
  expect(seen).toContain('nested')
  expect(seen).not.toContain('Code')
  expect(seen).not.toContain('Reset')
  expect(seen).not.toContain('Your code')
  const { data: code } = await ann.client
    .from('postara_messages')
    .select('id, thread_id')
    .eq('subject', 'Code')
    .single()
    .throwOnError()
  expect(await call('postara-open', { messageId: code.id }, ben)).toMatchObject({
    error: 'not_found',
  })
  // The hidden letter must not get out by other ways either: attached to a letter, through a label
  // tied to a folder, or as a search hit.
  expect((await queue(ben, { message_id: code.id, part: '1' })).error?.code).toBe('42501')
  const { data: folder } = await ben.client.from('postara_folders').select('id').limit(1).single()
  const label = { account_id: accountId, name: 'Mine', folder_id: folder!.id }
  expect((await ben.client.from('postara_labels').insert(label)).error?.code).toBe('42501')
  const found = await call(
    'postara-search-passthrough',
    { account_id: accountId, query: '123456' },
    ben,
  )
  expect(found.hits).toEqual([])
})

it('sends no letter that a former delegate left behind, unless the owner does', async () => {
  const message_id = (
    await ann.client.from('postara_messages').select('id').eq('subject', 'nested')
  ).data![0]!.id
  // Ben is still a delegate here, from the test before, and may queue this.
  const { data: left } = await queue(ben, { message_id, part: '1' }).throwOnError()
  await ann.client.from('postara_delegates').delete().eq('delegate_user_id', ben.id).throwOnError()
  const sends = backend.service.from('postara_scheduled_sends')
  // Makes the letter due at once, so that only Ben's lost access can keep it from being claimed.
  await sends.update({ send_at: new Date().toISOString() }).eq('id', left.id).throwOnError()
  const claim = async () =>
    (await backend.service.rpc('postara_claim_send', { p_account_id: accountId }).throwOnError())
      .data?.id
  expect(await claim()).toBeFalsy()
  expect((await ben.client.rpc('postara_send_again', { p_id: left.id })).error).toBeTruthy()
  // After Ann sends it again the same letter can be claimed, which shows that it was held back and
  // not deleted.
  await ann.client.rpc('postara_send_again', { p_id: left.id }).throwOnError()
  expect(await claim()).toBe(left.id)
})

it('opens a closed mailbox again to its holder, and not to whoever names a server of their own', async () => {
  // From here Ann sees none of her mails until she connects the mailbox again with the same server
  // and name.
  await backend.service.rpc('prepare_set_password', { p_user_id: ann.id }).throwOnError()
  expect(await subjects()).toEqual([])
  expect(await connect({ imap: mailboxes.server('eve@x.example') })).toMatchObject({
    detail: expect.stringContaining('same server and name'),
  })
  expect(await subjects()).toEqual([])
  // The same accountId means that the old account was opened again, with its mails, and no second
  // one made.
  expect(await connect()).toMatchObject({ ok: true, accountId })
  expect(await subjects()).toContain('nested')
})

it('closes to a delegate whose password somebody else set', async () => {
  await letIn()
  expect(await subjects(ben)).toContain('nested')
  await backend.service.rpc('prepare_set_password', { p_user_id: ben.id }).throwOnError()
  expect(await subjects(ben)).toEqual([])
})

it('lets nobody try out passwords, whichever mailbox or account they take for it', async () => {
  // Port 1 keeps the guesses away from the test's mail servers, so "locked" can only come from the
  // counting.
  const guess = (who: TestUser, username: string) =>
    call(
      'postara-imap-connect',
      {
        mode: 'test',
        email: who.email,
        imap: { ...mailboxes.server(username), password: 'guess', port: 1 },
        smtp: { host: '127.0.0.1', port: 1, secure: false, username, password: 'guess' },
      },
      who,
    )
  const guesses = async (who: TestUser, username: () => string) => {
    const answers = []
    // One after another, so that the last answer is the one to the 21st guess.
    for (let i = 0; i < 21; i += 1) answers.push((await guess(who, username())).error)
    return answers
  }
  // A new name each time: it is Ben's own count that fills up.
  expect((await guesses(ben, () => `${crypto.randomUUID()}@x.example`)).at(-1)).toBe('locked')
  const others = await Promise.all(['cy', 'di'].map(backend.user))
  expect((await guesses(others[0]!, () => 'boss@x.example')).at(-1)).toBe('locked')
  // Di has guessed nothing before, yet her first try is locked: Cy's guesses count for the name,
  // whoever makes them and however it is capitalised.
  expect((await guess(others[1]!, 'Boss@x.example')).error).toBe('locked')
})
