import { pageUrl } from '../auth/redirects.ts'
import type { BackendContext } from '../context.ts'
import { objectStoreEnv } from '../storage/presignedRoutes.ts'

/** Settings that every function finds, as a hosted project hands them to its functions. */
export function functionEnv(context: BackendContext): Record<string, string> {
  return {
    SUPABASE_URL: context.url,
    SUPABASE_ANON_KEY: context.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: context.serviceKey,
    PAGE_URL: pageUrl(context),
    ...objectStoreEnv(context),
  }
}
