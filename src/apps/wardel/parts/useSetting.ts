import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { readObject } from '#lib/read.ts'

/** One row of the suite's settings, laid over what is proposed while nobody has saved it. */
export function useSetting<T extends object>(key: string, proposal: T) {
  const query = useQuery(
    tableQuery({
      key: ['app-setting', key],
      tables: ['app_settings'],
      read: async () => {
        const row = dataOf(
          await supabase.from('app_settings').select('value').eq('key', key).maybeSingle(),
        )
        return { isSaved: row !== null, value: readObject(row?.value) as Partial<T> }
      },
    }),
  )
  const edits = useEdits(key, { ...proposal, ...query.data?.value })
  const save = (values: T, success = 'Settings saved') =>
    write<void>({
      run: async () => {
        // What another administrator changed meanwhile stays.
        const change = Object.fromEntries(edits.changed.map((name) => [name, values[name]]))
        await callDatabase('save_app_setting', {
          p_key: key,
          p_proposal: values as unknown as Json,
          p_change: change as Json,
        })
        await edits.settle('app_settings')
      },
      changes: ['app_settings'],
      success,
    })
  return { query, isSaved: query.data?.isSaved ?? true, ...edits, save }
}

export type Setting<T extends object> = ReturnType<typeof useSetting<T>>
