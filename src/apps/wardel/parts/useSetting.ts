/*
 * Loads one setting, keeps the edits made to it and saves them under the rule's proposal and
 * check. What useEdits tracks decides what is sent: only changed fields go into p_change, along
 * with the values as they were when editing began. If the database reports a conflict, save asks
 * whether to write again without those opening values or to drop the edits.
 */
import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { readObject } from '#lib/read.ts'
import type { SettingRule } from './settingRules.ts'

/** One row of the suite's settings, laid over what is proposed while nobody has saved it. */
export function useSetting<T extends object>(key: string, { proposal, check }: SettingRule<T>) {
  const query = useQuery(
    tableQuery({
      key: ['app-setting', key],
      tables: ['app_settings'],
      read: async () => {
        // With maybeSingle a setting without a row comes back as null instead of an error, and
        // that null is what marks it as not saved.
        const row = dataOf(
          await supabase.from('app_settings').select('value').eq('key', key).maybeSingle(),
        )
        return { isSaved: row !== null, value: readObject(row?.value) as Partial<T> }
      },
    }),
  )
  // Saved values win field by field, and fields missing from the row keep the proposal: a saved {
  // monthly_usd_cap: 50 } still has the proposed hard_block. The overlay is one level deep, so a
  // saved brandColors replaces the proposed one whole.
  const edits = useEdits(key, { ...proposal, ...query.data?.value })
  /** Without what stood there when somebody began to write, it takes the place of whatever stands there now. */
  const store = (values: T, opened?: T) =>
    callDatabase('save_app_setting', {
      p_key: key,
      p_proposal: values as unknown as Json,
      // What another administrator changed meanwhile stays.
      p_change: Object.fromEntries(edits.changed.map((name) => [name, values[name]])) as Json,
      ...(opened && { p_opened: opened as unknown as Json }),
    })
  const save = (values: T) =>
    write({
      run: async () => {
        try {
          await store(values, edits.opened)
        } catch (error) {
          // Only the code PT409 stands for a conflict that can be asked about. Any other error
          // goes on to write.
          if (!(error instanceof BackendError) || error.code !== 'PT409') throw error
          const agreed = await confirm({
            title: 'Another administrator has changed this meanwhile',
            description: error.message,
            confirmLabel: 'Save mine',
            cancelLabel: 'Keep theirs',
          })
          if (!agreed) {
            edits.discard()
            return 'Kept what stands there'
          }
          await store(values)
        }
        // Reached only once a store has succeeded; a failed save leaves the edits in place.
        await edits.settle('app_settings')
        return 'Settings saved'
      },
      changes: ['app_settings'],
      // Whatever run returns becomes the message, so keeping the other version is not reported as
      // saved.
      success: (told) => told,
    })
  // Until the row is loaded, isSaved counts as true, so that nothing is called a proposal too
  // early.
  return { query, isSaved: query.data?.isSaved ?? true, ...edits, check, save }
}

export type Setting<T extends object> = ReturnType<typeof useSetting<T>>
