/*
 * Reads the assessment settings of the current workspace and saves changes to them. Stored values
 * are laid over the usual ones, and saving sends just the changed fields to a database function.
 */
import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import {
  type AssessmentSettings,
  usualAssessmentSettings,
} from '#lib/assessments/assessmentSettings.ts'
import { readObject } from '#lib/read.ts'
import { useExamora } from '../parts/useExamora.ts'

/**
 * The workspace is part of the key, so each one is cached apart. Without an id the query is
 * disabled.
 */
const settingsOf = (workspaceId: string) =>
  tableQuery({
    key: ['examora-settings', workspaceId],
    tables: ['examora_settings'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const row = dataOf(
        await supabase
          .from('examora_settings')
          .select('settings')
          .eq('workspace_id', workspaceId)
          .maybeSingle(),
      )
      // Order matters: stored fields win, and those never stored keep their usual value. A
      // workspace without a row gets the usual settings throughout.
      return { ...usualAssessmentSettings, ...readObject(row?.settings) } as AssessmentSettings
    },
  })

/** A workspace's settings, and the way to change some of them: whatever a colleague changes meanwhile stays. */
export function useExamoraSettings() {
  const { workspaceId, isAdmin } = useExamora()
  const query = useQuery(settingsOf(workspaceId))
  return {
    settings: query.data ?? usualAssessmentSettings,
    isLoading: query.isLoading,
    query,
    canChange: isAdmin,
    // Pass just what changed; a full settings object would also send older values of the other
    // fields.
    saveSettings: (changes: Partial<AssessmentSettings>) =>
      write({
        run: () =>
          callDatabase('examora_save_settings', {
            p_workspace_id: workspaceId,
            p_changes: changes as Json,
          }),
        changes: ['examora_settings'],
        success: 'Settings saved successfully',
        failure: 'Failed to save settings',
      }),
  }
}
