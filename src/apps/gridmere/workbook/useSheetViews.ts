import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { SheetFilter } from '#lib/databases/filters.ts'
import type { ViewSort } from '#lib/databases/sorts.ts'
import { readList, readObject } from '#lib/read.ts'

/** The settings that belong to one type of view; the views' own folders say what stands in them. */
export interface ViewSpecificConfig {
  viewType?: string
  kanban?: object
  calendar?: object
  gallery?: object
  timeline?: object
}

export interface ViewConfig extends ViewSpecificConfig {
  sort?: ViewSort | null
  filters?: SheetFilter[]
}

export interface SavedView extends Omit<Row<'gridmere_views'>, 'config'> {
  config: ViewConfig
}

const none: SavedView[] = []

const namesColumn = (value: unknown) => typeof readObject(value).propertyId === 'string'

/** A view's settings as they were stored. What can't be read is left out, or the tab would stay shut. */
export function readViewConfig(stored: unknown): ViewConfig {
  const { sort, filters, viewType, ...config } = readObject(stored)
  return {
    ...config,
    ...(typeof viewType === 'string' && { viewType }),
    ...(namesColumn(sort) && { sort: sort as ViewSort }),
    filters: readList(filters).filter(namesColumn) as SheetFilter[],
  }
}

export const savedViews = (databaseId: string | undefined) =>
  tableQuery<SavedView[]>({
    key: ['gridmere-views', databaseId ?? null],
    tables: ['gridmere_views'],
    enabled: Boolean(databaseId),
    staleTime: 60_000,
    read: async (signal) => {
      const found = await supabase
        .from('gridmere_views')
        .select()
        .eq('database_id', databaseId!)
        .order('created_at')
        .order('id')
        .abortSignal(signal)
      return (dataOf(found) ?? []).map((view) => ({ ...view, config: readViewConfig(view.config) }))
    },
  })

/** A tab's saved views. The database sees to it that at most one of them is the default. */
export function useSheetViews(databaseId: string | undefined) {
  const query = useQuery(savedViews(databaseId))
  const userId = useAuth().user?.id
  const [isMutating, setMutating] = useState(false)
  useLiveRows(['gridmere_views'], 'database_id', databaseId)
  const views = query.data ?? none

  const actions = useMemo(() => {
    const key = savedViews(databaseId).queryKey
    const change = async <T>(options: Omit<Parameters<typeof write<T>>[0], 'changes'>) => {
      setMutating(true)
      try {
        return await write<T>({ ...options, changes: ['gridmere_views'] })
      } finally {
        setMutating(false)
      }
    }
    const updateView = (
      id: string,
      changes: Partial<Pick<SavedView, 'name' | 'config' | 'is_default'>>,
    ) =>
      change({
        run: async () => {
          if (!databaseId) throw new Error('No database')
          const found = supabase.from('gridmere_views').update(changes as never)
          return dataOf(await found.eq('id', id).select('id').single())
        },
        success: 'View updated',
        failure: 'Failed to update view',
        expect: {
          key,
          update: (held) =>
            (held as SavedView[] | undefined)?.map((view) => {
              if (view.id === id) return { ...view, ...changes }
              return changes.is_default ? { ...view, is_default: false } : view
            }),
        },
      })
    return {
      createView: (name: string, config: ViewConfig, isDefault = false) =>
        change<SavedView>({
          run: async () => {
            if (!databaseId || !userId) throw new Error('No database or user')
            const row = { database_id: databaseId, name, config, is_default: isDefault }
            const added = supabase.from('gridmere_views').insert(row as never)
            return dataOf(await added.select().single()) as unknown as SavedView
          },
          success: `View "${name}" saved`,
          failure: 'Failed to save view',
        }),
      updateView,
      deleteView: (id: string) =>
        change({
          run: async () =>
            dataOf(
              await supabase.from('gridmere_views').delete().eq('id', id).select('id').single(),
            ),
          success: 'View deleted',
          failure: 'Failed to delete view',
          expect: {
            key,
            update: (held) => (held as SavedView[] | undefined)?.filter((view) => view.id !== id),
          },
        }),
      setDefaultView: (id: string) => updateView(id, { is_default: true }),
    }
  }, [databaseId, userId])

  return {
    views,
    isLoading: query.isLoading,
    isMutating,
    getDefaultView: () => views.find(({ is_default }) => is_default),
    ...actions,
  }
}

export type SheetViews = ReturnType<typeof useSheetViews>
