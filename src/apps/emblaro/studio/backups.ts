/*
 * Lists, makes, deletes and restores backups of a workspace's icons. A new backup joins the
 * override rows in the database with the replacements still held in the browser, and stores them
 * with the global style in one row. Restoring happens in a database function, which hands back the
 * style for the caller to apply. The writes name the tables they change.
 */
import { useQuery } from '@tanstack/react-query'
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readObject } from '#lib/read.ts'
import type { Replacement } from './iconOverrides.ts'
import { defaultIconStyle, type IconStyle } from './iconStyles.ts'

/**
 * Must match the columns selected below, which leave out the icons too.
 */
export type LogoBackup = Omit<Row<'emblaro_backups'>, 'icon_data'>

const table = 'emblaro_backups'

/**
 * The workspace is part of the key, so lists of two workspaces are cached apart. Without a
 * workspace the query is disabled, and the empty fallback in the filter is not sent.
 */
const backupsOf = (workspaceId: string | undefined) =>
  tableQuery<LogoBackup[]>({
    key: ['emblaro-backups', workspaceId ?? null],
    tables: [table],
    enabled: Boolean(workspaceId),
    // The id settles the order of backups made at the same moment, which could otherwise swap
    // places between reads.
    read: async (signal) =>
      dataOf(
        await supabase
          .from(table)
          // The icons themselves are for the database, which puts them back.
          .select(
            'id, workspace_id, created_by, name, description, style_config, icon_count, created_at',
          )
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) ?? [],
  })

interface NewBackup {
  name: string
  description: string
  /** Those that are not saved yet. */
  iconOverrides: Readonly<Record<string, Replacement>>
  globalStyle: IconStyle
}

export function useLogoBackups() {
  const workspaceId = useWorkspace().currentWorkspace?.id
  const { user } = useAuth()
  const query = useQuery(backupsOf(workspaceId))
  return {
    query,
    backups: query.data ?? [],
    isLoading: query.isLoading,
    createBackup: ({ name, description, iconOverrides, globalStyle }: NewBackup) =>
      write({
        changes: [table],
        success: 'Backup created!',
        // Reads the saved icons at the moment of the backup, not from a cached list.
        run: async () => {
          // Thrown inside run, so it reaches write the same way as a failure of the database.
          if (!workspaceId || !user) throw new Error('No workspace/user')
          const saved =
            dataOf(
              await supabase
                .from('emblaro_icon_overrides')
                .select('*')
                .eq('workspace_id', workspaceId)
                .order('app_id'),
            ) ?? []
          const local = Object.entries(iconOverrides).map(([app_id, replacement]) => ({
            app_id,
            source: 'local',
            ...replacement,
          }))
          // Saved rows come first and nothing is merged: 3 saved and 2 unsaved icons give a count
          // of 5, even if they share an app.
          const icons = [...saved, ...local]
          const row = {
            workspace_id: workspaceId,
            created_by: user.id,
            name,
            description: description || null,
            icon_data: icons as unknown as Json,
            style_config: globalStyle as unknown as Json,
            icon_count: icons.length,
          }
          return dataOf(await supabase.from(table).insert(row).select('id').single())
        },
      }),
    deleteBackup: (id: string) =>
      write({ changes: [table], success: 'Backup deleted', run: () => removeRow(table, id) }),
    /** Gives the style that the backup was made with. */
    restoreBackup: (id: string) =>
      write({
        changes: ['emblaro_icon_overrides'],
        success: 'Icons restored',
        // The defaults fill whatever the stored style lacks: one holding just { opacity: 0.8 }
        // comes back with a squircle ground and lines of 1.6.
        run: async (): Promise<IconStyle> => {
          const style = await callDatabase('emblaro_restore_backup', { p_backup_id: id })
          return { ...defaultIconStyle, ...readObject(style) }
        },
      }),
  }
}
