import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { ChartConfig } from '#lib/charts/chartConfig.ts'

export interface SheetChart extends Omit<Row<'gridmere_charts'>, 'config'> {
  config: ChartConfig
}

const none: SheetChart[] = []

export const sheetCharts = (databaseId: string | undefined) =>
  tableQuery<SheetChart[]>({
    key: ['gridmere-charts', databaseId ?? null],
    tables: ['gridmere_charts'],
    enabled: Boolean(databaseId),
    read: async (signal) => {
      const found = await supabase
        .from('gridmere_charts')
        .select()
        .eq('database_id', databaseId!)
        .order('created_at')
        .order('id')
        .abortSignal(signal)
      return (dataOf(found) ?? []) as unknown as SheetChart[]
    },
  })

/** A tab's saved charts. What fails reaches the caller, who knows what to say of it. */
export function useSheetCharts(databaseId: string | undefined) {
  const query = useQuery(sheetCharts(databaseId))
  const userId = useAuth().user?.id
  const charts = query.data ?? none

  const actions = useMemo(() => {
    const { queryKey } = sheetCharts(databaseId)
    const table = () => supabase.from('gridmere_charts')
    const refresh = () => queryClient.invalidateQueries({ queryKey })
    const insert = async (name: string, config: ChartConfig) => {
      const row = { database_id: databaseId!, name, config: config as unknown as Json }
      const chart = dataOf(await table().insert(row).select().single())
      await refresh()
      return chart as unknown as SheetChart
    }
    /** Rules that refuse a change leave the row out of the answer. */
    const expectRow = (rows: unknown[] | null) => {
      if (!rows?.length) throw new Error('You can’t change this chart, or it no longer exists.')
    }
    return {
      createChart: async ({ name, config }: { name: string; config: ChartConfig }) => {
        if (!databaseId || !userId) throw new Error('Missing database ID or user')
        return insert(name, config)
      },
      updateChart: async ({
        chartId,
        name,
        config,
      }: {
        chartId: string
        name?: string
        config?: ChartConfig
      }) => {
        const change = {
          ...(name !== undefined && { name }),
          ...(config && { config: config as unknown as Json }),
          updated_at: new Date().toISOString(),
        }
        expectRow(dataOf(await table().update(change).eq('id', chartId).select('id')))
        await refresh()
      },
      deleteChart: async (chartId: string) => {
        expectRow(dataOf(await table().delete().eq('id', chartId).select('id')))
        await refresh()
      },
      duplicateChart: async (chartId: string) => {
        const chart = charts.find(({ id }) => id === chartId)
        if (!chart || !userId) throw new Error('Chart not found')
        return insert(`${chart.name} (Copy)`, chart.config)
      },
    }
  }, [databaseId, userId, charts])
  const { isLoading, error, refetch } = query
  return { charts, isLoading, error, refetch, ...actions }
}
