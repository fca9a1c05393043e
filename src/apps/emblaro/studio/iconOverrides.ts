import type { AppIconOverride } from '#core/apps/AppIconOverridesProvider.tsx'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

/** An icon that somebody has chosen for an app. */
export type Replacement = Omit<AppIconOverride, 'app_id'>

/** An app's icon as the workspace has it. */
export interface EffectiveIcon {
  source: 'default' | 'image' | 'svg'
  imageUrl?: string
  svgCode?: string
}

const table = 'emblaro_icon_overrides'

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

/** Changes the icons that everyone in the workspace sees. */
export function useIconChanges() {
  const workspaceId = useWorkspace().currentWorkspace?.id
  return {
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
