/**
 * Connects people's own accounts at other services: mailboxes, calendars, address books.
 *
 * `beginSignIn` gives the address that the system's browser opens. The service returns to one fixed address of this
 * backend (the function "account-return"), which hands what it brings to the window by the product's own link, and
 * `finishSignIn` ends it there. Only who began can finish, and only once: otherwise a link sent to a colleague would
 * tie their mailbox to a stranger. `openAccount` gives the account's current key.
 */
import { Buffer } from 'node:buffer'
import { createHash, randomBytes } from 'node:crypto'
import { z } from 'zod'
import { isOwnPage } from '#lib/ownPages.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from '../rights/caller.ts'
import { type AccountProvider, providerOf } from './providers.ts'

const digestOf = (state: string) => createHash('sha256').update(state).digest('hex')

/** The one address to which services return; app registrations name it. */
const returnAddress = (host: FunctionHost) =>
  `${requiredEnv(host, 'SUPABASE_URL')}/functions/v1/account-return`

interface Wish {
  provider: string
  /** What the account is for, such as "dealwright". */
  app: string
  workspaceId?: string
  /** What the app may do with the account, as the service names it. People can leave some of it out: see "granted". */
  scopes: readonly string[]
  /** An account that is signed in to anew. */
  address?: string
  /** The address of the window that begins. */
  returnTo: string
  /** What the service hands back beside our own secret, for the window to know whose it is. */
  source?: string
}

/** The address of the service's sign-in page, for the system's browser. */
export async function beginSignIn(
  { user }: Caller,
  host: FunctionHost,
  { provider: id, app, workspaceId, scopes, address: login, returnTo, source = app }: Wish,
): Promise<string> {
  const provider = providerOf(host, id)
  if (!isOwnPage(returnTo, [host.env('PAGE_URL'), host.env('SUPABASE_URL')])) {
    throw new Refusal(400, 'invalid_request', 'The sign-in can’t return to this address.')
  }
  const secret = randomBytes(32).toString('base64url')
  const state = Buffer.from(JSON.stringify({ source, secret })).toString('base64')
  const verifier = randomBytes(48).toString('base64url')
  const db = asService(host)
  dataOf(await db.from('account_sign_ins').delete().lt('expires_at', new Date().toISOString()))
  dataOf(
    await db.from('account_sign_ins').insert({
      digest: digestOf(state),
      user_id: user.id,
      workspace_id: workspaceId ?? null,
      app,
      provider: id,
      verifier,
      return_to: returnTo,
    }),
  )
  const address = new URL(provider.authorize)
  address.search = new URLSearchParams({
    client_id: provider.clientId,
    response_type: 'code',
    redirect_uri: returnAddress(host),
    response_mode: 'query',
    scope: [...provider.scopes, ...scopes].join(' '),
    state,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    ...provider.asks,
    ...(login && { login_hint: login }),
  }).toString()
  return address.href
}

/** The window that waits for a sign-in; none where nobody began it, or too long ago. */
export async function windowOf(host: FunctionHost, state: string): Promise<string | undefined> {
  const found = dataOf(
    await asService(host)
      .from('account_sign_ins')
      .select('return_to')
      .eq('digest', digestOf(state))
      .gt('expires_at', new Date().toISOString())
      .maybeSingle(),
  )
  return found?.return_to
}

/** Ends a sign-in for whoever began it, and keeps the account. */
export async function finishSignIn(
  { user }: Caller,
  host: FunctionHost,
  { code, state }: { code: string; state: string },
) {
  const db = asService(host)
  // Gone with the first attempt, whoever makes it.
  const begun = dataOf(
    await db
      .from('account_sign_ins')
      .delete()
      .eq('digest', digestOf(state))
      .gt('expires_at', new Date().toISOString())
      .select()
      .maybeSingle(),
  )
  if (!begun) throw new Refusal(410, 'expired', 'This sign-in is over. Please begin again.')
  if (begun.user_id !== user.id) {
    throw new Refusal(
      403,
      'forbidden',
      'Somebody else began this sign-in. Your account was not connected.',
    )
  }
  const provider = providerOf(host, begun.provider)
  const tokens = await askForTokens(host, provider, {
    grant_type: 'authorization_code',
    code,
    redirect_uri: returnAddress(host),
    code_verifier: begun.verifier,
  })
  const { email, preferred_username, name, iss, sub } = readObject(claimsOf(tokens.id_token))
  const account = {
    user_id: user.id,
    workspace_id: begun.workspace_id,
    app: begun.app,
    provider: begun.provider,
    address: readText(email, '') || readText(preferred_username, ''),
    name: readText(name, ''),
    // Whose it is there: addresses can be given to somebody else.
    settings: { subject: `${readText(iss, '')} ${readText(sub, '')}`.trim() },
    ...storedTokens(tokens),
  }
  const kept = dataOf(
    await db
      .from('connected_accounts')
      .upsert(account, { onConflict: 'user_id,workspace_id,app,provider,address' })
      .select('id, user_id, workspace_id, provider, address, name')
      .single(),
  )
  return { ...kept, granted: tokens.scope?.split(' ') }
}

const Tokens = z.object({
  access_token: z.string(),
  expires_in: z.coerce.number(),
  refresh_token: z.string().optional(),
  id_token: z.string().optional(),
  /** What people agreed to, where the service says so. */
  scope: z.string().optional(),
})
type Tokens = z.infer<typeof Tokens>

const storedTokens = ({ access_token, refresh_token, expires_in }: Tokens) => ({
  access_token,
  ...(refresh_token && { refresh_token }),
  // A minute early, so that a call under way isn't refused.
  access_expires_at: new Date(Date.now() + (expires_in - 60) * 1000).toISOString(),
  error: null,
})

/** Came from the service itself, over its own connection, so nobody can have changed it. */
const claimsOf = (token = ''): unknown => {
  const [, claims = ''] = token.split('.')
  try {
    return JSON.parse(Buffer.from(claims, 'base64url').toString())
  } catch {
    return undefined
  }
}

async function askForTokens(
  host: FunctionHost,
  { token, clientId, clientSecret, name, namesUsInHeader }: AccountProvider,
  asked: Record<string, string>,
): Promise<Tokens> {
  const response = await outgoingFetch(host, token, {
    method: 'POST',
    headers: {
      'content-type': 'application/x-www-form-urlencoded',
      accept: 'application/json',
      ...(namesUsInHeader && {
        authorization: `Basic ${Buffer.from(`${clientId}:${clientSecret ?? ''}`).toString('base64')}`,
      }),
    },
    body: new URLSearchParams({
      ...asked,
      client_id: clientId,
      ...(clientSecret && !namesUsInHeader && { client_secret: clientSecret }),
    }).toString(),
  })
  const answer: unknown = await response.json().catch(() => undefined)
  const tokens = Tokens.safeParse(answer)
  if (response.ok && tokens.success) return tokens.data
  const { error, error_description } = readObject(answer)
  const isOver = error === 'invalid_grant'
  throw new Refusal(
    isOver ? 401 : 502,
    isOver ? 'signed_out' : 'provider_failed',
    isOver
      ? `${name} asks you to sign in again.`
      : readText(error_description, `${name} answered ${response.status}.`),
  )
}

/**
 * The key with which an account is used now, renewed where it has run out. Microsoft gives one key for each of its
 * services: "scopes" asks for that of another one than the account was connected for, and it isn't kept.
 */
export async function openAccount(
  host: FunctionHost,
  accountId: string,
  scopes?: readonly string[],
): Promise<string> {
  const db = asService(host)
  const account = dataOf(
    await db.from('connected_accounts').select().eq('id', accountId).maybeSingle(),
  )
  if (!account) throw new Refusal(404, 'not_connected', 'This account isn’t connected any more.')
  const { access_token, access_expires_at, refresh_token } = account
  const isFresh = access_expires_at && Date.parse(access_expires_at) > Date.now()
  if (access_token && isFresh && !scopes) return access_token
  const save = async (change: object) =>
    dataOf(await db.from('connected_accounts').update(change).eq('id', accountId))
  try {
    const tokens = await askForTokens(host, providerOf(host, account.provider), {
      grant_type: 'refresh_token',
      refresh_token: refresh_token ?? '',
      ...(scopes && { scope: scopes.join(' ') }),
    })
    const { refresh_token: next } = tokens
    if (!scopes) await save(storedTokens(tokens))
    else if (next) await save({ refresh_token: next })
    return tokens.access_token
  } catch (error) {
    if (error instanceof Refusal && error.code === 'signed_out') {
      await save({ error: error.message, access_token: null })
    }
    throw error
  }
}
