import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { isObject, readList } from '#lib/read.ts'

/** What is counted each night, now: before a meeting, or a large change. */
export const takeSnapshot = (p_pipeline_id: string) =>
  write({
    run: () => callDatabase('dealwright_snapshot', { p_pipeline_id }),
    changes: ['dealwright_pipeline_snapshots'],
    success: 'Pipeline snapshot captured',
    failure: 'Failed to capture snapshot',
  })

/** How many open deals each stage held on the last thirty days that were counted, oldest first. */
export const trendsOf = (pipelineId: string, isSample: boolean) =>
  tableQuery<ReadonlyMap<unknown, number>[]>({
    key: ['dealwright-trends', pipelineId],
    tables: ['dealwright_pipeline_snapshots'],
    enabled: !isSample && pipelineId !== '',
    read: async (signal) => {
      const days = dataOf(
        await supabase
          .from('dealwright_pipeline_snapshots')
          .select('stage_data')
          .eq('pipeline_id', pipelineId)
          .order('snapshot_date', { ascending: false })
          .limit(30)
          .abortSignal(signal),
      )
      return (days ?? [])
        .map(
          ({ stage_data }) =>
            new Map(
              readList(stage_data)
                .filter(isObject)
                .map(({ stageId, dealCount }) => [stageId, Number(dealCount) || 0]),
            ),
        )
        .reverse()
    },
  })
