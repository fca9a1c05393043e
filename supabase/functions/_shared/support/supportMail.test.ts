/*
 * Puts the support desk through whole conversations against a test backend and local servers for
 * outgoing mail, a mailbox, a model and stored files. A test puts mail in with `mailbox.receive`
 * or writes as an agent, calls `run` to have the due work done, and then reads the tables and
 * `server.letters`. Nothing is expected to have been sent or fetched before `run`. The tests share
 * one backend and depend on their order: the first one connects the mailbox that later ones
 * receive through, until one of them deletes it. Only tickets, rules and letters are emptied in
 * between, with whatever hangs on them.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openJsonServer } from '../../../../tests/ground/jsonServer.ts'
import { openMailboxServer } from '../../../../tests/ground/mailboxServer.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'
import { openModelServer } from '../../../../tests/ground/modelServer.ts'

let backend: TestBackend
/**
 * Has to stay the very object that the backend was opened with, because a later test adds the
 * mailbox's settings to it and takes them out again while the backend runs.
 */
let settings: Record<string, string>
let server: Awaited<ReturnType<typeof openMailServer>>
let mailbox: Awaited<ReturnType<typeof openMailboxServer>>
let model: Awaited<ReturnType<typeof openModelServer>>
let store: Awaited<ReturnType<typeof openJsonServer>>
/** What was filed, by its path. */
const files = new Map<string, string>()
let ann: TestUser
let ben: TestUser
let workspace_id: string

// The servers open first, since their addresses go into the settings with which the backend is
// opened.
beforeAll(async () => {
  server = await openMailServer()
  mailbox = await openMailboxServer()
  const suggested = { suggestions: ['Try a bulb.'], category: 'Lamps', sentiment: 'negative' }
  // Keeps the text trimmed, so a line break before a mail's closing boundary doesn't count. The
  // map isn't emptied between tests, which is why they look for the files they expect in it and
  // not for an exact list.
  store = await openJsonServer(({ path, text }) => void files.set(path, text.trim()))
  model = await openModelServer({ dark: { text: JSON.stringify(suggested) } })
  settings = {
    ...server.settings,
    STORAGE_URL: store.url,
    STORAGE_KEY_ID: 'key',
    STORAGE_SECRET: 'secret',
    AI_BASE_URL: model.url,
    AI_MODEL: 'small',
    MAIL_FROM: 'Northwind <post@here.example>',
    ALLOW_LOCAL_CALLS: 'true',
    PAGE_URL: 'http://page.test',
  }
  backend = await openTestBackend(settings)
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  // Gives the names that the letters and notices are checked for: an address that starts with
  // "ann@" makes "Ann".
  await sql(`update profiles set display_name = initcap(split_part(email, '@', 1))`)
  // With both as agents new tickets are shared out between the two, which the even split of twenty
  // mails relies on.
  await ann.client
    .from('assistra_routing_rules')
    .insert({ workspace_id, name: 'All', agent_ids: [ann.id, ben.id] })
})
afterAll(async () => {
  model.close()
  await backend.close()
  await Promise.all([server.close(), mailbox.close(), store.close()])
})
beforeEach(async () => {
  // Empties the array in place, so that it stays the one that `server.letters` names.
  server.letters.length = 0
  await sql('truncate assistra_tickets, assistra_automation_rules, app.letters cascade')
})

/**
 * Goes through `asOwner` and not through a person's client, for what the tests set by hand, such
 * as moving a deadline to now.
 */
const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** Has everything done that is due by now or soon, as often as one thing leads to another. */
async function run() {
  // Work done in one pass can queue more, as when a mail makes a ticket, the ticket sets off a
  // rule and the rule writes a letter. Each pass therefore makes due what has come to wait since
  // the last one. What a third pass leaves waiting stays until the next call.
  for (let i = 0; i < 3; i++) {
    // Moves only the time of the job itself. Times kept elsewhere, such as `scheduled_for` or
    // `first_response_due`, have to be set by the test.
    await sql(`update due_work set due_at = now() where status = 'waiting'`)
    const { error } = await backend.service.functions.invoke('run-due-work')
    expect(error).toBeNull()
  }
}

/**
 * Hands the error back instead of throwing, so a test can expect a refusal for one person and null
 * for another.
 */
const nameMailbox = async (person: TestUser) => {
  const { MAILBOX_PORT } = mailbox.settings
  const { error } = await person.client.functions.invoke('assistra-mailbox', {
    body: {
      workspaceId: workspace_id,
      mailbox: {
        address: 'help@northwind.example',
        host: '127.0.0.1',
        port: Number(MAILBOX_PORT),
        username: 'help',
        password: 'secret',
      },
    },
  })
  return error
}

/**
 * Sorted by number, so the first is the oldest ticket and `at(-1)` the newest.
 */
const tickets = async () =>
  (await ann.client.from('assistra_tickets').select().order('ticket_number')).data!
/**
 * Oldest first, so `at(-1)` is what was said last.
 */
const messagesOf = async (ticket_id: string) =>
  (
    await ann.client
      .from('assistra_messages')
      .select()
      .eq('ticket_id', ticket_id)
      .order('created_at')
  ).data!
/**
 * `more` is spread last and so can set or replace any column, for instance make the message an
 * internal note or claim another sender.
 */
const write = (person: TestUser, ticket_id: string, body: string, more: object = {}) =>
  person.client.from('assistra_messages').insert({ workspace_id, ticket_id, body, ...more })

/** The id of the latest letter to an address, as its answers name it. */
const letterId = (email: string) =>
  /^Message-ID:\s*(<[^>]+>)/im.exec(server.lettersTo(email).at(-1) ?? '')![1]!

it('answers a customer by name, and finds the ticket again by the letter alone', async () => {
  // Lies in the mailbox before it is connected and must not become a ticket, which the empty
  // `others` below shows.
  mailbox.receive('From: Old <old@x.example>\nSubject: Long ago\n\nAnswered already.\n')
  // An editor is refused, while the one who made the workspace may connect the mailbox.
  expect(await nameMailbox(ben)).toBeTruthy()
  expect(await nameMailbox(ann)).toBeNull()
  // The body is HTML and has to end as the plain words "It is dark.", with neither tags nor the
  // script's text. The subject is plain text, so its `<b>` stays as typed.
  mailbox.receive(
    'From: Zoe Hill <zoe@x.example>\nMessage-ID: <z1@x.example>\nSubject: Broken <b>lamp</b>\nContent-Type: text/html\n\n<p onclick="alert(1)">It is <b>dark</b>.</p><script>steal()</script>\n',
  )
  await run()
  const [ticket, ...others] = await tickets()
  expect(others).toEqual([])
  expect(ticket).toMatchObject({
    subject: 'Broken <b>lamp</b>',
    status: 'new',
    assignee_id: ben.id,
  })
  expect((await messagesOf(ticket!.id))[0]).toMatchObject({
    body: 'It is dark.',
    sender_name: 'Zoe Hill',
  })

  // What she writes about him stays here, and nobody answers in a colleague’s name.
  await write(ann, ticket!.id, 'Secretword: she complains a lot, @Ben?', { is_internal: true })
  const { data: heard } = await ben.client.from('notices').select('title')
  expect(heard).toContainEqual({ title: 'Ann asks you in #1' })
  // Claims a colleague as sender, yet the letter must say "From: Ann", who is signed in. The
  // braces belong to a message written by hand and must arrive unfilled.
  await write(
    ann,
    ticket!.id,
    'Try {{another}} bulb.\n\nBye https://a.example/?a=1&b https://b.example.',
    {
      sender_id: ben.id,
      sender_name: 'Ben',
    },
  )
  await run()
  const [letter = ''] = server.lettersTo('zoe@x.example')
  expect(letter).toMatch(/^From: Ann <post@here.example>/m)
  expect(letter).toMatch(/^Reply-To: help@northwind.example/m)
  expect(letter).toMatch(/^In-Reply-To: <z1@x.example>/m)
  expect(letter).toContain('Try {{another}} bulb.')
  // Undoes quoted-printable as far as the links need it: "=" at a line's end only folds the line,
  // and "=3D" is an equals sign. The full stop after the second address must stay outside its
  // link.
  const page = letter.replace(/=\r\n/g, '').replaceAll('=3D', '=')
  expect(page).toContain(
    'Bye <a href="https://a.example/?a=1&amp;b">https://a.example/?a=1&amp;b</a> <a href="https://b.example">https://b.example</a>.',
  )
  const note = { sender_type: 'agent', sender_name: 'Ann', body: 'Secretword', is_internal: true }
  // The request itself carries the secret word twice, in the ticket's description and in a note.
  // Neither may reach the model.
  const suggested = await ben.client.functions.invoke('assistra-ai-reply', {
    body: { ticket: { ...ticket, description: 'Secretword' }, messages: [note] },
  })
  expect(suggested.data).toEqual({ suggestions: ['Try a bulb.'] })
  expect((await tickets())[0]).toMatchObject({ ai_category: 'Lamps', ai_sentiment: 'negative' })
  // Looks through the letters and the model's questions together. Finding "It is dark." first
  // proves that something was recorded, without which the missing secret word would mean nothing.
  const left = JSON.stringify([server.letters, model.asked])
  expect(left).toContain('It is dark.')
  expect(left).not.toContain('Secretword')

  // Resolved first, so that the two answers can be told apart: the automatic one leaves the status
  // alone, the real one sets it to "open".
  await ann.client.from('assistra_tickets').update({ status: 'resolved' }).eq('id', ticket!.id)
  mailbox.receive(
    `From: zoe@x.example\nSubject: Re: x\nAuto-Submitted: auto-replied\nIn-Reply-To: ${letterId('zoe@x.example')}\n\nI am away.\n`,
  )
  await run()
  expect((await tickets())[0]!.status).toBe('resolved')
  // The subject gives no hint, so only the id in References leads to the ticket. The quoted part
  // goes to `earlier` and leaves "Still dark." as the body.
  mailbox.receive(
    `From: zoe@x.example\nSubject: Re: x\nReferences: ${letterId('zoe@x.example')}\n\nStill dark.\n\nOn Monday, Ann wrote:\n> Try another bulb.\n`,
  )
  // Names ticket 1 in its subject but comes from another address and refers to no letter, so it
  // must open ticket 2.
  mailbox.receive(`From: eve@x.example\nSubject: Re: Broken lamp [#1]\n\nSend it to me instead.\n`)
  await run()
  const [answered, foreign] = await tickets()
  expect(answered!.status).toBe('open')
  expect((await messagesOf(ticket!.id)).at(-1)).toMatchObject({
    body: 'Still dark.',
    earlier: 'On Monday, Ann wrote:\n> Try another bulb.',
  })
  expect(foreign).toMatchObject({ ticket_number: 2, subject: 'Re: Broken lamp [#1]' })
})

it('keeps in one ticket who goes on from a mail, with a small screenshot, and no word of a note', async () => {
  // Each mail has the same shape and file name, so `picture` alone decides whether two screenshots
  // are the same.
  const mail = (from: string, id: string, answered: string, text: string, picture = 'x') =>
    mailbox.receive(
      `From: ${from}\nTo: help@northwind.example\nCc: Bob <bob@x.example>\nMessage-ID: ${id}\nIn-Reply-To: ${answered}\nSubject: Screen\nContent-Type: multipart/related; boundary=b\n\n--b\n\n${text}\n--b\nContent-Type: image/png\nContent-Disposition: inline; filename=screen.png\n\n${picture}\n--b--\n`,
    )
  // With nothing in In-Reply-To this one opens the ticket that the others refer to.
  mail('zoe@x.example', '<s1@x.example>', '', 'It looks like this.', 'small')
  await run()
  const [ticket] = await tickets()
  await write(ann, ticket!.id, 'Secretword', { is_internal: true })
  // The capital letter in the address must not make her another customer. The picture has the same
  // content as before and is therefore not kept again.
  mail(
    'Zoe@x.example',
    '<s2@x.example>',
    '<s1@x.example>',
    'I forgot to say: since Monday.',
    'small',
  )
  // He was in Cc of the mail he answers, which lets him into the ticket. His picture is a new one
  // and is kept.
  mail('bob@x.example', '<s3@x.example>', '<s2@x.example>', 'Here, too.', 'other')
  // Whoever was only told the id of a mail got none.
  mail('eve@x.example', '<s4@x.example>', '<s1@x.example>', 'What did she write?')
  // An agent's own mail program answers the customer, with the desk in copy.
  mail(ben.email, '<s5@here.example>', '<s1@x.example>', 'Try another cable.', 'mine')
  await run()
  await write(ann, ticket!.id, 'We look into it.')
  await run()
  // One is the shared conversation, the other is for the stranger who only knew an id.
  expect((await tickets()).map(({ subject }) => subject)).toHaveLength(2)
  const { data } = await ann.client
    .from('assistra_messages')
    .select('body, copied, files:assistra_attachments (file_name)')
    .match({ ticket_id: ticket!.id, sender_type: 'customer' })
    .order('created_at')
  const files = [{ file_name: 'screen.png' }]
  // The third entry has nobody in `copied`, because the only address in its Cc is the sender's
  // own.
  expect(data).toEqual([
    { body: 'It looks like this.', copied: ['bob@x.example'], files },
    // What comes again with each mail is a signature's.
    { body: 'I forgot to say: since Monday.', copied: ['bob@x.example'], files: [] },
    { body: 'Here, too.', copied: [], files },
  ])
  expect((await messagesOf(ticket!.id)).filter(({ is_internal }) => is_internal)).toMatchObject([
    { body: 'Secretword' },
    { body: 'Try another cable.', sender_name: `${ben.email} (by mail)`, sender_type: 'agent' },
  ])
  // Of all this only "We look into it." goes out to her.
  expect(server.lettersTo('zoe@x.example')).toHaveLength(1)
  expect(JSON.stringify(server.letters)).not.toContain('Secretword')
})

it('takes each mail once and shares them out evenly, however often its reader is stopped', async () => {
  // Remembers how far the reader has come in the mailbox, both to number the made-up mails after
  // it and to put it back at the end.
  const place = await sql<{ id: string; uid: number }>(
    'select id, last_uid::int as uid from assistra_mailboxes',
  )
  // Twenty mails come from seven addresses: 1, 8 and 15 are all from c1. Each still makes a ticket
  // of its own, as each has its own id. The subject carries the number for the check of the order.
  const take = (n: number) =>
    backend.service.rpc('assistra_take_mail', {
      p_mailbox_id: place[0]!.id,
      p_validity: '1',
      p_uid: place[0]!.uid + n,
      p_mail: { mail_id: `<m${n}>`, email: `c${n % 7}@x.example`, subject: `${n}`, text: 'Help' },
    })
  // Twice the same, and two at the same moment.
  for (let n = 1; n <= 20; n++) await Promise.all([take(n), take(n)])
  // Sets the reader back as if it had stopped before noting its place. The same twenty mails are
  // offered again and must add nothing.
  await sql('update assistra_mailboxes set last_uid = last_uid - 20')
  for (let n = 1; n <= 20; n++) await take(n)
  // The made-up numbers were never in the mailbox. The old place lets the following tests receive
  // from where the reader really was.
  await sql('update assistra_mailboxes set last_uid = $1', [place[0]!.uid])
  const all = await tickets()
  // Sixty calls in all must leave the tickets 1 to 20, with none missing, doubled or out of order.
  expect(all.map(({ subject }) => Number(subject))).toEqual(
    Array.from({ length: 20 }, (_, n) => n + 1),
  )
  // Twenty tickets between two agents make ten each; a repeated mail must not use up a turn.
  expect(all.filter(({ assignee_id }) => assignee_id === ann.id)).toHaveLength(10)
})

it('is stopped by no mail, and keeps each file as it came', async () => {
  const file = (id: string, content: string) =>
    `From: Eve <eve@x.example>\nMessage-ID: ${id}\nSubject: Files\nContent-Type: multipart/mixed; boundary=b\n\n--b\n\nSee there.\n--b\nContent-Disposition: attachment; filename=contract.pdf\n\n${content}\n--b--\n`
  mailbox.receive(file('<one@x.example>', 'As agreed'))
  // It comes on a second way, and then another mail of a program that gives all of them one id.
  mailbox.receive(`Received: by a list\n${file('<one@x.example>', 'As agreed')}`)
  // Has the id of the first mail but other content, so it is a mail of its own. That makes six
  // mails and five tickets, two of them called "Files".
  mailbox.receive(file('<one@x.example>', 'As Eve likes it'))
  // An id longer than the index takes, and a made-up notice that no pattern may get lost in.
  const id = Array.from({ length: 900 }, (_, n) =>
    String.fromCodePoint(0x4e00 + ((n * 7919) % 20_000)),
  )
  // The 900 characters are all different, as 7919 and 20,000 have no common factor. At three bytes
  // each in UTF-8 they make an id of 2,700 bytes that hardly shrinks when packed.
  mailbox.receive(`From: eve@x.example\nMessage-ID: <${id.join('')}>\nSubject: Long\n\nHello\n`)
  const mark = '11111111-1111-1111-1111-111111111111.0123456789abcdef0123456789abcdef'
  // A pattern that tries again from each of the million line breaks would hardly come to an end.
  // The mail has to pass as an ordinary ticket called "Notice".
  mailbox.receive(
    `From: mailer-daemon@x.example\nSubject: Notice\nContent-Type: multipart/mixed; boundary=b\n\n--b\n\n${mark}\n--b\nContent-Disposition: attachment\n\ndiagnostic-code:${'\n'.repeat(1_000_000)}\n--b--\n`,
  )
  // Shows that the reader got past everything before it.
  mailbox.receive('From: mia@x.example\nSubject: Last\n\nDid you get this?\n')
  await run()
  expect((await tickets()).map(({ subject }) => subject)).toEqual([
    'Files',
    'Files',
    'Long',
    'Notice',
    'Last',
  ])
  // Both versions of the contract have to be there under paths of their own, though the mails
  // share an id and the files a name.
  expect([...files.values()]).toEqual(expect.arrayContaining(['As agreed', 'As Eve likes it']))
})

it('takes an answer with signs that the database can’t hold', async () => {
  mailbox.receive('From: Ida <ida@x.example>\nSubject: Door\n\nIt squeaks.\n')
  await run()
  const [ticket] = await tickets()
  await write(ann, ticket!.id, 'Oil it.')
  await run()
  // Kept for later, since `letterId` names only the latest letter.
  const answers = letterId('ida@x.example')
  // "=00" stands for a zero character, which a Postgres text can't hold. It is left out, and
  // "Sil=00ent" arrives as "Silent".
  mailbox.receive(
    `From: ida@x.example\nIn-Reply-To: ${answers}\nContent-Transfer-Encoding: quoted-printable\n\nSil=00ent\n`,
  )
  // This one has the zero character itself in its text, right before the id of the letter.
  mailbox.receive(
    `From: mailer-daemon@x.example\nSubject: Returned\n\nNo=00 such person\0 ${answers}\n`,
  )
  mailbox.receive('From: mia@x.example\nSubject: Last\n\nDid you get this?\n')
  await run()
  expect((await messagesOf(ticket!.id)).at(-1)).toMatchObject({ body: 'Silent' })

  // Without her entry nobody could write to her, until she does.
  await ben.client.from('assistra_contacts').delete().eq('email', 'ida@x.example').throwOnError()
  // The id still leads to the ticket although her contact is gone. Taking the mail has to bring
  // back an address, or the answer below would reach nobody.
  mailbox.receive(`From: ida@x.example\nIn-Reply-To: ${answers}\n\nHello?\n`)
  await run()
  await write(ann, ticket!.id, 'Here we are.')
  await run()
  expect(server.lettersTo('ida@x.example').at(-1)).toContain('Here we are.')
  // Her mail opened no new ticket, or that one would be the last.
  expect((await tickets()).at(-1)).toMatchObject({ subject: 'Last' })
})

it('sends again what may not have arrived, and knows the answer to either letter', async () => {
  mailbox.receive('From: Mia <mia@x.example>\nSubject: Chair\n\nIt wobbles.\n')
  await run()
  const [ticket] = await tickets()
  // The server takes the letter and then breaks off without confirming it. Whether it arrived
  // stays open, hence "uncertain".
  server.replies.set('mia@x.example', 'hang up')
  await write(ann, ticket!.id, 'Tighten the screws.')
  await run()
  const last = async () => (await messagesOf(ticket!.id)).at(-1)!
  expect(await last()).toMatchObject({ delivery: 'uncertain' })
  // Read before anything is sent again, because afterwards `letterId` would give the second
  // letter.
  const first = letterId('mia@x.example')
  // The header may be folded over several lines, so the pattern takes one id after another with
  // any space between them. The mail that uses it further down turns the folds into single spaces,
  // as a line break there would end its header.
  const [, refersTo] = /^References:\s*((?:<[^>]+>\s*)+)/m.exec(
    server.lettersTo('mia@x.example')[0]!,
  )!
  server.replies.clear()
  // The words in the request differ from the stored message. The letter must carry the stored
  // ones.
  const body = { ticket_id: ticket!.id, message_id: (await last()).id, message_body: 'Other words' }
  await ben.client.functions.invoke('assistra-notify-customer', { body })
  // Asked for twice, it goes out again once: with the first attempt that makes two letters.
  await ben.client.functions.invoke('assistra-notify-customer', { body })
  await run()
  expect(await last()).toMatchObject({ delivery: 'sent' })
  expect(server.lettersTo('mia@x.example')).toHaveLength(2)
  expect(server.lettersTo('mia@x.example')[1]).toContain('Tighten the screws.')
  // Answers the first letter, though a second has gone out since.
  mailbox.receive(`From: mia@x.example\nIn-Reply-To: ${first}\n\nDone.\n`)
  await run()
  expect(await last()).toMatchObject({ body: 'Done.' })
  // Her server gave the letter another id on the way.
  mailbox.receive(
    `From: mia@x.example\nIn-Reply-To: <1@relay.example>\nReferences: ${refersTo!.replace(/\s+/g, ' ')}<1@relay.example>\n\nThank you.\n`,
  )
  await run()
  expect(await last()).toMatchObject({ body: 'Thank you.' })

  // What is answered did arrive, and she has a name though her program leaves it out.
  server.replies.set('mia@x.example', 'hang up')
  await write(ann, ticket!.id, 'Good.')
  await run()
  server.replies.clear()
  // Sent without a name in From. The answer turns "Good." from "uncertain" into "sent", and the
  // name comes from what is known of her.
  mailbox.receive(`From: mia@x.example\nIn-Reply-To: ${letterId('mia@x.example')}\n\nBye.\n`)
  await run()
  expect((await messagesOf(ticket!.id)).slice(-2)).toMatchObject([
    { body: 'Good.', delivery: 'sent' },
    { body: 'Bye.', sender_name: 'Mia' },
  ])
})

it('falls silent when two machines answer each other', async () => {
  // Sets off on each answer of the customer and replies to it, so a customer that is a machine
  // would keep it going without end.
  const rule = {
    workspace_id,
    name: 'Hello',
    trigger_event: 'customer_replied',
    conditions: [{ field: 'priority', operator: 'equals', value: 'medium' }],
    actions: [
      { type: 'reply', value: 'Hello {{customer}}, we will look at it.' },
      { type: 'add_tags', value: ['greeted'] },
    ],
  }
  // An operator that nobody knows must count as not met: the tag "unclear" may never appear on the
  // ticket.
  const unclear = {
    ...rule,
    conditions: [{ field: 'priority', operator: 'feels_like', value: 'medium' }],
    actions: [{ type: 'add_tags', value: ['unclear'] }],
  }
  await ann.client.from('assistra_automation_rules').insert([rule, unclear]).throwOnError()
  mailbox.receive('From: Bot <bot@x.example>\nSubject: Ping\n\nPing\n')
  await run()
  const [ticket] = await tickets()
  // The first mail opens a ticket and is no reply, so the rule stays quiet. This message gives the
  // other side a letter to answer.
  await write(ann, ticket!.id, 'Pong')
  await run()
  // It doesn’t say that it is a machine.
  for (let n = 0; n < 7; n++) {
    // Always answers the latest letter. Once the desk is silent, that stays the same one.
    mailbox.receive(`From: bot@x.example\nIn-Reply-To: ${letterId('bot@x.example')}\n\nPing ${n}\n`)
    await run()
  }
  const letters = server.lettersTo('bot@x.example')
  // With a reply to each of the seven answers there would be eight letters, counting the one
  // written by hand.
  expect(letters.length).toBeLessThanOrEqual(6)
  expect(letters.at(-1)).toMatch(/^Auto-Submitted: auto-generated/m)
  expect(letters.at(-1)).toContain('Hello Bot')
  expect((await tickets())[0]).toMatchObject({ tags: ['greeted'] })
})

it('does what time brings with no window open: a missed deadline, its rule, an answer at nine, a survey', async () => {
  // With nothing to wait for, nothing looks after the desk again and again.
  await sql(`delete from due_work where kind = 'assistra-pass'`)
  await backend.service.rpc('assistra_pass')
  expect(await sql(`select from due_work where kind = 'assistra-pass'`)).toEqual([])
  await ann.client
    .from('assistra_sla_policies')
    .insert({ workspace_id, name: 'Quick', priority: 'medium', first_response_hours: 1 })
  await ann.client.from('assistra_settings').insert({ workspace_id, has_surveys: true })
  await ann.client.from('assistra_automation_rules').insert({
    workspace_id,
    name: 'Late',
    trigger_event: 'deadline_missed',
    actions: [{ type: 'priority', value: 'urgent' }],
  })
  const { data: id } = await ann.client.rpc('assistra_create_ticket', {
    p_workspace_id: workspace_id,
    p_ticket: { subject: 'Call', channel: 'phone', contact: { name: 'Cy', email: 'cy@x.example' } },
  })
  // One hour ahead. `run` doesn't touch this time, so the first run must send nothing.
  const scheduled_for = new Date(Date.now() + 3_600_000).toISOString()
  // Entered by one person in the name of another; the letter must come from the one who entered
  // it.
  await ben.client.from('assistra_scheduled_messages').insert({
    workspace_id,
    ticket_id: id!,
    body: 'Good morning',
    sender_id: ann.id,
    scheduled_for,
  })
  await ann.client
    .from('assistra_ticket_watchers')
    .insert({ workspace_id, ticket_id: id!, user_id: ann.id })
  await run()
  expect(server.letters).toEqual([])
  // Now the deadline is missed, as nobody has answered yet. The answer due at the same time then
  // opens the ticket, while the rule makes it urgent.
  await sql(`update assistra_tickets set first_response_due = now()`)
  await sql(`update assistra_scheduled_messages set scheduled_for = now()`)
  await run()
  const [late] = await tickets()
  expect(late).toMatchObject({ priority: 'urgent', status: 'open' })
  expect(late!.first_response_missed_at).toBeTruthy()
  expect(server.lettersTo('cy@x.example')).toEqual([expect.stringMatching(/^From: Ben </m)])
  // Who watches is told that there is news, and reads it here.
  await sql(`update assistra_ticket_watchers set mail_due_at = now()`)
  await run()
  // Carries only a link to the ticket and none of the words of the conversation.
  const [news = ''] = server.lettersTo(ann.email)
  expect(news).toContain(`assistra/tickets/${id}`)
  expect(news).not.toContain('Good morning')

  await ann.client.from('assistra_tickets').update({ status: 'resolved' }).eq('id', id!)
  // Whoever answered doesn't rate herself by an address of her own.
  const own = { email: 'ann@private.example' }
  await ann.client.from('assistra_contacts').update(own).eq('email', 'cy@x.example').throwOnError()
  await sql(`update assistra_tickets set survey_due_at = now()`)
  await run()
  expect(server.lettersTo(own.email)).toEqual([])
  // A folded line could cut the token in two, so the folds go first. The letter at 1 is the
  // customer's second, after "Good morning".
  const token = /support\/(\w+)/.exec(
    server.lettersTo('cy@x.example')[1]!.replace(/=\r\n/g, ''),
  )![1]
  // Uses a client with nobody signed in, so the token is all that opens the page.
  const call = (body: object) =>
    backend.client().functions.invoke('assistra-outside', { body: { token, ...body } })
  // A scanner that opens every link of a mail answers nothing.
  expect((await call({})).data.page).toMatchObject({ kind: 'survey', rating: null })
  // A link to a survey takes a rating but no message for the ticket.
  expect((await call({ answer: 'Into the ticket' })).error).toBeTruthy()
  expect((await call({ rating: { stars: 4, comment: 'Good' } })).data.page.rating).toBe(4)
  expect((await tickets())[0]!.satisfaction_rating).toBe(4)
  // A rating can be changed, but not without end: after these twenty the next is refused and the 1
  // stays. They bring no comment, so "Good" is kept from the first.
  for (let i = 0; i < 20; i++) await call({ rating: { stars: 1 } })
  expect((await call({ rating: { stars: 5 } })).error).toBeTruthy()
  const said = await ann.client.from('assistra_csat_surveys').select('rating, comment').single()
  expect(said.data).toEqual({ rating: 1, comment: 'Good' })
  expect((await tickets())[0]!.satisfaction_rating).toBe(1)
})

it('answers customers by a rule that also names somebody who has left', async () => {
  const lou = await backend.user('lou')
  const member = { workspace_id, user_id: lou.id }
  const members = backend.service.from('workspace_members')
  await members.insert({ ...member, role: 'editor' }).throwOnError()
  const actions = [
    { type: 'assign', value: lou.id },
    { type: 'reply', value: 'We have your question.' },
  ]
  await ann.client
    .from('assistra_automation_rules')
    .insert({ workspace_id, name: 'Lamps', trigger_event: 'ticket_created', actions })
    .throwOnError()
  // Each name gets an address of its own, so exactly one letter proves that the rule replied to
  // this ticket. Returns whom the newest ticket went to.
  const call = async (name: string) => {
    const p_ticket = { subject: 'Call', contact: { name, email: `${name}@x.example` } }
    const asked = { p_workspace_id: workspace_id, p_ticket }
    await ann.client.rpc('assistra_create_ticket', asked).throwOnError()
    await run()
    expect(server.lettersTo(`${name}@x.example`)).toHaveLength(1)
    return (await tickets()).at(-1)!.assignee_id
  }
  expect(await call('tim')).toBe(lou.id)
  // From here the rule's first action can't be carried out. The ticket must go to one of the two
  // agents instead, and the reply must still be sent.
  await members.delete().match(member).throwOnError()
  expect([ann.id, ben.id]).toContain(await call('tom'))
  const { data: heard } = await ann.client.from('notices').select('title')
  expect(heard).toContainEqual({
    title: 'The rule “Lamps” assigns tickets to lou, who may not have any more',
  })
})

it('sends tomorrow what a rule may not send today', async () => {
  await ann.client
    .from('assistra_automation_rules')
    .insert({
      workspace_id,
      name: 'Thanks',
      trigger_event: 'ticket_created',
      actions: [{ type: 'reply', value: 'We have your question.' }],
    })
    .throwOnError()
  await sql(
    `insert into app.people_reached (writer, day, address)
     select (app.reach_of($1)).writer, current_date, n || '@x.example' from generate_series(1, 50) n`,
    [workspace_id],
  )
  await ann.client
    .rpc('assistra_create_ticket', {
      p_workspace_id: workspace_id,
      p_ticket: { subject: 'Call', contact: { name: 'Pia', email: 'pia@x.example' } },
    })
    .throwOnError()
  await run()
  expect(server.lettersTo('pia@x.example')).toEqual([])
  // An empty list is what a new day brings. The reply was held back and not dropped, so the next
  // run sends it.
  await sql('truncate app.people_reached')
  await run()
  expect(server.lettersTo('pia@x.example')).toHaveLength(1)
})

it('hears answers in the server’s own mailbox with their files, where none is named for customers', async () => {
  // Leaves the mailbox in the server's settings as the only way in.
  await sql('delete from assistra_mailboxes')
  const { data: id } = await ann.client.rpc('assistra_create_ticket', {
    p_workspace_id: workspace_id,
    p_ticket: { subject: 'Call', contact: { name: 'Joe', email: 'joe@x.example' } },
  })
  // Changes the object that the running backend was given, so the new settings count from the next
  // run.
  Object.assign(settings, mailbox.settings)
  await write(ann, id!, 'Please send us a picture.')
  await run()
  mailbox.receive(
    `From: Joe <joe@x.example>\nMessage-ID: <j1@x.example>\nIn-Reply-To: ${letterId('joe@x.example')}\nContent-Type: multipart/mixed; boundary=b\n\n--b\n\nHere it is.\n\nOn Monday, Ann wrote:\n> Please send us a picture.\n--b\nContent-Disposition: attachment; filename=lamp.jpg\n\nThe lamp\n--b--\n`,
  )
  await run()
  // Takes out exactly the names that were added, so the tests that follow have no mailbox again.
  for (const name of Object.keys(mailbox.settings)) delete settings[name]
  const { data } = await ann.client
    .from('assistra_messages')
    .select('body, earlier, files:assistra_attachments (file_name, file_key)')
    .eq('mail_id', '<j1@x.example>')
    .single()
  expect(data).toMatchObject({
    body: 'Here it is.',
    earlier: 'On Monday, Ann wrote:\n> Please send us a picture.',
    files: [{ file_name: 'lamp.jpg' }],
  })
  // The stored path contains the workspace, the desk's folder and the key in the attachment's row,
  // so the row leads back to the file.
  expect([...files]).toContainEqual([
    expect.stringContaining(`${workspace_id}/assistra/${data!.files[0]!.file_key}`),
    'The lamp',
  ])
})

it('lets a customer read their ticket for as long as it is theirs', async () => {
  const { data: id } = await ann.client.rpc('assistra_create_ticket', {
    p_workspace_id: workspace_id,
    p_ticket: { subject: 'Call', contact: { name: 'Lea', email: 'lae@x.example' } },
  })
  // Runs the due work first, because the link is only in the letter that it sends.
  const linkTo = async (email: string) => {
    await run()
    const letter = server.lettersTo(email).at(-1)!.replace(/=\r\n/g, '')
    return /support\/(\w+)/.exec(letter)![1]!
  }
  // Gives undefined where the link is refused, since the answer then has no page.
  const open = async (token: string) =>
    (await backend.client().functions.invoke('assistra-outside', { body: { token } })).data?.page
  await write(ann, id!, 'For Lea alone')
  const slip = await linkTo('lae@x.example')
  expect(await open(slip)).toMatchObject({ kind: 'ticket' })
  // Corrects a mistyped address. The link that went to the wrong one must stop working at once.
  await ben.client.from('assistra_contacts').update({ email: 'lea@x.example' }).eq('name', 'Lea')
  expect(await open(slip)).toBeUndefined()
  await write(ann, id!, 'Once more')
  const right = await linkTo('lea@x.example')
  expect(await open(right)).toMatchObject({ kind: 'ticket' })
  // What is sent about a ticket that was closed long ago can be answered, too.
  await ann.client.from('assistra_tickets').update({ status: 'closed' }).eq('id', id!)
  await sql(`update assistra_outside_links set expires_at = now() - interval '1 day'`)
  expect(await open(right)).toBeUndefined()
  // Writing alone makes the expired link good again; no run comes in between, and the token is the
  // same.
  await write(ann, id!, 'How is it?')
  expect(await open(right)).toMatchObject({ kind: 'ticket' })
  const { data: other } = await ann.client
    .from('assistra_contacts')
    .insert({ workspace_id, name: 'Tom' })
    .select()
    .single()
  // The ticket now belongs to another contact, so her link must no longer show it.
  await ben.client.from('assistra_tickets').update({ contact_id: other!.id }).eq('id', id!)
  expect(await open(right)).toBeUndefined()
})

it('takes a question from the form once, though it is sent again after a lost answer', async () => {
  // A conflict would return no row and leave `link` undefined, so the workspace may not have such
  // a link before.
  const [link] = await sql<{ id: string }>(
    `insert into assistra_outside_links (workspace_id, kind) values ('${workspace_id}', 'desk')
     on conflict do nothing returning id`,
  )
  const ask = (text: string) =>
    backend.service.rpc('assistra_take_form', {
      p_link_id: link!.id,
      p_form: { subject: 'Twice', text, name: 'Ida', email: 'ida@x.example' },
    })
  // The second is the same in every field and must be taken without an error, yet make no ticket.
  // The third differs only in its text and counts as a new question.
  for (const text of ['Where is it?', 'Where is it?', 'And the other one?'])
    expect((await ask(text)).error).toBeNull()
  const asked = await sql(`select id from assistra_tickets where subject = 'Twice'`)
  expect(asked).toHaveLength(2)
})
