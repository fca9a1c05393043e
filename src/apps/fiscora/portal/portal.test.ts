import { globSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let folder: string
const today = new Date().toISOString().slice(0, 10)

beforeAll(async () => {
  c = await openTestCompany('USD', {
    PAGE_URL: 'https://books.example.com',
    TRUST_PROXY: 'true',
  })
  folder = await mkdtemp(join(tmpdir(), 'portal-'))
  c.backend.context.folder = folder
})
afterAll(async () => {
  await c.backend.close()
  await rm(folder, { recursive: true })
})

/** As the page calls: without a key, from some place in the network. */
async function call(body: object | string, session?: string, from = '198.51.100.7') {
  const isQuestion = typeof body === 'string'
  const response = await c.backend.app.fetch(
    new Request(`http://backend.test/functions/v1/fiscora-portal${isQuestion ? body : ''}`, {
      method: isQuestion ? 'GET' : 'POST',
      ...(!isQuestion && { body: JSON.stringify(body) }),
      headers: {
        'x-forwarded-for': from,
        ...(session && { authorization: `Bearer ${session}` }),
      },
    }),
  )
  return { status: response.status, body: (await response.json()) as Record<string, never> }
}

const lettersTo = (email: string) =>
  globSync(join(folder, 'mail/*.eml'))
    .filter((file) => readFileSync(file, 'utf8').includes(`To: ${email}`))
    .sort()
    .map((file) => readFileSync(file.replace('.eml', '.html'), 'utf8'))

async function invite(email: string, invited: object) {
  return (await c.call('ledgra_invite_to_portal', {
    p_company_id: c.companyId,
    p_invite: { email, ...invited },
  })) as unknown as { id: string; token: string }
}

async function signIn(token: string, email: string, from?: string) {
  const before = lettersTo(email).length
  expect((await call({ token, email }, undefined, from)).status).toBe(200)
  const code = await vi.waitFor(() => {
    const letters = lettersTo(email)
    expect(letters.length).toBeGreaterThan(before)
    return />(\d{6})</.exec(letters.at(-1)!)![1]!
  })
  const { status, body } = await call({ token, email, code }, undefined, from)
  expect(status).toBe(200)
  return String(body.sessionToken)
}

it('shows a customer their own papers and nobody else’s, until access is taken back', async () => {
  const aster = await c.add('ledgra_contacts', { name: 'Aster Studio', email: 'ida@aster.example' })
  const rival = await c.add('ledgra_contacts', { name: 'Rival' })
  const invoice = (contact_id: string, unit_price: number, status?: string) =>
    c.save(
      'invoice',
      { contact_id, issue_date: today, due_date: today },
      [{ description: 'Work', quantity: 1, unit_price }],
      status,
    )
  const own = await invoice(aster, 120, 'sent')
  await invoice(aster, 999)
  const foreign = await invoice(rival, 70, 'sent')
  await c.pay('invoice', own.id, { amount: 20 })
  const estimate = await c.save(
    'estimate',
    { contact_id: aster, issue_date: today, expiry_date: today },
    [{ description: 'More work', quantity: 2, unit_price: 50 }],
    'sent',
  )

  await c.owner.client
    .from('ledgra_portal_settings')
    .insert({ company_id: c.companyId, notify_team_emails: ['team@northwind.example'] })
    .throwOnError()
  const link = await invite(' Ida@Aster.example', { portal_type: 'client', contact_id: aster })
  // The address alone opens nothing, and another address gets no code.
  await call({ token: link.token, email: 'mallory@example.com' })
  expect(lettersTo('mallory@example.com')).toEqual([])
  expect((await call('')).status).toBe(401)

  const session = await signIn(link.token, 'ida@aster.example')
  const { body: papers } = await call('', session)
  expect(papers.documents).toMatchObject([
    { kind: 'estimate', total: 100 },
    { kind: 'invoice', total: 120, open: 100 },
  ])
  expect(papers.moves).toMatchObject([{ amount: 120 }, { what: 'payment', amount: -20 }])
  expect((await call(`?kind=invoice&id=${own.id}`, session)).body.lines).toMatchObject([
    { description: 'Work', amount: 120 },
  ])
  expect((await call(`?kind=invoice&id=${own.id}&file=pdf`, session)).body.content).toMatch(
    /^JVBERi0/,
  )
  expect((await call(`?kind=invoice&id=${foreign.id}`, session)).status).toBe(404)
  expect((await call(`?kind=invoice&id=${foreign.id}&file=pdf`, session)).status).toBe(404)

  const answer = { estimate: estimate.id, answer: 'accepted' }
  expect((await call(answer, session)).status).toBe(200)
  expect((await call({ ...answer, answer: 'declined' }, session)).status).toBe(409)

  // Those who have access hear of the next paper, and the company of the answer.
  await invoice(aster, 33, 'sent')
  await c.backend.service.functions.invoke('run-due-work')
  expect(lettersTo('ida@aster.example').at(-1)).toContain('has sent you invoice')
  expect(lettersTo('team@northwind.example').at(-1)).toContain('Aster Studio accepted estimate')

  // The link stays theirs after the invitation's own days are over.
  const [accepted] = await c.sql('select accepted_at is not null as yes from ledgra_portal_invites')
  expect(accepted).toEqual({ yes: true })
  await signIn(link.token, 'ida@aster.example')

  const taken = await c.owner.client
    .from('ledgra_portal_identities')
    .update({ status: 'revoked' })
    .eq('email', 'ida@aster.example')
    .select('revoked_at')
  expect(taken.data?.[0]?.revoked_at).toBeTruthy()
  expect((await call('', session)).status).toBe(401)
  expect((await call({ token: link.token, email: 'ida@aster.example' })).status).toBe(404)
})

it('lets nobody invite themselves to what they may not see', async () => {
  const helper = await c.backend.user('helper')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, $1, 'guest' from ledgra_companies`,
    [helper.id],
  )
  const permissions = { settings: ['view', 'edit'], sales: ['view'] }
  const role_id = await c.add('ledgra_roles', { name: 'Helper', permissions })
  await c.add('ledgra_members', { email: helper.email, role_id })
  const contact_id = await c.add('ledgra_contacts', { name: 'Elm' })
  const outcome = async (portal_type: string) => {
    const p_invite = { email: helper.email, portal_type, contact_id }
    const asked = { p_company_id: c.companyId, p_invite }
    return (await helper.client.rpc('ledgra_invite_to_portal', asked)).error?.code
  }
  expect([await outcome('client'), await outcome('vendor')]).toEqual([undefined, '42501'])
  expect(await outcome('accountant')).toBe('42501')
})

it('keeps to what the company has set up', async () => {
  const lumen = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  const notes = 'Check the price: they overcharge.'
  const bill = await c.save(
    'bill',
    { contact_id: lumen, bill_number: 'L-1', issue_date: today, due_date: today, notes },
    [{ description: 'Lamps', quantity: 1, unit_price: 80 }],
    'awaiting_payment',
  )
  const email = 'post@lumen.example'
  const first = await invite(email, { portal_type: 'vendor', contact_id: lumen })
  // Inviting again replaces the link that still waits.
  const { token } = await invite(email, { portal_type: 'vendor', contact_id: lumen })
  expect((await call({ token: first.token, email })).status).toBe(404)

  const settings = (values: object) =>
    c.owner.client
      .from('ledgra_portal_settings')
      .update(values)
      .eq('company_id', c.companyId)
      .throwOnError()
  await settings({ require_ip_binding: true })
  const session = await signIn(token, email, '203.0.113.5')
  expect((await call('', session, '203.0.113.5')).body.documents).toMatchObject([
    { kind: 'bill', number: 'L-1', open: 80 },
  ])
  const paper = (kind: string) => call(`?kind=${kind}&id=${bill.id}`, session, '203.0.113.5')
  // What the house notes on a supplier's bill isn't for the supplier.
  expect((await paper('bill')).body).toMatchObject({ total: 80, notes: null })
  expect((await paper('payment_run')).status).toBe(404)
  expect((await call('', session, '203.0.113.6')).status).toBe(401)
  await settings({ vendor_portal_enabled: false })
  expect((await call('', session, '203.0.113.5')).status).toBe(403)
})
