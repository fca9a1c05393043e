/*
 * Follows one mail account through everyday use: connecting, syncing in both directions, filters,
 * sending, opening mails, sequences and live updates. The tests share one user and depend on their
 * order: the first one saves the account whose id the later ones use, and the second acts on the
 * mails that the first brought in. Mail arrives through an IMAP connection, the "phone", and
 * leaves for a test mail server, where the letters are counted. In between, the tests act as ann
 * through functions and database calls, and start due work as the service.
 */
import type { ImapFlow } from 'imapflow'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openDovecot } from '../../../tests/ground/dovecot.ts'
import { openMailServer } from '../../../tests/ground/mailServer.ts'

let backend: TestBackend
let mailboxes: Awaited<ReturnType<typeof openDovecot>>
let letters: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let phone: ImapFlow
let accountId: string
beforeAll(async () => {
  mailboxes = await openDovecot()
  letters = await openMailServer()
  backend = await openTestBackend({
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Orvane <no-reply@orvane.example>',
  })
  ann = await backend.user('ann')
  phone = await mailboxes.phone(ann.email)
})
afterAll(async () => {
  await phone?.logout()
  await backend?.close()
  await letters?.close()
  await mailboxes?.close()
})

const mail = (name: string, more: Record<string, string> = {}, text = `About ${name}`) =>
  Object.entries({
    From: 'Zoe <zoe@x.example>',
    To: ann.email,
    Subject: name,
    'Message-ID': `<${name.replaceAll(' ', '-')}@x.example>`,
    Date: new Date(Date.now() - 60_000).toUTCString(),
    ...more,
  })
    .map(([key, value]) => `${key}: ${value}\r\n`)
    .join('')
    .concat('\r\n', text, '\r\n')
const arrive = (name: string, more?: Record<string, string>, text?: string) =>
  phone.append('INBOX', mail(name, more, text))
/**
 * Gives back the body of an error instead of throwing, so refusals can be compared like answers.
 * `who` allows a call by somebody other than ann.
 */
const call = async (name: string, body: object, who = ann) => {
  const { data, error } = await who.client.functions.invoke(name, { body })
  return error ? await error.context.json() : data
}
const sync = () => call('postara-sync', { accountId })
/**
 * A function, because the mail server and ann exist only after beforeAll has run.
 */
const smtp = () => ({
  host: '127.0.0.1',
  port: Number(letters.settings.SMTP_PORT),
  secure: false,
  username: ann.email,
  password: 'secret',
})
/**
 * `more` replaces whole entries: whoever changes one detail of imap has to pass the other details
 * along.
 */
const connect = (more: object = {}) =>
  call('postara-imap-connect', {
    mode: 'save',
    email: ann.email,
    display_name: 'Ann Lee',
    imap: mailboxes.server(ann.email),
    smtp: smtp(),
    ...more,
  })
const listed = async (folder = 'inbox') =>
  (
    await ann.client
      .rpc('postara_list', { p_account_id: accountId, p_wish: { folder } })
      .throwOnError()
  ).data
const subjects = async (folder?: string) => (await listed(folder)).map(({ subject }) => subject)
/**
 * Reads the list first, because the action needs the thread's id together with the last_seq that
 * was shown. The thread must be in `folder` at that moment, otherwise nothing is found and the
 * test fails here.
 */
const act = async (subject: string, p_action: string, folder = 'inbox') => {
  const thread = (await listed(folder)).find((each) => each.subject === subject)!
  await ann.client
    .rpc('postara_act', {
      p_account_id: accountId,
      p_threads: { [thread.id]: thread.last_seq },
      p_action,
    })
    .throwOnError()
}
/** What the phone shows of a folder. */
const onPhone = async (path: string) => {
  // Leaves the phone in this folder, and later commands by number act on the folder opened last.
  // Tests therefore open the one they mean before they move or delete. The range 1:* needs at
  // least one mail, so an empty folder isn't asked.
  const { exists } = await phone.mailboxOpen(path)
  const found = exists > 0 ? await phone.fetchAll('1:*', { envelope: true, flags: true }) : []
  return found.map(
    ({ envelope, flags }) => `${envelope?.subject}${flags?.has('\\Seen') ? '' : ' (new)'}`,
  )
}

it('connects by address and password, and says what doesn’t open', async () => {
  await arrive('Offer', {}, 'The price for the roof is 4,200 euros.')
  await arrive('Plan', {}, 'See you on Monday')
  // Names under .invalid never resolve, so only the mailbox can fail. The two checks are reported
  // apart: smtp has to pass although imap doesn't.
  const wrong = await connect({ imap: { ...mailboxes.server(ann.email), host: 'nowhere.invalid' } })
  expect(wrong).toMatchObject({ ok: false, checks: { imap: { ok: false }, smtp: { ok: true } } })
  const kept = await connect()
  expect(kept).toMatchObject({ ok: true })
  accountId = kept.accountId
  // Both mails fit into one sync, so there is nothing left to fetch.
  expect(await sync()).toEqual({ isMore: false })
  expect(await subjects()).toEqual(expect.arrayContaining(['Offer', 'Plan']))
  // "eur" is just the beginning of "euros", so the search has to match beginnings of words.
  const [found] = (
    await ann.client.rpc('search_postara_threads', { p_account_id: accountId, p_query: 'roof eur' })
  ).data!
  expect((await listed()).find(({ id }) => id === found?.thread_id)).toMatchObject({
    subject: 'Offer',
    snippet: 'The price for the roof is 4,200 euros.',
  })
})

it('carries to the mailbox what was done here, and brings what was done on a phone', async () => {
  // Reading comes before archiving, so Offer must reach the Archive as read, while Plan goes to
  // the Trash unread and stays new there.
  await act('Offer', 'mark_read')
  await act('Offer', 'archive')
  await act('Plan', 'trash')
  await arrive('News')
  await sync()
  expect(await onPhone('INBOX')).toEqual(['News (new)'])
  expect(await onPhone('Archive')).toEqual(['Offer'])
  expect(await onPhone('Trash')).toEqual(['Plan (new)'])
  expect(await subjects()).toEqual(['News'])

  await phone.mailboxOpen('Trash')
  // Trash and Archive hold one mail each, so number 1 is Plan here and Offer below.
  await phone.messageMove('1', 'INBOX')
  await phone.mailboxOpen('Archive')
  await phone.messageDelete('1')
  await phone.mailboxOpen('INBOX')
  // News was in the inbox before Plan was moved back. Plan therefore gets number 2, and the flags
  // go to News.
  await phone.messageFlagsAdd('1', ['\\Seen', '\\Flagged'])
  await sync()
  await sync()
  expect((await subjects()).toSorted()).toEqual(['News', 'Plan'])
  expect(await subjects('archive')).toEqual([])
  expect((await listed('starred'))[0]).toMatchObject({ subject: 'News', is_read: true })
})

it('runs filters on what is new alone, and tells of an absence once', async () => {
  const own = { account_id: accountId }
  await ann.client
    .from('postara_filters')
    .insert({
      ...own,
      name: 'Bills',
      conditions: [{ field: 'subject', operator: 'contains', value: 'bill' }],
      actions: [
        { type: 'label', value: 'Money' },
        { type: 'forward', value: 'books@y.example' },
        { type: 'archive' },
      ],
    })
    .throwOnError()
  await ann.client
    .from('postara_vacation_responder')
    .insert({ ...own, is_enabled: true, subject: 'Away', body_html: 'Back on Monday' })
    .throwOnError()
  await ann.client
    .from('postara_blocklist')
    .insert({ ...own, pattern: 'spam.example', pattern_type: 'domain' })
  // Three of the four mails come from Zoe, yet she may get one absence letter only. Both bills
  // match the filter, but the second already carries the marks of a forwarded mail: it is labelled
  // and archived like the first and not forwarded again, or mails could circle between mailboxes.
  await arrive('Bill 1', {}, 'Pay 12 euros')
  await arrive('Bill 2', { 'X-Passed-On': '1', 'Auto-Submitted': 'auto-forwarded' })
  await arrive('Rich', { From: 'x@spam.example' })
  await arrive('Hello')
  await sync()
  // The second sync finds nothing new, and must not run the filters or the absence letter again.
  await sync()
  expect(await subjects('trash')).toEqual(['Rich'])
  expect((await listed('archive')).map(({ labels }) => labels)).toEqual([['Money'], ['Money']])
  await backend.service.functions.invoke('run-due-work')
  const sent = () => [letters.lettersTo('zoe@x.example'), letters.lettersTo('books@y.example')]
  // One absence letter for Zoe and one forwarded bill. The text checked below shows that the bill
  // is the first one.
  await expect.poll(() => sent().map(({ length }) => length)).toEqual([1, 1])
  // A program's answer makes no thread a conversation.
  const told = (await listed('inbox')).find(({ subject }) => subject === 'Hello')
  // The two messages are Hello and the absence letter that answered it.
  expect(told).toMatchObject({ message_count: 2, ai_priority: 'normal' })
  const [passed, ...others] = letters.lettersTo('books@y.example')
  expect(others).toEqual([])
  expect(passed).toContain('Pay 12 euros')
  // The forwarded letter bears a mark of its own, of the kind that Bill 2 came with.
  expect(passed).toMatch(/^X-Passed-On: /m)
})

/**
 * The key is the idempotency key and part of the subject, so "Letter a" can be found again on the
 * mail server and in the mailbox.
 */
const write = (key: string, to: string[], more: object = {}) => ({
  account_id: accountId,
  to: to.map((email) => ({ email, name: '' })),
  subject: `Letter ${key}`,
  body_html: '<p>Dear all</p>',
  idempotency_key: key,
  ...more,
})

it('sends each letter once, however often it is asked to, and names who was refused', async () => {
  // The server refuses this one recipient, while ben's copy of the same letter must still leave.
  letters.replies.set('gone@y.example', '550 no such person')
  const files = ann.client.storage.from('postara-attachments')
  const path = `${ann.id}/plan.txt`
  await files.upload(path, new Blob(['Plan'], { type: 'text/plain' }))
  const asked = write('a', ['ben@y.example', 'gone@y.example'], {
    attachments: [{ name: 'Plan.txt', type: 'text/plain', size: 4, path }],
  })
  // Both calls run at the same time with the same key. At least one has to report the sending and
  // name the refused address; what the other says is left open.
  const answers = await Promise.all([call('postara-send', asked), call('postara-send', asked)])
  expect(answers).toContainEqual(
    expect.objectContaining({ status: 'sent', refused: expect.stringContaining('gone@y.example') }),
  )
  // Neither due work nor a third call may send the letter once more.
  await backend.service.functions.invoke('run-due-work')
  await call('postara-send', asked)
  const [sent, ...again] = letters.letters.filter(({ text }) => text.includes('Letter a'))
  expect(again).toEqual([])
  expect(sent?.text).toContain('filename=Plan.txt')
  // The uploaded file is gone from storage once the letter has left.
  expect((await files.list(ann.id)).data).toEqual([])
  // An exact match without "(new)" means one copy in Sent, and that one marked as read.
  expect((await onPhone('Sent')).filter((each) => each === 'Letter a')).toHaveLength(1)
  await sync()
  expect(await subjects('sent')).toContain('Letter a')
})

it('calls a letter uncertain where the mail server said nothing, and sends it again only when asked', async () => {
  // The server takes the letter and then drops the connection, so the sender can't know whether it
  // arrived.
  letters.replies.set('odd@y.example', 'hang up')
  const asked = write('b', ['odd@y.example'])
  expect(await call('postara-send', asked)).toMatchObject({ error: 'uncertain' })
  // Asking again with the same key must repeat the answer, not the letter: exactly one copy is
  // found below.
  expect(await call('postara-send', asked)).toMatchObject({ error: 'uncertain' })
  await backend.service.functions.invoke('run-due-work')
  const [text, ...others] = letters.lettersTo('odd@y.example')
  expect(others).toEqual([])
  const status = async () =>
    (await ann.client.from('postara_scheduled_sends').select('status').eq('idempotency_key', 'b'))
      .data
  expect(await status()).toEqual([{ status: 'uncertain' }])
  // Its provider filed it after all.
  await phone.append('Sent', text!)
  await sync()
  expect(await status()).toEqual([{ status: 'sent' }])
})

it('sends without a window what was pressed, and nothing that was taken back', async () => {
  // Each letter is due 300 ms after it is queued. The waits of 350 ms below start after that time
  // was set, so the letter is due when they end.
  const queue = async (key: string) =>
    (
      await ann.client
        .rpc('postara_queue', {
          p_account_id: accountId,
          p_key: key,
          p_letter: write(key, [`${key}@y.example`]),
          p_send_at: new Date(Date.now() + 300).toISOString(),
        })
        .throwOnError()
    ).data
  await queue('c')
  const { id } = await queue('d')
  // True means that the letter was still waiting and is now taken back. The same call further down
  // gives false, as nothing is left to cancel.
  expect((await ann.client.rpc('postara_cancel_send', { p_id: id })).data).toBe(true)
  await new Promise((done) => setTimeout(done, 350))
  await backend.service.functions.invoke('run-due-work')
  expect(letters.lettersTo('c@y.example')).toHaveLength(1)
  expect(letters.lettersTo('d@y.example')).toHaveLength(0)
  expect((await ann.client.rpc('postara_cancel_send', { p_id: id })).data).toBe(false)
  // Due work may have been stopped halfway: each look at the mailbox sends, too.
  await queue('e')
  await new Promise((done) => setTimeout(done, 350))
  await sync()
  // No due work is started after e was queued, so the sync has to send it. The poll leaves time
  // for a sending that ends after the sync has answered.
  await expect.poll(() => letters.lettersTo('e@y.example').length).toBe(1)
})

it('sends a letter as it was last written, and only that', async () => {
  const draftId = crypto.randomUUID()
  // All letters here share one draft id, so each call is a newer version of the same letter, and
  // at most one of them may leave.
  const queue = async (key: string, inHours = 0) =>
    (
      await ann.client
        .rpc('postara_queue', {
          p_account_id: accountId,
          p_key: key,
          p_letter: write(key, [`${key}@y.example`]),
          p_send_at: new Date(Date.now() + inHours * 3_600_000).toISOString(),
          p_draft_id: draftId,
        })
        .throwOnError()
    ).data
  // The first version is taken back by hand, the second is replaced by the third while it still
  // has 24 hours to wait.
  const first = await queue('draft-1', 24)
  await ann.client.rpc('postara_cancel_send', { p_id: first.id }).throwOnError()
  await queue('draft-2', 24)
  await queue('draft-3')
  // The key is enough, as the letter itself was stored when it was queued.
  await call('postara-send', { account_id: accountId, idempotency_key: 'draft-3' })
  // Another window still had it open. The last look at the mailbox may be the one that sends it.
  await expect.poll(async () => (await queue('draft-4')).status).toBe('sent')
  const arrived = [1, 2, 3, 4].map((at) => letters.lettersTo(`draft-${at}@y.example`).length)
  expect(arrived).toEqual([0, 0, 1, 0])
})

it('opens a mail with its pictures and files, for those who may read it', async () => {
  // The page is in an older charset, with =FC for ü and =DF for ß. The picture has a Content-ID
  // that the page uses, so it belongs to the page and isn't listed as a file. The PDF has its name
  // only in the Content-Type.
  const source = mail(
    'Photos',
    { 'MIME-Version': '1.0', 'Content-Type': 'multipart/mixed; boundary="b"' },
    [
      '--b',
      'Content-Type: text/html; charset=iso-8859-1',
      'Content-Transfer-Encoding: quoted-printable',
      '',
      'Gr=FC=DFe <img src="cid:p1">',
      '--b',
      'Content-Type: image/png',
      'Content-ID: <p1>',
      'Content-Transfer-Encoding: base64',
      '',
      'iVBORw==',
      '--b',
      'Content-Type: application/pdf; name="Plan.pdf"',
      'Content-Disposition: attachment',
      'Content-Transfer-Encoding: base64',
      '',
      'JVBERg==',
      '--b--',
    ].join('\r\n'),
  )
  await phone.append('INBOX', source)
  await sync()
  const { data: message } = await ann.client
    .from('postara_messages')
    .select('id, attachments')
    .eq('subject', 'Photos')
    .single()
  expect(message?.attachments).toMatchObject([
    { filename: 'Plan.pdf', content_type: 'application/pdf' },
  ])
  const opened = await call('postara-open', { messageId: message!.id })
  // The page keeps its cid:p1, and `pictures` holds the data under the same id for whoever shows
  // the mail.
  expect(opened).toEqual({
    html: 'Grüße <img src="cid:p1">',
    text: '',
    pictures: { p1: 'data:image/png;base64,iVBORw==' },
  })
  // The id in the list of attachments is what postara-file takes as the part.
  const file = await call('postara-file', {
    messageId: message!.id,
    part: (message!.attachments as { id: string }[])[0]!.id,
  })
  expect(await (file as Blob).text()).toBe('%PDF')
  // Eve is a user in her own right but has no share in the account, so the mail doesn't exist for
  // her.
  const eve = await backend.user('eve')
  expect(await call('postara-open', { messageId: message!.id }, eve)).toMatchObject({
    error: 'not_found',
  })
})

it('counts who answers the last letter of a sequence', async () => {
  const own = { account_id: accountId }
  const { data: sequence } = await ann.client
    .from('postara_sequences')
    .insert({ ...own, name: 'Fair', is_active: true })
    .select('id')
    .single()
    .throwOnError()
  const ours = { ...own, sequence_id: sequence!.id }
  // Neither step sets a delay, so both letters can leave while the poll below runs due work. The
  // last one has no subject, and must arrive as an answer to the first: "Re: The fair".
  const steps = [
    { ...ours, step_order: 1, type: 'email', subject: 'The fair', body: 'Will you come?' },
    { ...ours, step_order: 2, type: 'final', subject: '', body: 'Last call' },
  ]
  await ann.client.from('postara_sequence_steps').insert(steps).throwOnError()
  const people = ann.client.from('postara_sequence_enrollments')
  await people.insert({ ...ours, contact_email: 'cat@y.example' }).throwOnError()
  const status = async () => (await people.select('status').match(ours).single()).data?.status
  const got = () => letters.lettersTo('cat@y.example')
  const work = () => backend.service.functions.invoke('run-due-work')
  await expect.poll(() => work().then(() => got().length)).toBe(2)
  expect(got()[1]).toMatch(/^Subject: Re: The fair\r?$/m)
  expect(await status()).toBe('completed')
  // The answer refers to the second letter, after which the sequence counts as completed. An
  // answer must still change that to replied.
  const last = /^Message-ID: (.+?)\r?$/im.exec(got()[1]!)![1]!
  await arrive('Gladly', { From: 'Cat <cat@y.example>', 'In-Reply-To': last })
  await sync()
  expect(await status()).toBe('replied')
})

it('shows new mail at once in an open page', async () => {
  // No sync is called after this one, so the new mail can only appear because this call keeps
  // listening.
  await call('postara-sync', { accountId, listens: true })
  await arrive('Now')
  await expect.poll(() => subjects()).toContain('Now')
})
