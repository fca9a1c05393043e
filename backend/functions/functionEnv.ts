import type { BackendContext } from '../context.ts'

/** Settings that every function finds, as a hosted project hands them to its functions. */
export function functionEnv({ url, anonKey, serviceKey }: BackendContext): Record<string, string> {
  return {
    SUPABASE_URL: url,
    SUPABASE_ANON_KEY: anonKey,
    SUPABASE_SERVICE_ROLE_KEY: serviceKey,
  }
}
