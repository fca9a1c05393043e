/*
 * Follows the newest machine run of a translation and starts or stops runs. The row is read here
 * but not written: both actions go through database functions and name the runs table as changed,
 * the same one that the query lists.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type MachineRun = Row<'versalo_machine_runs'>

/** The latest run of the model over a file, which goes on without an open window. */
export function useMachineRun(translationId: string) {
  useLiveRows(['versalo_machine_runs'], 'translation_id', translationId)
  return useQuery(
    tableQuery({
      key: ['versalo-machine-run', translationId],
      tables: ['versalo_machine_runs'],
      // Null means that the file never had a run; the hook gives undefined until the first read is
      // through. The second order by id settles which row wins if two runs share a time.
      read: async (): Promise<MachineRun | null> =>
        dataOf(
          await supabase
            .from('versalo_machine_runs')
            .select()
            .eq('translation_id', translationId)
            .order('created_at', { ascending: false })
            .order('id')
            .limit(1)
            .maybeSingle(),
        ),
    }),
  ).data
}

const changes = ['versalo_machine_runs'] as const

export const startMachine = (translationId: string) =>
  write({
    run: () => callDatabase('versalo_start_machine', { p_translation_id: translationId }),
    changes,
    failure: 'Batch translation failed',
  })

export const stopMachine = (runId: string) =>
  write({ run: () => callDatabase('versalo_stop_machine', { p_run_id: runId }), changes })
