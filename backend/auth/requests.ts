import { getConnInfo } from '@hono/node-server/conninfo'
import type { Context } from 'hono'
import { z } from 'zod'
import { BadToken, callerOf, EndedSession } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import type { Caller, Db } from '../engine/engine.ts'
import { type Account, accountById } from './accounts.ts'
import { AuthError } from './authError.ts'

export const emailField = z
  .string('An e-mail address is needed.')
  .trim()
  .toLowerCase()
  .pipe(z.email('This is not a valid e-mail address.'))
export const passwordField = z
  .string('A password is needed.')
  .max(1000, 'This password is too long.')
export const metaField = z.record(z.string(), z.unknown())

export async function readJson<T>(c: Context, schema: z.ZodType<T>): Promise<T> {
  const body = await c.req.json().catch(() => {
    throw new AuthError(400, 'bad_json', 'The request is not valid JSON.')
  })
  // Fields that people fill in have a sentence of their own.
  const result = schema.safeParse(body, { error: () => "The request can't be read." })
  if (result.success) return result.data
  throw new AuthError(400, 'validation_failed', result.error.issues[0]!.message)
}

/** Where a request comes from, to count its attempts. */
export function senderOf(c: Context, { env }: BackendContext): string {
  // Behind a proxy everyone seems to come from it; the last name in the list is the one it saw.
  const seen = env('TRUST_PROXY') === 'true' && c.req.header('x-forwarded-for')?.split(',').at(-1)
  if (seen) return seen.trim()
  const address = c.env?.incoming && getConnInfo(c).remote.address
  return address ? address.replace(/^::ffff:/, '') : ''
}

/** Whether a request comes from the machine itself. Behind a proxy, everyone's seems to. */
export function isAtThisMachine(c: Context, context: BackendContext): boolean {
  const isPublic = ['PAGE_URL', 'BACKEND_URL'].some((name) => context.env(name))
  return !isPublic && /^127\.|^::1$/.test(senderOf(c, context))
}

export async function callerOrRefuse(c: Context, context: BackendContext): Promise<Caller> {
  try {
    // Whoever closed the system has to sign in to open it.
    return await callerOf(c.req.raw, context, { whileClosed: true })
  } catch (error) {
    // By this code the client library knows that it has to forget the session.
    if (error instanceof EndedSession) throw new AuthError(403, 'session_not_found', error.message)
    if (error instanceof BadToken) throw new AuthError(401, 'bad_jwt', 'Please sign in again.')
    throw error
  }
}

/** The account and session that a caller's token speaks for. */
export async function personOf(
  db: Db,
  { claims = {} }: Caller,
): Promise<{ account: Account; sessionId: string | undefined }> {
  const { sub, session_id: sessionId } = claims as { sub?: string; session_id?: string }
  if (!sub) throw new AuthError(403, 'bad_jwt', 'This token belongs to no person.')
  const account = await accountById(db, sub)
  if (!account) throw new AuthError(403, 'user_not_found', 'This account no longer exists.')
  return { account, sessionId }
}
