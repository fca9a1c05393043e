import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import type { Database } from '#lib/database.generated.ts'
import { throughDeadlocks } from '#lib/throughDeadlocks.ts'
import { sendWhenOpen } from './closedSystem.ts'
import { pageSettings } from './pageSettings.ts'

export type Tables = Database['public']['Tables']
export type TableName = keyof Tables & string
export type Row<T extends TableName> = Tables[T]['Row']
export type NewRow<T extends TableName> = Tables[T]['Insert']
export type RowChange<T extends TableName> = Tables[T]['Update']
export type { AnnouncedTable, Json } from '#lib/database.generated.ts'

/** The page's one client of the backend. Connected once, before the first screen. */
export let supabase: SupabaseClient<Database>

/** A browser would keep the answers on disk, salaries and account numbers among them, for whoever uses it next. */
const fetchUnkept: typeof fetch = (input, init) => fetch(input, { ...init, cache: 'no-store' })

/** Whoever is signed in waits while the system is closed; a visitor hears of it, or nobody could sign in. */
const fetchWhenOpen: typeof fetch = (input, init) => {
  const { url, anonKey } = pageSettings()
  const headers = new Headers(init?.headers)
  const bearer = headers.get('authorization')
  if (!bearer || bearer === `Bearer ${anonKey}`) return fetchUnkept(input, init)
  const renew = async () => {
    const { data } = await supabase.auth.getSession()
    if (data.session) headers.set('authorization', `Bearer ${data.session.access_token}`)
    return headers
  }
  return sendWhenOpen({
    send: async (isAgain) =>
      fetchUnkept(input, isAgain ? { ...init, headers: await renew() } : init),
    look: async () => {
      const own = { method: 'POST', headers: await renew() }
      return fetchUnkept(`${url}/rest/v1/rpc/is_super_admin`, own)
    },
    stop: init?.signal,
  })
}

export function connect(client?: SupabaseClient<Database>): void {
  const { url, anonKey } = pageSettings()
  supabase =
    client ??
    createClient<Database>(url, anonKey, {
      global: { fetch: throughDeadlocks(fetchWhenOpen) },
      // Queries try again by themselves. Twice over, a lost connection would look like loading for half a minute.
      db: { retry: false },
    })
}
