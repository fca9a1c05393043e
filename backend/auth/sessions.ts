import { createHmac } from 'node:crypto'
import { sign } from 'hono/jwt'
import { sameSecret } from '#functions/_shared/rights/sameSecret.ts'
import type { BackendContext } from '../context.ts'
import type { Db } from '../engine/engine.ts'
import { type Account, accountById, userOf } from './accounts.ts'
import { AuthError } from './authError.ts'
import { accessSeconds } from './endedSessions.ts'

interface SessionRow {
  id: string
  user_id: string
  method: string
  generation: number
  created_at: Date
}

/** Two tabs that refresh at the same moment, or a lost answer asked for again, both get the new token. */
const reuseSeconds = 30

type Keys = Pick<BackendContext, 'secret' | 'url'>

/** Signs a person in and gives what the client library keeps. */
export async function startSession(db: Db, account: Account, method: string, keys: Keys) {
  requireOpen(account)
  const { rows } = await db.query<SessionRow>(
    'insert into auth.sessions (user_id, method) values ($1, $2) returning *',
    [account.id, method],
  )
  await db.query('update auth.users set last_sign_in_at = now() where id = $1', [account.id])
  return sessionBody(rows[0]!, { ...account, last_sign_in_at: new Date() }, keys)
}

/**
 * Exchanges a refresh token for the next one. A token that was exchanged before shows that two
 * hold the session, one of them perhaps a thief, so the session ends for both. On a full disk nothing can be
 * written, and the token that there is stays good.
 */
export async function refreshSession(db: Db, token: string, keys: Keys, isDiskFull = false) {
  const { id, generation } = readRefreshToken(token, keys.secret)
  const { rows } = await db.query<SessionRow & { fresh: boolean }>(
    `select *, refreshed_at > now() - make_interval(secs => $2) as fresh from auth.sessions where id = $1
     ${isDiskFull ? '' : 'for update'}`,
    [id, reuseSeconds],
  )
  const session = rows[0]
  if (!session) throw unknownToken()
  const account = await accountById(db, session.user_id)
  if (!account) throw unknownToken()
  requireOpen(account)

  const isGood =
    generation === session.generation || (generation === session.generation - 1 && session.fresh)
  if (isDiskFull) return isGood ? sessionBody(session, account, keys) : undefined
  if (generation === session.generation) {
    session.generation += 1
    await db.query('update auth.sessions set generation = $2, refreshed_at = now() where id = $1', [
      id,
      session.generation,
    ])
  } else if (!isGood) {
    await endSessions(db, { id })
    return undefined
  }
  return sessionBody(session, account, keys)
}

const unknownToken = () =>
  new AuthError(400, 'refresh_token_not_found', 'This session has ended. Please sign in again.')

/** Ends one session, or those of a person, except for one that stays. */
export async function endSessions(
  db: Db,
  which: { id: string } | { userId: string; except?: string },
): Promise<void> {
  if ('id' in which) await db.query('delete from auth.sessions where id = $1', [which.id])
  else {
    await db.query('delete from auth.sessions where user_id = $1 and id is distinct from $2', [
      which.userId,
      which.except ?? null,
    ])
  }
}

function requireOpen(account: Account): void {
  if (account.banned_until && account.banned_until > new Date()) {
    throw new AuthError(403, 'user_banned', 'This account is closed at the moment.')
  }
}

async function sessionBody(session: SessionRow, account: Account, { secret, url }: Keys) {
  const now = Math.floor(Date.now() / 1000)
  const claims = {
    iss: `${url}/auth/v1`,
    sub: account.id,
    aud: 'authenticated',
    iat: now,
    exp: now + accessSeconds,
    role: account.role,
    email: account.email,
    phone: '',
    app_metadata: account.raw_app_meta_data,
    user_metadata: account.raw_user_meta_data,
    aal: 'aal1',
    amr: [{ method: session.method, timestamp: Math.floor(session.created_at.getTime() / 1000) }],
    session_id: session.id,
    is_anonymous: false,
  }
  return {
    access_token: await sign(claims, secret, 'HS256'),
    token_type: 'bearer',
    expires_in: accessSeconds,
    expires_at: claims.exp,
    refresh_token: refreshToken(session, secret),
    user: userOf(account),
  }
}

export type SessionBody = Awaited<ReturnType<typeof sessionBody>>

/** Worked out from the session and its count, so that none has to be stored. */
function refreshToken({ id, generation }: Pick<SessionRow, 'id' | 'generation'>, secret: string) {
  const mac = createHmac('sha256', secret).update(`refresh:${id}:${generation}`).digest('base64url')
  return `${id}.${generation}.${mac}`
}

function readRefreshToken(token: string, secret: string): { id: string; generation: number } {
  const [id = '', count = ''] = token.split('.')
  const generation = Number(count)
  if (!sameSecret(token, refreshToken({ id, generation }, secret))) throw unknownToken()
  return { id, generation }
}
