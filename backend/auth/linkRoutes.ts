import { type Context, Hono } from 'hono'
import { z } from 'zod'
import { mailServer } from '#functions/_shared/mail/smtp.ts'
import type { BackendContext } from '../context.ts'
import type { Db } from '../engine/engine.ts'
import { mailFolderIn } from '../mail/deliverMail.ts'
import {
  accountByEmail,
  accountById,
  changeAccount,
  forgetPassword,
  isOnlyClaimed,
  requireFreeAddress,
} from './accounts.ts'
import { countAttempt, countMail } from './attempts.ts'
import { AuthError } from './authError.ts'
import { createLink, dropLinks, type LinkKind, linkKinds, redeemLink } from './mailLinks.ts'
import { redirectAddress } from './redirects.ts'
import { emailField, isAtThisMachine, readJson, senderOf } from './requests.ts'
import { challengeFields, challengeOf, requireMailServer, sendLink } from './sendLink.ts'
import { endSessions, type SessionBody, startSession } from './sessions.ts'

/** Links that go out by mail, and what happens when they are followed. */
export function linkRoutes(context: BackendContext): Hono {
  const { engine } = context
  const app = new Hono()

  // The answer is the same for every address: it never tells who has an account.
  async function mailLink(c: Context, email: string, kind: LinkKind, challenge?: string) {
    const account = await engine.asOwner(async (db) => {
      if (kind === 'recovery') await requireResetMail(db, email)
      await countAttempt(db, `mail|${senderOf(c, context)}`, { free: 100, longest: 60 })
      await countMail(db, email)
      return accountByEmail(db, email)
    })
    await requireMailServer(context)
    if (account && (kind !== 'signup' || !account.email_confirmed_at)) {
      const order = { kind, account, challenge, redirect: c.req.query('redirect_to') }
      void sendLink(order, context).catch(() => {})
    }
    return c.json(mailKeptFor(c, context))
  }

  /** What became of a letter that a function could not send. */
  app.get('/letters', (c) => c.json(mailKeptFor(c, context)))

  app.post('/recover', async (c) => {
    const body = await readJson(c, z.object({ email: emailField, ...challengeFields }))
    return mailLink(c, body.email, 'recovery', challengeOf(body))
  })

  app.post('/resend', async (c) => {
    const body = await readJson(
      c,
      z.object({ email: emailField, type: z.literal('signup'), ...challengeFields }),
    )
    return mailLink(c, body.email, 'signup', challengeOf(body))
  })

  /** Uses a link up: whoever follows it has shown that the address is theirs. */
  async function follow(db: Db, token: string) {
    const link = await redeemLink(db, token, linkKinds)
    if (!link) {
      throw new AuthError(403, 'otp_expired', 'This link was already used or has expired.')
    }
    if (link.newEmail) {
      await requireFreeAddress(db, link.newEmail)
      // Those that went to the old address are no longer this person's.
      await dropLinks(db, link.userId)
    } else {
      const before = await accountById(db, link.userId)
      // Only the letter that tells of the password chosen at sign-up lets it stand.
      const isConfirmed = before?.email_confirmed_at || link.kind === 'signup'
      if (before && (isOnlyClaimed(before) || !isConfirmed)) {
        await endSessions(db, { userId: before.id })
        await forgetPassword(db, before.id)
      }
    }
    const account = await changeAccount(db, link.userId, { email: link.newEmail, proven: true })
    if (!account) throw new AuthError(403, 'user_not_found', 'This account no longer exists.')
    return { link, account }
  }

  app.get('/verify', async (c) => {
    // Mail programs look at links before people do; only a real visit counts.
    if (c.req.raw.method === 'HEAD') return c.body(null)
    const target = redirectAddress(c.req.query('redirect_to'), context)
    try {
      await engine.asOwner(async (db) => {
        const { link, account } = await follow(db, c.req.query('token') ?? '')
        if (link.challenge) {
          target.searchParams.set('code', await createLink(db, { ...link, kind: 'code' }))
        } else {
          const session = await startSession(db, account, 'otp', context)
          target.hash = sessionInAddress(session, link.kind)
        }
      })
    } catch (error) {
      if (!(error instanceof AuthError)) throw error
      target.hash = new URLSearchParams({
        error: 'access_denied',
        error_code: error.code,
        error_description: error.message,
      }).toString()
    }
    return c.redirect(target.href, 303)
  })

  app.post('/verify', async (c) => {
    const body = await readJson(c, z.object({ token_hash: z.string() }))
    return c.json(
      await engine.asOwner(async (db) => {
        const { account } = await follow(db, body.token_hash)
        return startSession(db, account, 'otp', context)
      }),
    )
  })

  return app
}

/** Whoever asks for a letter that will not come hears it at once, whether or not they have an account. */
async function requireResetMail(db: Db, email: string): Promise<void> {
  const { rows } = await db.query<{ refused: string | null }>(
    `select public.check_mail($1, 'password_reset') ->> 'refused' as refused`,
    [email],
  )
  if (rows[0]?.refused !== 'switched_off') return
  throw new AuthError(
    403,
    'mail_switched_off',
    'Passwords are not reset by mail here. Ask an administrator for a new one.',
  )
}

/** Where letters lie that no mail server sends. Only someone at this machine learns the folder. */
function mailKeptFor(c: Context, context: BackendContext) {
  if (mailServer(context.env)) return {}
  const { folder } = context
  return {
    mail_kept: true,
    mail_folder: folder && isAtThisMachine(c, context) ? mailFolderIn(folder) : undefined,
  }
}

function sessionInAddress(session: SessionBody, kind: string): string {
  const { access_token, token_type, expires_in, expires_at, refresh_token } = session
  return new URLSearchParams({
    access_token,
    token_type,
    expires_in: String(expires_in),
    expires_at: String(expires_at),
    refresh_token,
    type: kind,
  }).toString()
}
