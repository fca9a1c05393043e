import { type Context, Hono } from 'hono'
import { z } from 'zod'
import type { BackendContext } from '../context.ts'
import { isDiskFull } from '../engine/engine.ts'
import {
  accountByEmail,
  accountById,
  changeAccount,
  renewHash,
  requireFreeAddress,
  userOf,
} from './accounts.ts'
import { countAttempt, countMail, forgetAttempts, forgiveAttempt } from './attempts.ts'
import { AuthError } from './authError.ts'
import { dropLinks, redeemLink } from './mailLinks.ts'
import { hashNewPassword, hashPassword, isOutdated, passwordMatches } from './passwords.ts'
import {
  callerOrRefuse,
  emailField,
  metaField,
  passwordField,
  personOf,
  readJson,
  senderOf,
} from './requests.ts'
import { challengeFields, challengeFor, challengeOf, sendLink } from './sendLink.ts'
import { endSessions, refreshSession, startSession } from './sessions.ts'
import { signUp } from './signUp.ts'

/** Signing up, in and out, and one's own account. */
export function accountRoutes(context: BackendContext): Hono {
  const { engine } = context
  const app = new Hono()

  app.post('/signup', (c) => signUp(c, context))

  app.post('/token', async (c) => {
    const grants = new Map([
      ['password', signIn],
      ['refresh_token', refresh],
      ['pkce', exchangeCode],
    ])
    const grant = grants.get(c.req.query('grant_type') ?? '')
    if (!grant) throw new AuthError(400, 'validation_failed', 'This way to sign in is not offered.')
    return grant(c)
  })

  async function signIn(c: Context) {
    const { email, password } = await readJson(
      c,
      z.object({ email: emailField, password: passwordField }),
    )
    const sender = senderOf(c, context)
    const account = await engine.asOwner(async (db) => {
      await countAttempt(db, `sign-in|${sender}`, { free: 100, longest: 60 })
      await countAttempt(db, `sign-in|${sender}|${email}`, { free: 5, longest: 60 })
      return accountByEmail(db, email)
    })
    const matches = await passwordMatches(password, account?.encrypted_password ?? null)
    if (!account || !matches) {
      throw new AuthError(400, 'invalid_credentials', 'The e-mail address or password is wrong.')
    }
    if (!account.email_confirmed_at) {
      throw new AuthError(
        400,
        'email_not_confirmed',
        'Confirm your e-mail address first: follow the link we sent you.',
      )
    }
    const { encrypted_password: stored } = account
    const renewed = stored && isOutdated(stored) ? await hashPassword(password) : undefined
    return c.json(
      await engine.asOwner(async (db) => {
        if (renewed) await renewHash(db, account, renewed)
        await forgiveAttempt(db, `sign-in|${sender}`)
        await forgetAttempts(db, `sign-in|${sender}|${email}`)
        return startSession(db, account, 'password', context)
      }),
    )
  }

  async function refresh(c: Context) {
    const body = await readJson(c, z.object({ refresh_token: z.string() }))
    const renew = (isFull: boolean) =>
      engine.asOwner((db) => refreshSession(db, body.refresh_token, context, isFull))
    const session = await renew(false).catch((error) => {
      if (isDiskFull(error)) return renew(true)
      throw error
    })
    if (session) return c.json(session)
    throw new AuthError(
      400,
      'refresh_token_already_used',
      'This session was used from two places and has ended. Please sign in again.',
    )
  }

  async function exchangeCode(c: Context) {
    const body = await readJson(c, z.object({ auth_code: z.string(), code_verifier: z.string() }))
    const session = await engine.asOwner(async (db) => {
      const code = await redeemLink(db, body.auth_code, ['code'])
      if (code?.challenge !== challengeFor(body.code_verifier)) return undefined
      const account = await accountById(db, code.userId)
      return account && startSession(db, account, 'otp', context)
    })
    if (session) return c.json(session)
    throw new AuthError(
      400,
      'bad_code_verifier',
      'This link was already used, has expired, or was asked for in another browser.',
    )
  }

  app.get('/user', async (c) => {
    const caller = await callerOrRefuse(c, context)
    return c.json(userOf((await engine.asOwner((db) => personOf(db, caller))).account))
  })

  app.put('/user', async (c) => {
    const caller = await callerOrRefuse(c, context)
    const body = await readJson(
      c,
      z.object({
        email: emailField.nullish(),
        password: passwordField.nullish(),
        data: metaField.nullish(),
        ...challengeFields,
      }),
    )
    const { account, sessionId } = await engine.asOwner((db) => personOf(db, caller))
    const newEmail = body.email && body.email !== account.email ? body.email : undefined
    const passwordHash = body.password
      ? await hashNewPassword(body.password, account.encrypted_password, engine)
      : undefined
    const changed = await engine.asOwner(async (db) => {
      if (newEmail) await requireFreeAddress(db, newEmail)
      if (newEmail) await countMail(db, newEmail)
      // Whoever knew the old password, or reads the old mailbox, is out.
      if (passwordHash) await endSessions(db, { userId: account.id, except: sessionId })
      if (passwordHash || newEmail) await dropLinks(db, account.id)
      return changeAccount(db, account.id, {
        passwordHash,
        userMeta: body.data ?? undefined,
      })
    })
    // Records say by address whose they are, so nobody gets one that isn't shown to be theirs.
    if (newEmail) {
      await sendLink(
        {
          kind: 'email_change',
          account,
          newEmail,
          redirect: c.req.query('redirect_to'),
          challenge: challengeOf(body),
        },
        context,
      )
    }
    return c.json(userOf(changed ?? account))
  })

  app.post('/logout', async (c) => {
    const caller = await callerOrRefuse(c, context)
    await engine.asOwner(async (db) => {
      const { account, sessionId } = await personOf(db, caller)
      const scope = c.req.query('scope') ?? 'global'
      if (scope === 'local' && sessionId) await endSessions(db, { id: sessionId })
      else {
        await endSessions(db, {
          userId: account.id,
          except: scope === 'others' ? sessionId : undefined,
        })
      }
    })
    return c.body(null, 204)
  })

  return app
}
