import type { Json } from '#lib/database.generated.ts'
import { isObject } from '#lib/read.ts'
import { supabase } from '../data/client.ts'
import { dataOf } from '../data/errors.ts'
import { callDatabase } from '../data/functions.ts'
import { queryClient, tableQuery } from '../data/queries.ts'

type Preferences = Record<string, unknown>

/** What a person has set for themselves, on every device. Each app keeps its own keys in it. */
export const preferencesOf = (userId: string | undefined) =>
  tableQuery({
    key: ['preferences', userId],
    tables: ['user_preferences'],
    enabled: userId !== undefined,
    staleTime: 5 * 60_000,
    async read(): Promise<Preferences> {
      const found = await supabase
        .from('user_preferences')
        .select('preferences')
        .eq('user_id', userId!)
        .maybeSingle()
      const held = dataOf(found)?.preferences
      return isObject(held) ? held : {}
    },
  })

/** Sets one key of the signed-in person's preferences and leaves the others as they are. */
export async function setPreference(userId: string, key: string, value: Json): Promise<void> {
  const held = await callDatabase('merge_user_preferences', { p_patch: { [key]: value } })
  queryClient.setQueryData(preferencesOf(userId).queryKey, held as Preferences)
}
