import { randomBytes, scryptSync } from 'node:crypto'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { createClient, type Session } from '@supabase/supabase-js'
import { sign } from 'hono/jwt'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openTestBackend } from '../../tests/ground/backend.ts'
import { createBackend } from '../backend.ts'
import { passwordMatches } from './passwords.ts'

const settings: Record<string, string> = {}
let backend: Awaited<ReturnType<typeof openTestBackend>>
let app: ReturnType<typeof createBackend>
beforeAll(async () => {
  backend = await openTestBackend(settings)
  backend.context.folder = await mkdtemp(join(tmpdir(), 'auth-'))
  app = createBackend(backend.context)
})
afterAll(async () => {
  await backend.close()
  await rm(backend.context.folder!, { recursive: true })
})

const password = 'correct horse'
const sql = (text: string, params?: unknown[]) =>
  backend.context.engine.asOwner(async (db) => (await db.query(text, params)).rows)

/** A signed-in client of a new account. */
async function signUp(email: string) {
  const client = backend.client()
  const { data, error } = await client.auth.signUp({ email, password })
  expect(error).toBeNull()
  return { client, session: data.session!, user: data.user! }
}

/** The link in the first (or a later) message to an address, as soon as it is there. */
async function linkTo(email: string, nth = 1): Promise<URL> {
  const folder = join(backend.context.folder!, 'mail')
  return vi.waitFor(async () => {
    const files = (await readdir(folder)).filter((name) => name.endsWith('.eml')).sort()
    const mails = await Promise.all(files.map((name) => readFile(join(folder, name), 'utf8')))
    const mail = mails.filter((text) => text.includes(`To: ${email}`))[nth - 1]
    const text = mail?.replaceAll('=\r\n', '').replaceAll('=3D', '=') ?? ''
    return new URL(/http:\/\/backend\.test\/auth\/v1\/verify\S+/.exec(text)![0])
  })
}

/** Follows a link as a browser does and gives where it lands. */
async function follow(link: URL): Promise<URL> {
  const response = await app.fetch(new Request(link))
  expect(response.status).toBe(303)
  return new URL(response.headers.get('location')!)
}

const sessionIn = (landing: URL) =>
  Object.fromEntries(new URLSearchParams(landing.hash.slice(1))) as unknown as Session

it('signs up, makes the profile, and knows the person again', async () => {
  const { client, session, user } = await signUp('Ann.Lee@Example.com ')
  expect(user).toMatchObject({ email: 'ann.lee@example.com', role: 'authenticated' })
  expect(
    await sql('select display_name from public.profiles where user_id = $1', [user.id]),
  ).toEqual([{ display_name: 'ann.lee' }])
  const claims = (await client.auth.getClaims()).data?.claims
  expect(claims).toMatchObject({
    sub: user.id,
    email: user.email,
    role: 'authenticated',
    aal: 'aal1',
  })
  expect(claims!.exp - claims!.iat).toBe(3600)
  expect(session.user.identities).toHaveLength(1)

  const changed = await client.auth.updateUser({ data: { display_name: 'Ann', theme: null } })
  expect(changed.data.user?.user_metadata).toEqual({ display_name: 'Ann' })

  const other = backend.client()
  const again = await other.auth.signInWithPassword({ email: 'ANN.LEE@example.com', password })
  expect(again.data.user?.id).toBe(user.id)
})

it('makes the first account, and no other, the super administrator', async () => {
  await signUp('second@example.com')
  expect(
    await sql('select u.email from public.user_roles r join auth.users u on u.id = r.user_id'),
  ).toEqual([{ email: 'ann.lee@example.com' }])
})

it('refuses with codes that the client library knows', async () => {
  await signUp('known@example.com')
  const { auth } = backend.client()
  const cases = [
    [await auth.signUp({ email: 'known@example.com', password }), 'user_already_exists'],
    [await auth.signUp({ email: 'new@example.com', password: 'short' }), 'weak_password'],
    [await auth.signUp({ email: 'nobody', password }), 'validation_failed'],
    [
      await auth.signUp({ email: 'zero@example.com', password, options: { data: { a: '\0' } } }),
      'validation_failed',
    ],
    [
      await auth.signInWithPassword({ email: 'known@example.com', password: 'wrong one' }),
      'invalid_credentials',
    ],
    [
      await auth.signInWithPassword({ email: 'unknown@example.com', password }),
      'invalid_credentials',
    ],
    [await auth.getUser(`${backend.context.anonKey}x`), 'bad_jwt'],
    [await auth.admin.listUsers(), 'not_admin'],
    [await auth.admin.deleteUser(crypto.randomUUID()), 'not_admin'],
  ] as const
  for (const [{ error }, code] of cases) expect(error).toMatchObject({ code })
})

it('says in a sentence which ways to sign in there are not', async () => {
  const { auth } = backend.client()
  const attempts = [
    auth.signInWithOtp({ phone: '+4912345' }),
    auth.signInWithSSO({ domain: 'example.com' }),
    auth.signInWithIdToken({ provider: 'google', token: 'x' }),
  ]
  for (const { error } of await Promise.all(attempts)) {
    expect(error?.message).toBe('This way to sign in is not offered.')
  }
  const noLink = await auth.verifyOtp({ email: 'a@example.com', token: '1', type: 'email' })
  expect(noLink.error?.message).toBe("The request can't be read.")
})

it('keeps new accounts out while registration is off', async () => {
  const set = (enabled: boolean) =>
    sql(`update public.app_settings set value = $1 where key = 'registration'`, [{ enabled }])
  await set(false)
  const { error } = await backend.client().auth.signUp({ email: 'late@example.com', password })
  expect(error).toMatchObject({ code: 'signup_disabled' })
  await set(true)
})

it('obeys the console on passwords and on how long somebody stays signed in', async () => {
  const { client, session } = await signUp('ruled@example.com')
  const rules = { minPasswordLength: '10', requireNumbers: true, maxSessionHours: '5' }
  await sql(`insert into public.app_settings (key, value) values ('security_settings', $1)`, [
    rules,
  ])
  const choose = async (wanted: string) =>
    (await backend.client().auth.signUp({ email: 'careful@example.com', password: wanted })).error
  expect((await choose('short'))?.message).toBe(
    'The password needs at least 10 characters and a digit.',
  )
  expect(await choose('long enough 1')).toBeNull()

  const read = async () => (await client.from('workspaces').select()).error?.code
  expect(await read()).toBeUndefined()
  await sql(`update auth.sessions set created_at = now() - interval '6 hours' where user_id = $1`, [
    session.user.id,
  ])
  await client.auth.refreshSession()
  // As for a token that has run out: the page asks for the password again.
  expect(await read()).toBe('PGRST301')
  await sql(`delete from public.app_settings where key = 'security_settings'`)
})

it('renews a session, forgives racing tabs, and ends it when an old token comes back', async () => {
  const { client, session } = await signUp('refresh@example.com')
  const refresh = (refresh_token: string) => backend.client().auth.refreshSession({ refresh_token })

  const [one, two] = await Promise.all([
    refresh(session.refresh_token),
    refresh(session.refresh_token),
  ])
  expect(one.data.session?.refresh_token).toBe(two.data.session?.refresh_token)
  expect(one.data.session?.refresh_token).not.toBe(session.refresh_token)

  await sql(`update auth.sessions set refreshed_at = now() - interval '1 minute'`)
  expect((await refresh(session.refresh_token)).error).toMatchObject({
    code: 'refresh_token_already_used',
  })
  expect((await refresh(one.data.session!.refresh_token)).error).toMatchObject({
    code: 'refresh_token_not_found',
  })
  expect((await client.auth.getUser()).error?.name).toBe('AuthSessionMissingError')
  const forged = session.refresh_token.replace('.0.', '.1.')
  expect((await refresh(forged)).error).toMatchObject({ code: 'refresh_token_not_found' })
})

it('signs out here, elsewhere or everywhere', async () => {
  const { client: first } = await signUp('out@example.com')
  const signIn = async () => {
    const client = backend.client()
    await client.auth.signInWithPassword({ email: 'out@example.com', password })
    return client
  }
  const [second, third, fourth] = [await signIn(), await signIn(), await signIn()]
  const open = async () =>
    (
      await sql(
        `select from auth.sessions s join auth.users u on u.id = s.user_id where email = 'out@example.com'`,
      )
    ).length

  await second.auth.signOut({ scope: 'local' })
  expect(await open()).toBe(3)
  await third.auth.signOut({ scope: 'others' })
  expect(await open()).toBe(1)
  expect((await third.auth.getUser()).error).toBeNull()
  expect((await first.auth.getUser()).error).not.toBeNull()
  await third.auth.signOut()
  expect(await open()).toBe(0)
  expect((await fourth.auth.signOut()).error).toBeNull()

  // The access token is good for an hour, but not past its session.
  const { client, session } = await signUp('leaver@example.com')
  const ask = () =>
    app.request('/rest/v1/profiles', {
      headers: { apikey: backend.context.anonKey, authorization: `Bearer ${session.access_token}` },
    })
  expect((await ask()).status).toBe(200)
  await client.auth.signOut()
  expect((await ask()).status).toBe(401)
})

it('resets a forgotten password by mail and ends the other sessions', async () => {
  const email = 'forgot@example.com'
  const { client: elsewhere } = await signUp(email)
  const page = 'sharewick://desktop/reset-password'
  expect(
    (await backend.client().auth.resetPasswordForEmail(email, { redirectTo: page })).error,
  ).toBeNull()

  const link = await linkTo(email)
  expect((await app.fetch(new Request(link, { method: 'HEAD' }))).status).toBe(200)
  const landing = await follow(link)
  expect(landing.href.startsWith(`${page}#`)).toBe(true)
  const arrived = sessionIn(landing)
  expect(arrived).toMatchObject({ type: 'recovery', token_type: 'bearer', expires_in: '3600' })

  const client = backend.client()
  await client.auth.setSession(arrived)
  expect((await client.auth.updateUser({ password: 'new horse' })).error).toBeNull()
  expect((await client.auth.updateUser({ password: 'new horse' })).error).toMatchObject({
    code: 'same_password',
  })
  expect((await elsewhere.auth.getUser()).error).not.toBeNull()
  expect(
    (await backend.client().auth.signInWithPassword({ email, password: 'new horse' })).error,
  ).toBeNull()

  // A link works once.
  expect(sessionIn(await follow(link))).toMatchObject({ error_code: 'otp_expired' })
})

it('answers a reset request the same way whether or not there is an account', async () => {
  const { auth } = backend.client()
  const answers = []
  for (const email of ['forgot@example.com', 'nobody@example.com']) {
    answers.push(await auth.resetPasswordForEmail(email))
  }
  expect(answers[0]).toEqual(answers[1])
})

it('hands sessions to our own pages only', async () => {
  const { user } = await signUp('target@example.com')
  const cases = [
    ['https://evil.example/reset-password', 'http://backend.test/'],
    ['http://localhost.evil.example/', 'http://backend.test/'],
    ['evil://desktop/reset-password', 'http://backend.test/'],
    ['sharewick://elsewhere/', 'http://backend.test/'],
    ['http://localhost:8080/reset-password', 'http://localhost:8080/reset-password'],
    ['orvane://desktop/reset-password', 'orvane://desktop/reset-password'],
  ] as const
  for (const [redirectTo, target] of cases) {
    const { data } = await backend.service.auth.admin.generateLink({
      type: 'recovery',
      email: user.email!,
      options: { redirectTo },
    })
    const link = new URL(data.properties!.action_link)
    // The address in the link can be changed by whoever handles it.
    link.searchParams.set('redirect_to', redirectTo)
    const landing = await follow(link)
    expect(landing.href.split('#')[0]).toBe(target)
  }
})

it('gives a page that asks for a code a code, which only that page can exchange', async () => {
  const email = 'code@example.com'
  await signUp(email)
  const client = createClient(backend.context.url, backend.context.anonKey, {
    auth: { flowType: 'pkce', persistSession: false },
    global: { fetch: async (input, init) => app.fetch(new Request(input, init)) },
  })
  await client.auth.resetPasswordForEmail(email, { redirectTo: 'http://localhost:8080/x' })
  const code = (await follow(await linkTo(email))).searchParams.get('code')!
  expect((await client.auth.verifyOtp({ token_hash: code, type: 'recovery' })).error).toMatchObject(
    {
      code: 'otp_expired',
    },
  )
  expect((await client.auth.exchangeCodeForSession(code)).data.user?.email).toBe(email)
})

it('asks for confirmation by mail when it is set to', async ({ onTestFinished }) => {
  settings.CONFIRM_EMAIL = 'true'
  onTestFinished(() => {
    delete settings.CONFIRM_EMAIL
  })
  const email = 'confirm@example.com'
  const client = backend.client()
  const first = await client.auth.signUp({ email, password })
  expect(first.data).toMatchObject({ session: null, user: { email } })
  expect((await client.auth.signInWithPassword({ email, password })).error).toMatchObject({
    code: 'email_not_confirmed',
  })
  await client.auth.resend({ type: 'signup', email })
  const { data } = await client.auth.setSession(sessionIn(await follow(await linkTo(email, 2))))
  expect(data.user?.email_confirmed_at).toBeTruthy()

  // Someone else who tries the address learns nothing.
  const stranger = await backend.client().auth.signUp({ email, password: 'another one' })
  expect(stranger).toMatchObject({ error: null, data: { session: null, user: { email } } })
  expect((await client.auth.signInWithPassword({ email, password })).error).toBeNull()

  await client.auth.updateUser({ email: 'moved@example.com' })
  expect((await client.auth.getUser()).data.user?.email).toBe(email)
  await follow(await linkTo('moved@example.com'))
  expect((await client.auth.getUser()).data.user?.email).toBe('moved@example.com')
})

it('lets no second sign-up choose the password of an address that waits for its owner', async ({
  onTestFinished,
}) => {
  settings.CONFIRM_EMAIL = 'true'
  onTestFinished(() => {
    delete settings.CONFIRM_EMAIL
  })
  const email = 'contested@example.com'
  const signUpWith = (word: string) =>
    backend.client().auth.signUp({ email, password: word, options: { data: { name: word } } })
  const isLetIn = async (word: string) =>
    !(await backend.client().auth.signInWithPassword({ email, password: word })).error

  await signUpWith('the owner')
  const attack = await signUpWith('the attacker')
  expect(attack.data.user?.user_metadata).toEqual({ name: 'the attacker' })
  const landing = await follow(await linkTo(email, 2))
  expect(landing.pathname).toBe('/reset-password')
  expect([await isLetIn('the attacker'), await isLetIn('the owner')]).toEqual([false, false])
  const owner = backend.client()
  await owner.auth.setSession(sessionIn(landing))
  await owner.auth.updateUser({ password: 'the owner' })
  expect(await isLetIn('the owner')).toBe(true)
})

it('lets no letter but the one about it confirm the password of a sign-up', async ({
  onTestFinished,
}) => {
  settings.CONFIRM_EMAIL = 'true'
  onTestFinished(() => {
    delete settings.CONFIRM_EMAIL
  })
  const email = 'unasked@example.com'
  const stranger = backend.client()
  await stranger.auth.signUp({ email, password })
  await stranger.auth.resetPasswordForEmail(email)
  await follow(await linkTo(email, 2))
  expect((await stranger.auth.signInWithPassword({ email, password })).error).toMatchObject({
    code: 'invalid_credentials',
  })
})

it('leaves an address to whoever reads its mail, and nobody else', async ({ onTestFinished }) => {
  onTestFinished(() => {
    delete settings.CONFIRM_EMAIL
  })
  const isProven = async ({ client, user }: Awaited<ReturnType<typeof signUp>>) => {
    await sql(`insert into workspaces (id, name) values ($1, 'Firm') on conflict do nothing`, [
      user.id,
    ])
    await sql(
      'insert into workspace_invitations (workspace_id, email) values ($1, $2) on conflict do nothing',
      [user.id, user.email],
    )
    const { data } = await client.rpc('my_workspace_invitations')
    return data?.map(({ token }) => token !== null)
  }
  const recover = (email: string) => backend.client().auth.resetPasswordForEmail(email)

  // Claimed without proof: the first letter that is followed shuts out whoever did it.
  const thief = await signUp('claimed@example.com')
  expect(await isProven(thief)).toEqual([false])
  await recover('claimed@example.com')
  await follow(await linkTo('claimed@example.com'))
  expect(await isProven(thief)).toBeUndefined()
  const again = { email: 'claimed@example.com', password }
  expect((await backend.client().auth.signInWithPassword(again)).error).not.toBeNull()

  // An account that once waited for its letter is no proof either when letters are no longer asked for.
  settings.CONFIRM_EMAIL = 'true'
  await backend.client().auth.signUp({ email: 'waiting@example.com', password })
  await sql(`update auth.users set created_at = created_at - interval '1 day' where email = $1`, [
    'waiting@example.com',
  ])
  delete settings.CONFIRM_EMAIL
  expect(await isProven(await signUp('waiting@example.com'))).toEqual([false])

  // After a change of address, letters to the old one open nothing.
  const { client } = await signUp('old@example.com')
  await client.auth.updateUser({ email: 'new@example.com' })
  await recover('old@example.com')
  const late = await linkTo('old@example.com')
  await follow(await linkTo('new@example.com'))
  expect(sessionIn(await follow(late))).toMatchObject({ error_code: 'otp_expired' })
})

it('lets people in with a password kept in the older form, and renews it', async () => {
  const email = 'longago@example.com'
  await signUp(email)
  const salt = randomBytes(16)
  const hash = scryptSync(password, salt, 32, { N: 2 ** 14, r: 8, p: 1 })
  const older = ['scrypt', 2 ** 14, 8, 1, salt.toString('base64'), hash.toString('base64')].join(
    '$',
  )
  const stored = async (sql: string, params: string[]) =>
    (await backend.context.engine.asOwner((db) => db.query<{ kept: string }>(sql, params))).rows[0]
  const returning = 'returning encrypted_password as kept'
  await stored(`update auth.users set encrypted_password = $2 where email = $1 ${returning}`, [
    email,
    older,
  ])
  for (const form of [older, expect.stringMatching(/^\$argon2id\$v=19\$m=\d+,t=\d+,p=\d+\$/)]) {
    const row = await stored('select encrypted_password as kept from auth.users where email = $1', [
      email,
    ])
    expect(row?.kept).toEqual(form)
    const { error } = await backend.client().auth.signInWithPassword({ email, password })
    expect(error).toBeNull()
  }
  const wrong = await backend.client().auth.signInWithPassword({ email, password: `${password}!` })
  expect(wrong.error?.code).toBe('invalid_credentials')
})

it('keeps nobody waiting while many passwords are tried', async () => {
  await passwordMatches('guess', null)
  let tried = 0
  const guesses = Array.from({ length: 12 }, async () => {
    await passwordMatches('guess', null)
    tried += 1
  })
  await setImmediate()
  // Checking someone's token takes a thread of the same pool.
  await sign({}, 'a secret')
  expect(tried).toBeLessThan(6)
  await Promise.all(guesses)
})

it('slows guessing down, even side by side, without counting against others', async () => {
  await signUp('guessed@example.com')
  await signUp('bystander@example.com')
  const guess = (email: string, word: string) =>
    backend.client().auth.signInWithPassword({ email, password: word })
  const codes = (
    await Promise.all(
      Array.from({ length: 12 }, (_, i) => guess('guessed@example.com', `guess ${i}`)),
    )
  ).map(({ error }) => error?.code)
  expect(codes.filter((code) => code === 'invalid_credentials').length).toBeLessThan(7)
  expect(codes).toContain('over_request_rate_limit')
  expect((await guess('bystander@example.com', password)).error).toBeNull()

  // The owner gets in after the pause.
  await sql(`update auth.attempts set last_at = now() - interval '1 minute'`)
  expect((await guess('guessed@example.com', password)).error).toBeNull()
})

it('lets people in after the clock was set back', async () => {
  const { session, user } = await signUp('early@example.com')
  await sql(`update auth.attempts set last_at = now() + interval '1 day'`)
  const { error } = await backend
    .client()
    .auth.signInWithPassword({ email: 'early@example.com', password })
  expect(error).toBeNull()

  const claims = JSON.parse(atob(session.access_token.split('.')[1]!))
  const token = await sign({ ...claims, iat: claims.iat + 86_400 }, backend.context.secret)
  expect((await backend.client().auth.getUser(token)).data.user?.id).toBe(user.id)
})

it('lets the service manage accounts', async () => {
  const { admin } = backend.service.auth
  const created = await admin.createUser({
    email: 'made@example.com',
    password,
    email_confirm: true,
    user_metadata: { display_name: 'Made' },
  })
  const id = created.data.user!.id
  expect((await admin.getUserById(id)).data.user?.user_metadata).toEqual({ display_name: 'Made' })

  const page = await admin.listUsers({ page: 1, perPage: 2 })
  expect(page.data).toMatchObject({ nextPage: 2, users: [{ id }, {}] })

  const signIn = () =>
    backend.client().auth.signInWithPassword({ email: 'made@example.com', password })
  expect((await signIn()).error).toBeNull()
  await admin.updateUserById(id, { ban_duration: '24h', app_metadata: { plan: 'team' } })
  expect((await signIn()).error).toMatchObject({ code: 'user_banned' })
  await admin.updateUserById(id, { ban_duration: 'none' })
  expect((await signIn()).data.user?.app_metadata).toMatchObject({
    provider: 'email',
    plan: 'team',
  })

  const invited = await admin.inviteUserByEmail('guest@example.com', {
    data: { display_name: 'G' },
  })
  expect(invited.error).toBeNull()
  expect(sessionIn(await follow(await linkTo('guest@example.com')))).toMatchObject({
    type: 'invite',
  })

  expect((await admin.deleteUser(id)).error).toBeNull()
  expect((await signIn()).error).toMatchObject({ code: 'invalid_credentials' })
})
