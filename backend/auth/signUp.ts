import { randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import { z } from 'zod'
import { readText } from '#lib/read.ts'
import type { BackendContext } from '../context.ts'
import type { Db } from '../engine/engine.ts'
import { deliverMail } from '../mail/deliverMail.ts'
import { accountByEmail, changeAccount, createAccount, forgetPassword, userOf } from './accounts.ts'
import { countAttempt, countMail } from './attempts.ts'
import { AuthError } from './authError.ts'
import { accountLetter } from './letters.ts'
import { hashPassword, passwordMatches, requireGoodPassword } from './passwords.ts'
import { pageUrl, redirectAddress } from './redirects.ts'
import { emailField, metaField, passwordField, readJson, senderOf } from './requests.ts'
import { challengeFields, challengeOf, confirmsAddresses, sendLink } from './sendLink.ts'
import { startSession } from './sessions.ts'

/** Makes an account and signs it in, or has its address confirmed first. */
export async function signUp(c: Context, context: BackendContext): Promise<Response> {
  const { engine } = context
  const body = await readJson(
    c,
    z.object({
      email: emailField,
      password: passwordField,
      data: metaField.nullish(),
      ...challengeFields,
    }),
  )
  await requireGoodPassword(body.password, engine)
  const confirm = confirmsAddresses(context)
  const before = await engine.asOwner(async (db) => {
    await countAttempt(db, `sign-up|${senderOf(c, context)}`, { free: 100, longest: 60 })
    await requireOpenRegistration(db, body.email, readText(body.data?.invitation, ''))
    if (confirm) await countMail(db, body.email)
    return accountByEmail(db, body.email)
  })
  const password = before?.encrypted_password ?? null
  const [passwordHash, isSame] = await Promise.all([
    hashPassword(body.password),
    passwordMatches(body.password, password),
  ])
  // Its link is a secret, and has done its work.
  const userMeta = body.data ? { ...body.data, invitation: undefined } : undefined
  const changes = {
    passwordHash,
    userMeta,
    confirmed: !confirm,
  }
  const outcome = await engine.asOwner(async (db) => {
    const known = await accountByEmail(db, body.email)
    if (known?.email_confirmed_at) return { known }
    if (known && confirm) {
      const isSure = isSame && known.encrypted_password === password
      // Nothing says yet which of the two people it belongs to.
      if (!isSure) await forgetPassword(db, known.id)
      return { account: known, choosesPassword: !isSure }
    }
    const account = known
      ? ((await changeAccount(db, known.id, changes)) ?? known)
      : await createAccount(db, { email: body.email, ...changes })
    await appointFirst(db)
    return confirm ? { account } : { session: await startSession(db, account, 'password', context) }
  })
  if (outcome.session) return c.json(outcome.session)
  if (outcome.account) {
    const asked = c.req.query('redirect_to')
    const redirect = outcome.choosesPassword
      ? new URL('/reset-password', redirectAddress(asked, context)).href
      : asked
    await sendLink(
      { kind: 'signup', account: outcome.account, redirect, challenge: challengeOf(body) },
      context,
    )
    // What an earlier caller said of themselves is not for this one.
    return c.json({ ...userOf(outcome.account), user_metadata: body.data ?? {} })
  }
  if (!confirm) {
    throw new AuthError(
      422,
      'user_already_exists',
      'This e-mail address already has an account. Sign in instead.',
    )
  }
  // Only the owner of the address learns that it has an account.
  await deliverMail(
    accountLetter('known', body.email, `${pageUrl(context)}/auth`, context),
    context,
  )
  const now = new Date()
  return c.json({
    ...userOf({
      ...outcome.known,
      id: randomUUID(),
      email_confirmed_at: null,
      last_sign_in_at: null,
      raw_user_meta_data: body.data ?? {},
      created_at: now,
      updated_at: now,
    }),
    identities: [],
  })
}

/** Whoever sets up a new system looks after it: its first account is its super administrator. */
async function appointFirst(db: Db): Promise<void> {
  await db.query(
    `insert into public.user_roles (user_id, role)
     select id, 'super_admin' from auth.users where (select count(*) from auth.users) = 1
     on conflict do nothing`,
  )
}

/** Where nobody can come by themselves, those still can who hold the link of an invitation to their address. */
async function requireOpenRegistration(db: Db, email: string, invitation: string): Promise<void> {
  const { rows } = await db.query(
    `select from public.app_settings where key = 'registration' and value -> 'enabled' = 'false'
     and not exists (select from public.workspace_invitations
       where token = $2 and email = $1 and accepted_at is null and expires_at > now())`,
    [email, invitation],
  )
  if (rows.length === 0) return
  throw new AuthError(
    403,
    'signup_disabled',
    'New accounts are switched off. Ask the administrator of this system for one.',
  )
}
