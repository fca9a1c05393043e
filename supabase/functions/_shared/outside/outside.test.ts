/*
 * Tests the functions behind pages by link from end to end, calling them as such a page would and
 * reading the codes out of the mail. The usual path is a link from `equityLink`, a code from
 * `codeFor`, and `verify`, which trades the code for a session token that later calls send along.
 * All tests share one backend, workspace and company, so rows stay behind for the tests that
 * follow. Ann sets up most of the data as the workspace's creator, and Ben stands for an editor.
 */
import { globSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

/**
 * The backend gets this very object, and the test with a mail server adds keys to it and removes
 * them while the backend runs. Replacing the object instead of changing it would break that.
 */
const settings: Record<string, string> = { PAGE_URL: 'https://equity.example.com' }
let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
let companyId: string
let folder: string

beforeAll(async () => {
  backend = await openTestBackend(settings)
  folder = await mkdtemp(join(tmpdir(), 'outside-'))
  // `mailTo` looks for letters in the `mail` folder below this one.
  backend.context.folder = folder
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
  companyId = await backend.company(ann, workspaceId)
})
afterAll(async () => {
  // The backend is closed first, since it works with the folder that is removed next.
  await backend.close()
  await rm(folder, { recursive: true })
})

/** As the page calls: without a key. */
async function call(name: string, body?: object, token?: string) {
  // The request goes straight to the app, without a network port. A body makes it a POST, which is
  // why reads pass `undefined` before their token.
  const response = await backend.app.fetch(
    new Request(`http://backend.test/functions/v1/${name}`, {
      method: body ? 'POST' : 'GET',
      ...(body && { body: JSON.stringify(body) }),
      ...(token && { headers: { authorization: `Bearer ${token}` } }),
    }),
  )
  return { status: response.status, body: await response.json() }
}

/**
 * Rows are written as Ann unless another client is given, so her own rights apply to the setup,
 * too. A `company_id` in the row would win over the shared one.
 */
async function add<
  T extends 'sharewick_option_grants' | 'sharewick_shareholders' | 'sharewick_documents',
>(table: T, row: object, client = ann.client) {
  const { data, error } = await client
    .from(table)
    .insert({ company_id: companyId, ...row } as never)
    .select()
    .single()
  if (error) throw error
  return data as unknown as { id: string }
}

async function equityLink(email: string, values: object = {}) {
  // A company has one portal for all its links. The upsert lets each test call this without
  // running into the portal that an earlier one made.
  const portal = await ann.client
    .from('sharewick_investor_portals')
    .upsert({ company_id: companyId }, { onConflict: 'company_id' })
    .select()
    .single()
  // `values` comes last, so a test can add an expiry or a shareholder, or replace the address.
  const { data, error } = await ann.client
    .from('sharewick_portal_tokens')
    .insert({ company_id: companyId, portal_id: portal.data!.id, email, ...values })
    .select()
    .single()
  if (error) throw error
  return data
}

/**
 * The `.eml` file tells whom a letter is for, and the `.html` file beside it holds the text.
 * Sorting by file name puts the latest letter last, which `codeFor` relies on. The address is
 * trimmed and put in lower case, as it appears in the letter.
 */
const mailTo = (email: string) =>
  globSync(join(folder, 'mail/*.eml'))
    .filter((file) => readFileSync(file, 'utf8').includes(`To: ${email.trim().toLowerCase()}`))
    .sort()
    .map((file) => readFileSync(file.replace('.eml', '.html'), 'utf8'))

/** Asks for a code and reads it in the mail. */
async function codeFor(token: string, email: string): Promise<string> {
  // The letter goes out after the answer, so it has to be waited for. Without this count, an older
  // letter to the same address would pass for the new one and yield a code that no longer fits.
  const before = mailTo(email).length
  const answer = await call('sharewick-portal-request-code', { token, email })
  expect(answer.status).toBe(200)
  return vi.waitFor(() => {
    const mails = mailTo(email)
    expect(mails.length).toBeGreaterThan(before)
    // The code is the heading, and so stands alone between two tags.
    return />(\d{6})</.exec(mails.at(-1)!)![1]!
  })
}
const verify = (token: string, email: string, code: string) =>
  call('sharewick-portal-verify-code', { token, email, code })

/** A code that is surely another. */
const wrongFor = (code: string) => (code === '111111' ? '222222' : '111111')

it('lets calls without a key through to open functions alone', async () => {
  // The open function gets to look at its token and answers with a `code` of its own. The other
  // two are stopped earlier, with `unauthorized` as the `error`, and a made-up bearer token helps
  // no more than none.
  const [open, closed, foreign] = await Promise.all([
    call('sharewick-grant-offer', { token: 'none' }),
    call('sharewick-mail-link', { kind: 'grant', id: companyId }),
    call('sharewick-mail-link', { kind: 'grant', id: companyId }, 'a token of another kind'),
  ])
  expect([open.body.code, closed.body.error, foreign.body.error]).toEqual([
    'not_found',
    'unauthorized',
    'unauthorized',
  ])
})

it('shows a person’s own equity after the code, until the link ends', async () => {
  const mia = { name: 'Mia', email: 'Mia@example.com', shares: 500 }
  const { id: shareholder_id } = await add('sharewick_shareholders', mia)
  // From a round, which asks for no address.
  await add('sharewick_shareholders', { name: 'mia ', shares: 70 })
  const rival = { name: 'Rival', email: 'rival@example.com', shares: 9000 }
  const { id: rivalId } = await add('sharewick_shareholders', rival)
  // The host is an old one. What counts is the path, from which the answer makes a freshly signed
  // link, with the space written as `%20`.
  const file_url = `http://old.test/storage/v1/s3/orvane-hub/${workspaceId}/sharewick/a b.pdf`
  const paper = { title: 'Certificate', status: 'executed', shareholder_id, file_url }
  await add('sharewick_documents', paper)
  // Neither a draft nor a rival's paper may show up. `toMatchObject` wants arrays of equal length,
  // so one document too many fails the test.
  await add('sharewick_documents', { ...paper, title: 'Draft', status: 'draft' })
  await add('sharewick_documents', { ...paper, title: 'Of Rival', shareholder_id: rivalId })
  // Has the company's id where the workspace's belongs, so the file lies outside the workspace's
  // folder. The document is still listed, but with `null` for its link.
  const otherFile = file_url.replace(workspaceId, companyId)
  await add(
    'sharewick_documents',
    { ...paper, title: 'Elsewhere', file_url: otherFile },
    backend.service,
  )
  const own = { recipient_name: 'Mia', recipient_email: 'mia@example.com', status: 'vesting' }
  // The grant date lies far enough back for everything to have vested, so the expected 4800 of
  // 4800 doesn't depend on the day of the run.
  await add('sharewick_option_grants', { ...own, shares_granted: 4800, grant_date: '2020-01-01' })
  await add('sharewick_option_grants', {
    recipient_name: 'Rival',
    recipient_email: 'rival@example.com',
    shares_granted: 7777,
  })
  const { token, id } = await equityLink('mia@example.com')
  // Spaces and capitals don't matter: the code is asked for with them and redeemed without.
  const code = await codeFor(token, ' Mia@Example.com ')
  const { body: session } = await verify(token, 'mia@example.com', code)
  // A code opens one session.
  expect((await verify(token, 'mia@example.com', code)).body.code).toBe('wrong_code')

  const read = () => call('sharewick-my-equity', undefined, session.sessionToken)
  const { body } = await read()
  // The 570 shares are the 500 under Mia's address and the 70 that carry only her name, in other
  // letters and with a space at the end.
  expect(body).toMatchObject({
    name: 'Mia',
    holdings: [{ shares: 570 }],
    vested: { shares: 4800, of: 4800 },
    documents: [
      { title: 'Elsewhere', fileUrl: null },
      { title: 'Certificate', fileUrl: expect.stringContaining('/a%20b.pdf?X-Amz-') },
    ],
  })
  // The colon and the word boundary limit the numbers to whole JSON values. Otherwise the same
  // digits within a signed link could fail the test by chance.
  expect(JSON.stringify(body)).not.toMatch(/Rival|:(7777|9000)\b/)

  // Another Mia: nobody can tell any more whose the shares without an address are.
  await add('sharewick_shareholders', { name: 'Mia', email: 'mia@other.example', shares: 1 })
  // Only the 500 under her own address remain. The 70 went by name alone, and the name now fits
  // two people.
  expect((await read()).body.holdings).toMatchObject([{ shares: 500 }])

  // Read as the database's owner, with whole rows turned into text, so that the token would be
  // found in whichever column it stood. The full join yields rows even if one of the tables is
  // empty.
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query(
      'select s::text, c::text from public.outside_sessions s full join public.outside_codes c on true',
    ),
  )
  expect(JSON.stringify(rows)).not.toContain(session.sessionToken)

  const toggle = (is_active: boolean) =>
    ann.client.from('sharewick_portal_tokens').update({ is_active }).eq('id', id)
  // Turning the link off ends the session, and turning it on again doesn't bring the session back:
  // a new code is needed.
  await toggle(false)
  expect((await read()).status).toBe(401)
  await toggle(true)
  expect((await read()).status).toBe(401)
})

it('answers alike for every address, and locks after five wrong codes', async () => {
  const { token } = await equityLink('zoe@example.com')
  // Both addresses begin with a z at the same domain, so the masked answer would look the same for
  // the owner. It is made from what was typed and gives nothing away.
  const stranger = await call('sharewick-portal-request-code', { token, email: 'zed@example.com' })
  expect(stranger).toEqual({ status: 200, body: { masked: 'z•••@example.com' } })
  const code = await codeFor(token, 'zoe@example.com')
  // Checked only after Zoe's letter has arrived. Zed's request came first, so a letter to him
  // would have had its time.
  expect(mailTo('zed@example.com')).toEqual([])

  // Side by side, as someone who guesses would send them.
  const guesses = await Promise.all(
    Array.from({ length: 8 }, () => verify(token, 'zoe@example.com', wrongFor(code))),
  )
  // The fifth wrong code already answers `locked`, which makes four of each out of eight. The
  // count has to hold for requests that run at once, and sorting is needed because any of them may
  // come first.
  expect(guesses.map(({ body }) => body.code).sort()).toEqual([
    ...Array(4).fill('locked'),
    ...Array(4).fill('wrong_code'),
  ])
  // Once locked, even the right code is refused, and asking for a new one doesn't lift the lock.
  expect((await verify(token, 'zoe@example.com', code)).body.code).toBe('locked')
  const again = await call('sharewick-portal-request-code', { token, email: 'zoe@example.com' })
  expect(again.body.code).toBe('locked')
})

it('tells a link that has expired from one that does not exist', async () => {
  const { token } = await equityLink('old@example.com', { expires_at: '2020-01-01' })
  const ask = (link: string) =>
    call('sharewick-portal-request-code', { token: link, email: 'old@example.com' })
  expect((await ask(token)).body.code).toBe('expired')
  const unknown = await ask('0'.repeat(64))
  expect(unknown.body.code).toBe('not_found')
  // The link is now both expired and revoked. Status and body must equal those for a token that
  // never existed, so being revoked has to win over being expired.
  await ann.client.from('sharewick_portal_tokens').update({ is_active: false }).eq('token', token)
  expect(await ask(token)).toEqual(unknown)
})

/**
 * Ann makes the grant, and Ben the link to it, since editors may make offers. No status is given:
 * the tests count on a new grant being `offered`.
 */
async function offer(values: object = {}) {
  const grant = await add('sharewick_option_grants', {
    recipient_name: 'Ida',
    recipient_email: 'ida@example.com',
    shares_granted: 1000,
    ...values,
  })
  const { data, error } = await ben.client
    .from('sharewick_grant_links')
    .insert({ company_id: companyId, grant_id: grant.id })
    .select()
    .single()
  if (error) throw error
  // Reads the row anew at each call, so a test can check that a refused request left it as it was.
  const stored = async () =>
    (await ann.client.from('sharewick_option_grants').select().eq('id', grant.id).single()).data!
  return { id: grant.id, token: data.token, stored }
}

it('moves a holder’s link to the address that the holder has by now', async () => {
  const { id } = await add('sharewick_shareholders', { name: 'Lea', email: 'wrong@example.com' })
  const { token, email } = await equityLink('wrong@example.com', { shareholder_id: id })
  // This code goes to the old address. It is neither used nor expired when the holder's address
  // changes, and must stop working all the same.
  const code = await codeFor(token, email!)
  await ann.client.from('sharewick_shareholders').update({ email: 'lea@example.com' }).eq('id', id)
  expect((await verify(token, 'wrong@example.com', code)).body.code).toBe('wrong_code')
  const right = await codeFor(token, 'lea@example.com')
  expect((await verify(token, 'lea@example.com', right)).status).toBe(200)
})

it('accepts an offer for the address that it was made to, once', async () => {
  const { token, stored } = await offer()
  const { body: shown } = await call('sharewick-grant-offer', { token })
  expect(shown).toMatchObject({ status: 'offered', grant: { shares_granted: 1000 } })
  // Whoever has the link sees the terms, but not the address, because naming it is what proves the
  // recipient here.
  expect(JSON.stringify(shown)).not.toContain('ida@example.com')

  // `termsId` stands for the terms as they were shown, and ties the decision to them.
  const decide = (email: string, action = 'accept') =>
    call('sharewick-grant-accept', { token, action, email, termsId: shown.termsId })
  expect((await decide('eve@example.com')).body.code).toBe('wrong_email')
  expect((await stored()).status).toBe('offered')
  expect((await decide('Ida@example.com')).status).toBe(200)
  expect(await stored()).toMatchObject({ status: 'accepted', accepted_at: expect.any(String) })
  // A decision is final, even for the right person: declining afterwards is refused, and the
  // answer tells the current status.
  expect((await decide('ida@example.com', 'decline')).body).toMatchObject({
    code: 'invalid_status',
    current_status: 'accepted',
  })
  expect((await stored()).status).toBe('accepted')
})

it('asks for a code from the recipient’s mailbox where there is mail', async () => {
  const { token, stored } = await offer({ recipient_email: 'uma@example.com' })
  const server = await openMailServer()
  // With these settings there is a mail server, and the address alone no longer suffices to
  // accept.
  Object.assign(settings, server.settings)
  try {
    const accept = (code?: string) =>
      call('sharewick-grant-accept', { token, action: 'accept', email: 'uma@example.com', code })
    // A colleague knows the link and the address, and not what was mailed.
    expect((await accept()).body.code).toBe('code_needed')
    const code = await vi.waitFor(() => {
      // Until the letter is there, the empty text matches nothing, and reading the group throws.
      // That makes `waitFor` try again.
      const [letter = ''] = server.lettersTo('uma@example.com')
      return /^(\d{6})\b/m.exec(letter)![1]!
    })
    expect((await accept(wrongFor(code))).body.code).toBe('wrong_code')
    expect((await stored()).status).toBe('offered')
    expect((await accept(code)).status).toBe(200)
    expect((await stored()).status).toBe('accepted')
  } finally {
    // Otherwise later tests, which accept with an address alone, would be asked for a code. It
    // stands in `finally` so that a failure here doesn't spread to them.
    for (const key of Object.keys(server.settings)) delete settings[key]
    await server.close()
  }
})

it('lets a holder ask for an exercise in the portal', async () => {
  const grant = { recipient_name: 'Pia', recipient_email: 'pia@example.com', status: 'vesting' }
  const terms = { shares_granted: 480, grant_date: '2020-01-01', strike_price: 1 }
  const { id } = await add('sharewick_option_grants', { ...grant, ...terms })
  const other = await add('sharewick_option_grants', {
    ...grant,
    ...terms,
    recipient_name: 'Rival',
    recipient_email: 'rival@example.com',
  })
  const { token } = await equityLink('pia@example.com')
  const { body } = await verify(token, 'pia@example.com', await codeFor(token, 'pia@example.com'))
  const ask = async (grant_id: string, shares: number) => {
    const wish = { grant_id, shares, payment_method: 'bank_transfer' }
    return (await call('sharewick-my-exercise', wish, body.sessionToken)).status
  }
  // The calls run one after another. All 480 shares have vested, so 481 is too many; the rival's
  // grant is answered as if it didn't exist; 300 is accepted.
  expect([await ask(id, 481), await ask(other.id, 1), await ask(id, 300)]).toEqual([422, 404, 200])
  const { body: equity } = await call('sharewick-my-equity', undefined, body.sessionToken)
  // A request counts against the grant while it is still pending: 480 less 300 leaves 180.
  expect(equity.grants).toMatchObject([
    { sharesExercisable: 180, requests: [{ shares: 300, status: 'pending' }] },
  ])
})

it('tells a holder of an open offer until the notice is put away', async () => {
  const { token: offered } = await offer({ recipient_email: 'noa@example.com' })
  const { token } = await equityLink('noa@example.com')
  const { body } = await verify(token, 'noa@example.com', await codeFor(token, 'noa@example.com'))
  // Without a notice this is a GET that lists them; with one it is a POST that changes it.
  const notices = async (action = '', notice?: object) =>
    (await call(`sharewick-my-notifications${action}`, notice, body.sessionToken)).body
      .notifications
  const [notice] = await notices()
  // The notice leads to the page of the offer, through the offer's own link and not the portal's.
  expect(notice).toMatchObject({ action_url: `/grant/${offered}`, is_read: false })
  await notices('?action=mark_read', { id: notice.id })
  // A notice that was read stays in the list; only dismissing takes it out.
  expect(await notices()).toMatchObject([{ is_read: true }])
  await notices('?action=dismiss', { id: notice.id })
  expect(await notices()).toEqual([])
})

it('accepts no terms that the recipient has not read', async () => {
  const { id, token, stored } = await offer()
  const { body: shown } = await call('sharewick-grant-offer', { token })
  // The price changes between reading and accepting, so the `termsId` from before no longer fits.
  await ann.client.from('sharewick_option_grants').update({ strike_price: 9 }).eq('id', id)
  const answer = await call('sharewick-grant-accept', {
    token,
    action: 'accept',
    email: 'ida@example.com',
    termsId: shown.termsId,
  })
  // The refusal brings the new terms along, so the page can show them without asking again.
  expect(answer.body).toMatchObject({ code: 'changed', offer: { grant: { strike_price: 9 } } })
  expect((await stored()).status).toBe('offered')
})

it('leaves links to the equity portal to admins, and offers to editors', async () => {
  const cat = await backend.user('cat')
  const member = { workspace_id: workspaceId, user_id: cat.id, role: 'viewer' as const }
  await ann.client.from('workspace_members').insert(member)
  await offer()
  // Tells for portal links and for grant links whether any can be seen. A read that fails has no
  // data and counts as `true`, so `false` means that it worked and found nothing. The portal links
  // are those of earlier tests.
  const seen = async ({ client }: TestUser) => [
    (await client.from('sharewick_portal_tokens').select()).data?.length !== 0,
    (await client.from('sharewick_grant_links').select()).data?.length !== 0,
  ]
  expect(await Promise.all([ann, ben, cat].map(seen))).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ])
})

it('shows anyone the profile of a company, once it is published', async () => {
  const profile = { company_id: companyId, slug: 'north-wind', headline: 'Kites' }
  await ann.client.from('sharewick_public_profiles').insert(profile)
  const ask = () => call('sharewick-company-profile', { slug: 'north-wind' })
  // Until it is published, a profile is answered like one that doesn't exist.
  expect((await ask()).status).toBe(404)
  await ann.client
    .from('sharewick_public_profiles')
    .update({ is_published: true })
    .eq('company_id', companyId)
  expect((await ask()).body).toMatchObject({ headline: 'Kites', slug: 'north-wind' })
})
