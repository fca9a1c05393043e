import type { User } from '@supabase/supabase-js'
import { asHolder, asService, type Client } from '../clients.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { Refusal } from '../reply.ts'
import { sameSecret } from './sameSecret.ts'

export interface Caller {
  user: User
  /** The database as this person sees it. */
  db: Client
}

/** The signed-in person behind a request; anyone else is refused with 401. */
export async function caller(request: Request, host: FunctionHost): Promise<Caller> {
  const token = bearer(request)
  if (token) {
    const { data } = await asService(host).auth.getUser(token)
    if (data.user) return { user: data.user, db: asHolder(host, token) }
  }
  throw new Refusal(401, 'unauthorized', 'Please sign in again.')
}

/** Whether the backend itself calls: it sends the service key. */
export const isService = (request: Request, host: FunctionHost): boolean =>
  sameSecret(bearer(request) ?? '', requiredEnv(host, 'SUPABASE_SERVICE_ROLE_KEY'))

/** Refuses everyone else. */
export function requireService(request: Request, host: FunctionHost): void {
  if (!isService(request, host)) {
    throw new Refusal(403, 'forbidden', 'Only the backend itself may call this function.')
  }
}

export const bearer = (request: Request): string | undefined =>
  /^Bearer (.+)$/i.exec(request.headers.get('authorization') ?? '')?.[1]
