import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import type { Database } from '#lib/database.generated.ts'
import { throughDeadlocks } from '#lib/throughDeadlocks.ts'
import { pageSettings } from './pageSettings.ts'

export type Tables = Database['public']['Tables']
export type TableName = keyof Tables & string
export type Row<T extends TableName> = Tables[T]['Row']
export type NewRow<T extends TableName> = Tables[T]['Insert']
export type RowChange<T extends TableName> = Tables[T]['Update']
export type { Json } from '#lib/database.generated.ts'

/** The page's one client of the backend. Connected once, before the first screen. */
export let supabase: SupabaseClient<Database>

/** A browser would keep the answers on disk, salaries and account numbers among them, for whoever uses it next. */
const fetchUnkept: typeof fetch = (input, init) => fetch(input, { ...init, cache: 'no-store' })

export function connect(client?: SupabaseClient<Database>): void {
  const { url, anonKey } = pageSettings()
  const own = { fetch: throughDeadlocks(fetchUnkept) }
  supabase = client ?? createClient<Database>(url, anonKey, { global: own })
}
