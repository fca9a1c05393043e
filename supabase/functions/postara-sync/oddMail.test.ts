/*
 * Checks the mail functions end to end with input that is out of the ordinary: oddly built mails,
 * folders that change, a mail that can't be read, answers from strangers and a mailbox that is
 * away. One user, one account and one IMAP connection, the "phone", are opened once and shared by
 * the tests. A test puts something into the mailbox through the phone, calls postara-sync, and
 * then compares what the database or another function says. Mails stay behind for the tests that
 * follow, so a subject that is looked up alone must be unique in the whole run.
 */
import { Buffer } from 'node:buffer'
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
/**
 * A refused call doesn't throw: the body of its error comes back in place of the data. Tests can
 * so compare refusals and answers alike, but must look at the result to notice one.
 */
const call = async (name: string, body: object) => {
  const { data, error } = await ann.client.functions.invoke(name, { body })
  return error ? await error.context.json() : data
}
const sync = () => call('postara-sync', { accountId })
beforeAll(async () => {
  mailboxes = await openDovecot()
  letters = await openMailServer()
  backend = await openTestBackend({ ALLOW_LOCAL_CALLS: 'true' })
  ann = await backend.user('ann')
  phone = await mailboxes.phone(ann.email)
  const smtp = { host: '127.0.0.1', port: Number(letters.settings.SMTP_PORT), secure: false }
  const kept = await call('postara-imap-connect', {
    mode: 'save',
    email: ann.email,
    imap: mailboxes.server(ann.email),
    smtp: { ...smtp, username: ann.email, password: 'secret' },
  })
  accountId = kept.accountId
  // This sync runs before the tests append their mails, so those arrive later in an account that
  // is already known.
  await sync()
})
afterAll(async () => {
  // Each of these is still undefined if the setup failed before it was opened, hence the question
  // marks. The phone logs out first, while its mailbox server still runs.
  await phone?.logout()
  await backend?.close()
  await letters?.close()
  await mailboxes?.close()
})

const headed = (subject: string, rest: string, from = 'Zoe <zoe@x.example>') =>
  `From: ${from}\r\nTo: ${ann.email}\r\nSubject: ${subject}\r\nMessage-ID: <${subject.replace(/\W/g, '-')}@x.example>\r\n${rest}`
/**
 * The type serves as the boundary too: 'mixed' opens each part with --mixed and ends with
 * --mixed--. A group inside another one therefore has to be of a different type.
 */
const group = (type: string, ...parts: string[]) =>
  `Content-Type: multipart/${type}; boundary="${type}"\r\n\r\n${parts.map((part) => `--${type}\r\n${part}\r\n`).join('')}--${type}--\r\n`
/**
 * `more` holds whole header lines, each with its own line end, since the empty line before the
 * content follows it directly.
 */
const part = (type: string, content: string, more = '') =>
  `Content-Type: ${type}\r\n${more}\r\n${content}`
const shown = (name: string) => `Content-Disposition: inline; filename="${name}"\r\n`
const plain = (text: string) => part('text/plain; charset=utf-8', text)
const page = (text: string) => part('text/html; charset=utf-8', `<p>${text}</p>`)
/**
 * Asks as ann, and fails unless exactly one mail has the subject.
 */
const mailOf = async (subject: string) =>
  (
    await ann.client
      .from('postara_messages')
      .select('id, subject, from_name, snippet, attachments')
      .eq('subject', subject)
      .single()
      .throwOnError()
  ).data as unknown as {
    id: string
    from_name: string
    snippet: string
    attachments: { filename: string }[]
  }

// Each case gives its name, which is also the subject, the rest of the mail after the common
// headers, the words that must show when it is opened, and the names of the files that must be
// listed. The picture that its page never mentions has to turn up in the page as cid:scan%40x and
// not as a file, while the photo in a mixed mail stays a file although it has a Content-ID.
it.each([
  [
    'words around a page',
    group('mixed', plain('Before'), page('Within'), plain('After')),
    ['Before', 'Within', 'After'],
    [],
  ],
  [
    'words in two versions',
    group('alternative', plain('Plain'), page('Marked up')),
    ['Marked up'],
    [],
  ],
  [
    'a page without words',
    group('alternative', plain('Only here'), part('text/html', '<html><body></body></html>')),
    ['Only here'],
    [],
  ],
  [
    'files sent as if they were words',
    group(
      'mixed',
      page('See'),
      part('text/plain', 'log', shown('log.txt')),
      part('text/html', 'x', shown('report.html')),
    ),
    ['See'],
    ['log.txt', 'report.html'],
  ],
  [
    'a photo with a number',
    group(
      'mixed',
      plain('Look'),
      part('image/jpeg', 'AA', `Content-ID: <1@phone>\r\n${shown('IMG_1.jpg')}`),
    ),
    ['Look'],
    ['IMG_1.jpg'],
  ],
  [
    'a picture that the page forgot',
    group('related', page('Scan'), part('image/png', 'AA', 'Content-ID: <scan@x>\r\n')),
    ['Scan', 'cid:scan%40x'],
    [],
  ],
  [
    'a file with a name in an older charset',
    group(
      'mixed',
      plain('See'),
      part(
        'application/pdf',
        'x',
        'Content-Disposition: attachment; filename="Gr\xf6\xdfe.pdf"\r\n',
      ),
    ),
    ['See'],
    ['Größe.pdf'],
  ],
  [
    'parts that nothing keeps apart',
    'Content-Type: multipart/mixed; boundary="gone"\r\n\r\nAll is here',
    ['All is here'],
    [],
  ],
  ['words without a charset', '\r\nGr\xfc\xdfe', ['Grüße'], []],
  [
    'words in another charset',
    'Content-Type: text/plain; charset=utf-8\r\n\r\nSch\xf6n',
    ['Schön'],
    [],
  ],
])('shows all that came: %s', async (subject, rest, words, files) => {
  // Latin1 writes each of these characters as one byte, so \xf6 leaves as the single byte F6,
  // which is not valid UTF-8. Written as UTF-8 the mails would hold no odd bytes at all. The
  // sender's name is sent raw in this way in each case.
  await phone.append('INBOX', Buffer.from(headed(subject, rest, 'J\xf6rg <j@x.example>'), 'latin1'))
  await sync()
  const mail = await mailOf(subject)
  // As if it had been read when files were known by less.
  const mails = backend.service.from('postara_messages')
  // With the list emptied, the comparison after postara-open holds for a mail with files only if
  // opening it has written the list again.
  await mails.update({ attachments: [] }).eq('id', mail.id).throwOnError()
  const { html, text } = await call('postara-open', { messageId: mail.id })
  expect((await mailOf(subject)).attachments).toEqual(mail.attachments)
  for (const word of words) expect(html || text).toContain(word)
  expect(mail.attachments.map(({ filename }) => filename)).toEqual(files)
  expect(mail.from_name).toBe('Jörg')
  // This is the sign that decoders put in place of bytes they can't read.
  expect(mail.snippet).not.toContain('\ufffd')
  expect(mail.snippet).not.toBe('')
})

it('follows folders that are renamed, emptied, deleted or closed elsewhere', async () => {
  // Finds the errands in all folders and gives each as its subject followed by its labels, such as
  // "Errand 1 Clients/Acme". Sorting makes the order of the list irrelevant.
  const labels = async () => {
    const asked = { p_account_id: accountId, p_wish: { folder: 'all', words: 'errand' } }
    const { data } = await ann.client.rpc('postara_list', asked).throwOnError()
    return data.map(({ subject, labels: names }) => [subject, ...names].join(' ')).sort()
  }
  for (const [at, path] of ['Clients', 'Clients/Acme', 'Old'].entries()) {
    await phone.mailboxCreate(path)
    await phone.append(path, headed(`Errand ${at}`, '\r\nx'))
  }
  await sync()
  expect(await labels()).toEqual(['Errand 0 Clients', 'Errand 1 Clients/Acme', 'Errand 2 Old'])
  // Renaming a folder in IMAP renames those below it as well, so Clients/Acme becomes
  // Customers/Acme without being named here.
  await phone.mailboxRename('Clients', 'Customers')
  await phone.mailboxDelete('Old')
  await sync()
  // The folders are compared after two syncs, so the test doesn't ask that one is enough.
  await sync()
  expect(await labels()).toEqual(['Errand 0 Customers', 'Errand 1 Customers/Acme'])
  await phone.mailboxOpen('Customers')
  // The 1 is a place in the folder opened last. Customers holds Errand 0 alone, and once that is
  // in the inbox it has no label left.
  await phone.messageMove('1', 'INBOX')
  await sync()
  expect(await labels()).toEqual(['Errand 0', 'Errand 1 Customers/Acme'])
})

it('reads on after a mail over which its server hangs up', async () => {
  for (const name of ['Before it', 'The damaged one', 'After it'])
    await phone.append('INBOX', headed(name, '\r\nx'))
  await mailboxes.damage(ann.email, 'The damaged one')
  const subjects = async () => {
    await sync()
    const { data } = await ann.client.from('postara_messages').select('subject').throwOnError()
    return data.map(({ subject }) => subject)
  }
  const all = ['Before it', 'A mail that can’t be read', 'After it']
  // Each look runs another sync, so reading may take several of them to get past the damaged mail.
  // The mails of earlier tests are in the list too, hence arrayContaining.
  await expect.poll(subjects, { timeout: 20_000 }).toEqual(expect.arrayContaining(all))
  const { data: account } = await ann.client.from('postara_accounts').select('error').single()
  // One unreadable mail must not leave an error on the whole account.
  expect(account).toEqual({ error: null })
})

it('ends a sequence for whoever answers from elsewhere, or doesn’t exist', async () => {
  const own = { account_id: accountId }
  const sequences = ann.client.from('postara_sequences')
  const { data: sequence } = await sequences
    .insert({ ...own, name: 'Fair', is_active: true })
    .select('id')
    .single()
    .throwOnError()
  const ours = { ...own, sequence_id: sequence!.id }
  const steps = ['Will you come?', 'Last call'].map((body, at) => ({
    ...ours,
    body,
    step_order: at,
    delay_days: at,
    type: 'email',
    subject: 'The fair',
  }))
  await ann.client.from('postara_sequence_steps').insert(steps).throwOnError()
  const people = ann.client.from('postara_sequence_enrollments')
  const asked = ['info@y.example', 'nobody@y.example', 'cat@y.example']
  await people.insert(asked.map((contact_email) => ({ ...ours, contact_email }))).throwOnError()
  // Functions, so that each poll looks at the mail server anew. An address without a letter gives
  // an empty text, which counts as not yet.
  const got = asked.map((address) => () => letters.lettersTo(address)[0] ?? '')
  const work = () => backend.service.functions.invoke('run-due-work')
  await expect.poll(() => work().then(() => got.every((each) => each()))).toBe(true)
  const answered = `In-Reply-To: ${/^Message-ID: (.+?)\r?$/im.exec(got[0]!())![1]}\r\n\r\nYes`
  await phone.append('INBOX', headed('Re: The fair', answered, 'Ann <ann@y.example>'))
  // The returned mail has no In-Reply-To: its text names the address that doesn't exist.
  const returned = '\r\n<nobody@y.example>: 550 5.1.1 User unknown'
  await phone.append('INBOX', headed('Undelivered', returned, 'MAILER-DAEMON@x.example'))
  await sync()
  const { data } = await people.select('status').match(ours).order('contact_email')
  // Sorted by address these are cat, info and nobody. Cat never answered and must go on unharmed
  // by what happened to the others.
  expect(data?.map(({ status }) => status)).toEqual(['running', 'replied', 'bounced'])
})

it('files a letter later that its mailbox didn’t take when it left', async () => {
  const accounts = backend.service.from('connected_accounts')
  const { data: way } = await accounts.select('id, settings').eq('user_id', ann.id).single()
  const settings = way!.settings as { imap: object }
  // Builds on the settings as first read, not on the last change, so set({}) brings the right port
  // back.
  const set = (port: object) =>
    accounts
      .update({ settings: { ...settings, imap: { ...settings.imap, ...port } } })
      .eq('id', way!.id)
      .throwOnError()
  // Only the way to the mailbox is cut. The settings for sending stay as they are, so the letter
  // can still leave.
  await set({ port: 1 })
  const path = `${ann.id}/plan.txt`
  await ann.client.storage.from('postara-attachments').upload(path, Buffer.from('The plan'))
  const letter = {
    account_id: accountId,
    to: [{ email: 'dan@y.example', name: '' }],
    subject: 'Kept',
    idempotency_key: 'kept',
    attachments: [{ name: 'plan.txt', type: 'text/plain', size: 8, path }],
  }
  expect(await call('postara-send', letter)).toMatchObject({ status: 'sent' })
  await set({})
  // Moves the sending a day back. With the table's user triggers off, both times are stored
  // exactly as written here.
  await backend.context.engine.asOwner((db) =>
    db.exec(`alter table postara_scheduled_sends disable trigger user;
      update postara_scheduled_sends set sent_at = now() - interval '1 day', updated_at = now() - interval '1 day';
      alter table postara_scheduled_sends enable trigger user`),
  )
  // The id is taken before the next sync is asked for, and must still lead to the file after the
  // letter has been filed.
  const { id: messageId } = await mailOf('Kept')
  const words = async () => {
    // Until the file can be read the answer is an error object, which differs from the expected
    // text and keeps the poll going.
    await sync()
    const file = await call('postara-file', { messageId, part: '2' })
    return file instanceof Blob ? file.text() : file
  }
  await expect.poll(words, { timeout: 20_000 }).toBe('The plan')
  await phone.mailboxOpen('Sent')
  // Filing late must neither leave two copies in the mailbox nor send the letter a second time.
  expect(await phone.search({ subject: 'Kept' })).toHaveLength(1)
  expect(letters.lettersTo('dan@y.example')).toHaveLength(1)
})
