import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

export type AppIconOverride = Row<'emblaro_icon_overrides'>

/** An icon that somebody has chosen for an app. */
export type Replacement = Pick<
  AppIconOverride,
  'override_type' | 'image_url' | 'svg_code' | 'color_primary'
>

/** An app's icon as the workspace has it. */
export interface EffectiveIcon {
  source: 'default' | 'image' | 'svg'
  imageUrl?: string
  svgCode?: string
}

const table = 'emblaro_icon_overrides'

export const readIconOverrides = async (workspaceId: string, signal?: AbortSignal) => {
  const rows = supabase.from(table).select('*').eq('workspace_id', workspaceId).order('app_id')
  return dataOf(await (signal ? rows.abortSignal(signal) : rows)) ?? []
}

const overridesOf = (workspaceId: string | undefined) =>
  tableQuery<AppIconOverride[]>({
    key: ['emblaro-icon-overrides', workspaceId ?? null],
    tables: [table],
    enabled: Boolean(workspaceId),
    read: (signal) => readIconOverrides(workspaceId ?? '', signal),
  })

/** What was chosen last counts, saved or not. */
export function effectiveIcon(chosen: Replacement | undefined): EffectiveIcon {
  if (chosen?.override_type === 'svg' && chosen.svg_code) {
    return { source: 'svg', svgCode: chosen.svg_code }
  }
  if (chosen?.override_type === 'image' && chosen.image_url) {
    return { source: 'image', imageUrl: chosen.image_url }
  }
  return { source: 'default' }
}

export function useIconOverrides() {
  const workspaceId = useWorkspace().currentWorkspace?.id
  const query = useQuery(overridesOf(workspaceId))
  return {
    query,
    overrides: query.data ?? [],
    /** All of them at once: either everyone sees the new icons, or nobody. */
    saveReplacements: (replacements: Readonly<Record<string, Replacement>>) =>
      write({
        changes: [table],
        success: 'Icons saved',
        run: async () => {
          if (!workspaceId) throw new Error('No workspace')
          const rows = Object.entries(replacements).map(([app_id, replacement]) => ({
            workspace_id: workspaceId,
            app_id,
            ...replacement,
          }))
          const onConflict = 'workspace_id,app_id'
          dataOf(await supabase.from(table).upsert(rows, { onConflict }).select('id'))
        },
      }),
    removeOverride: (appId: string) =>
      write({
        changes: [table],
        success: 'Back to the usual icon',
        run: async () => {
          const gone = await supabase
            .from(table)
            .delete()
            .eq('workspace_id', workspaceId ?? '')
            .eq('app_id', appId)
            .select('id')
          if (dataOf(gone)?.length === 0) {
            throw new Error('Only editors of this workspace can do that.')
          }
        },
      }),
  }
}
