import { sign, verify } from 'hono/jwt'
import { sessionGoesOn } from './auth/endedSessions.ts'
import type { BackendContext } from './context.ts'
import type { Caller } from './engine/engine.ts'
import { passGate } from './gate.ts'

export class BadToken extends Error {}
export class EndedSession extends BadToken {}

const roles = ['anon', 'authenticated', 'service_role'] as const

/** The caller that a signed token speaks for. */
export async function callerOfToken(token: string, context: BackendContext): Promise<Caller> {
  // A clock that is set back must not shut out everyone who signed in before.
  const claims = await verify(token, context.secret, { alg: 'HS256', iat: false }).catch(
    (cause) => {
      throw new BadToken('Invalid or expired token', { cause })
    },
  )
  const role = roles.find((name) => name === claims.role)
  if (!role) throw new BadToken('The token names no known role')
  if (!(await sessionGoesOn(context, claims))) {
    throw new EndedSession('This session has ended. Please sign in again.')
  }
  return { role, claims }
}

/**
 * The caller of a request: its bearer token, else the key it sends, else a visitor. While the system is closed for
 * maintenance, only what is offered then goes on.
 */
export async function callerOf(
  request: Request,
  context: BackendContext,
  { whileClosed = false } = {},
): Promise<Caller> {
  const bearer = /^Bearer (.+)$/i.exec(request.headers.get('authorization') ?? '')?.[1]
  const token = bearer ?? request.headers.get('apikey')
  const caller: Caller = token ? await callerOfToken(token, context) : { role: 'anon' }
  if (await passGate(caller, context, whileClosed)) return caller
  throw new EndedSession('This session has ended. Please sign in again.')
}

/** The two keys of a project: tokens without a user that name a role and do not expire. */
export function projectKey(role: 'anon' | 'service_role', secret: string): Promise<string> {
  return sign(
    { iss: 'supabase', ref: 'local', role, iat: 1_767_225_600, exp: 4_923_072_000 },
    secret,
    'HS256',
  )
}
