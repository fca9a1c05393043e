import { Hono } from 'hono'
import { z } from 'zod'
import type { BackendContext } from '../context.ts'
import type { Engine } from '../engine/engine.ts'
import {
  type Account,
  accountByEmail,
  accountById,
  changeAccount,
  createAccount,
  requireFreeAddress,
  userOf,
} from './accounts.ts'
import { AuthError } from './authError.ts'
import { type LinkKind, linkKinds } from './mailLinks.ts'
import { hashPassword, requireGoodPassword } from './passwords.ts'
import { callerOrRefuse, emailField, metaField, passwordField, readJson } from './requests.ts'
import { makeLink, sendLink } from './sendLink.ts'
import { endSessions } from './sessions.ts'

const changeFields = {
  password: passwordField.nullish(),
  email_confirm: z.boolean().nullish(),
  user_metadata: metaField.nullish(),
  app_metadata: metaField.nullish(),
  ban_duration: z
    .string()
    .regex(/^(none|\d+[hms])$/, 'A ban lasts "none" or a time such as "24h".')
    .nullish(),
}

/** Managing accounts, for functions and servers that hold the service key. */
export function adminRoutes(context: BackendContext): Hono {
  const { engine } = context
  const app = new Hono()

  for (const path of ['/admin/*', '/invite']) {
    app.use(path, async (c, next) => {
      const { role } = await callerOrRefuse(c, context)
      if (role !== 'service_role') {
        throw new AuthError(403, 'not_admin', 'Only the backend itself may manage accounts.')
      }
      await next()
    })
  }

  app.get('/admin/users', async (c) => {
    const page = Math.max(Number(c.req.query('page')) || 1, 1)
    const size = Math.min(Math.max(Number(c.req.query('per_page')) || 50, 1), 1000)
    const { accounts, total } = await engine.asOwner(async (db) => ({
      accounts: await db.query<Account>(
        'select * from auth.users order by created_at desc, id limit $1 offset $2',
        [size, (page - 1) * size],
      ),
      total: await db.query<{ count: number }>('select count(*)::int as count from auth.users'),
    }))
    const count = total.rows[0]?.count ?? 0
    const last = Math.max(Math.ceil(count / size), 1)
    const link = (to: number, rel: string) =>
      `<${context.url}/auth/v1/admin/users?page=${to}&per_page=${size}>; rel="${rel}"`
    c.header('x-total-count', String(count))
    c.header(
      'link',
      [page < last && link(page + 1, 'next'), link(last, 'last')].filter(Boolean).join(', '),
    )
    return c.json({ users: accounts.rows.map(userOf), aud: 'authenticated' })
  })

  app.post('/admin/users', async (c) => {
    const body = await readJson(
      c,
      z.object({ id: z.uuid().nullish(), email: emailField, ...changeFields }),
    )
    const changes = await changesOf(body, engine)
    const account = await engine.asOwner(async (db) => {
      await requireFreeAddress(db, body.email)
      return createAccount(db, { ...changes, email: body.email }, body.id ?? undefined)
    })
    return c.json(userOf(account))
  })

  app.get('/admin/users/:id{[0-9a-f-]{36}}', async (c) =>
    c.json(userOf(found(await engine.asOwner((db) => accountById(db, c.req.param('id')))))),
  )

  app.put('/admin/users/:id{[0-9a-f-]{36}}', async (c) => {
    const body = await readJson(c, z.object({ email: emailField.nullish(), ...changeFields }))
    const changes = await changesOf(body, engine)
    const account = await engine.asOwner(async (db) => {
      const before = found(await accountById(db, c.req.param('id')))
      const email = body.email && body.email !== before.email ? body.email : undefined
      if (email) await requireFreeAddress(db, email)
      if (changes.passwordHash) await endSessions(db, { userId: before.id })
      return changeAccount(db, before.id, { ...changes, email })
    })
    return c.json(userOf(found(account)))
  })

  app.delete('/admin/users/:id{[0-9a-f-]{36}}', async (c) => {
    const { should_soft_delete } = await readJson(
      c,
      z.object({ should_soft_delete: z.boolean().nullish() }),
    )
    if (should_soft_delete) {
      throw new AuthError(400, 'validation_failed', 'Accounts are deleted for good or not at all.')
    }
    await engine.asOwner((db) =>
      db.query('delete from auth.users where id = $1', [c.req.param('id')]),
    )
    return c.json({})
  })

  /** The account that a link is for, made when there is none; only resetting a password needs one. */
  const accountForLink = async (
    kind: LinkKind,
    email: string,
    userMeta?: Record<string, unknown>,
    password?: string | null,
  ) => {
    const passwordHash = await hashOf(password, engine)
    return engine.asOwner(async (db) => {
      const known = await accountByEmail(db, email)
      if (!known) {
        return kind === 'recovery'
          ? undefined
          : createAccount(db, { email, userMeta, passwordHash })
      }
      if (kind === 'recovery' || kind === 'magiclink') return known
      if (known.email_confirmed_at) await requireFreeAddress(db, email)
      return changeAccount(db, known.id, { userMeta, passwordHash })
    })
  }

  app.post('/invite', async (c) => {
    const body = await readJson(c, z.object({ email: emailField, data: metaField.nullish() }))
    const account = found(await accountForLink('invite', body.email, body.data ?? undefined))
    await sendLink({ kind: 'invite', account, redirect: c.req.query('redirect_to') }, context)
    return c.json(userOf(account))
  })

  app.post('/admin/generate_link', async (c) => {
    const body = await readJson(
      c,
      z.object({
        type: z.enum(linkKinds).exclude(['email_change']),
        email: emailField,
        password: passwordField.nullish(),
        data: metaField.nullish(),
        redirect_to: z.string().nullish(),
      }),
    )
    const kind = body.type
    const account = found(
      await accountForLink(kind, body.email, body.data ?? undefined, body.password),
    )
    const redirect = body.redirect_to ?? c.req.query('redirect_to')
    const link = await makeLink({ kind, account, redirect }, context)
    return c.json({
      ...userOf(account),
      action_link: link.address,
      hashed_token: link.token,
      redirect_to: link.redirect,
      verification_type: kind,
      email_otp: '',
    })
  })

  return app
}

const hashOf = async (password: string | null | undefined, engine: Engine) => {
  if (!password) return undefined
  await requireGoodPassword(password, engine)
  return hashPassword(password)
}

const changesOf = async (body: z.infer<z.ZodObject<typeof changeFields>>, engine: Engine) => ({
  passwordHash: await hashOf(body.password, engine),
  confirmed: body.email_confirm ?? undefined,
  userMeta: body.user_metadata ?? undefined,
  appMeta: body.app_metadata ?? undefined,
  ban: body.ban_duration ?? undefined,
})

function found<T>(account: T | undefined): T {
  if (account) return account
  throw new AuthError(404, 'user_not_found', 'There is no such account.')
}
