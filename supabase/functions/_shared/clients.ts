import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import type { Database } from '#lib/database.generated.ts'
import { throughDeadlocks } from '#lib/throughDeadlocks.ts'
import { type FunctionHost, requiredEnv } from './host.ts'

export type Client = SupabaseClient<Database>

/** The database with all rights: for what the caller was already found to be allowed. */
export const asService = (host: FunctionHost): Client =>
  clientOf(host, requiredEnv(host, 'SUPABASE_SERVICE_ROLE_KEY'))

/** The database as the person who holds the token sees it, row rules included. */
export const asHolder = (host: FunctionHost, token: string): Client =>
  clientOf(host, requiredEnv(host, 'SUPABASE_ANON_KEY'), { authorization: `Bearer ${token}` })

function clientOf(host: FunctionHost, key: string, headers: Record<string, string> = {}): Client {
  return createClient<Database>(requiredEnv(host, 'SUPABASE_URL'), key, {
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    global: { fetch: throughDeadlocks(host.fetch), headers },
  })
}
