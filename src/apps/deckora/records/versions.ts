/*
 * Lists the versions kept of one deck and offers the writes on them: save, rename, delete and
 * restore. The list and the writes take the name of the versions table from one constant, so what
 * a write reports as changed matches what the list says it reads.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { readObject } from '#lib/read.ts'

const changes = ['deckora_versions'] as const

/**
 * The limit cuts after sorting, so the oldest fall away: of 320 versions numbered without gaps,
 * 320 down to 21 are listed.
 */
const versionsOf = (deckId: string) =>
  tableQuery({
    key: ['deckora-versions', deckId],
    tables: [...changes],
    // Without what they hold: each may be some megabytes.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('deckora_versions')
          .select('id, version_number, label, created_by, created_at')
          .eq('presentation_id', deckId)
          .order('version_number', { ascending: false })
          .limit(300)
          .abortSignal(signal),
      ) ?? [],
  })

/** States of a deck that were kept. */
export function useDeckVersions(deckId: string) {
  const query = useQuery(versionsOf(deckId))
  // `versions` is also empty while the query loads or after it failed; only `query` tells these
  // cases apart.
  return {
    query,
    versions: query.data ?? [],
    saveVersion: (label: string) =>
      write({
        // The answer is read as an object because the success message takes `version_number` from
        // it.
        run: async () =>
          readObject(
            await callDatabase('deckora_save_version', {
              p_presentation_id: deckId,
              p_label: label,
            }),
          ),
        changes,
        success: (version: Record<string, unknown>) => `Version ${version.version_number} saved`,
        failure: 'Failed to save version',
      }),
    updateLabel: (id: string, label: string) =>
      write({
        run: async () =>
          dataOf(await supabase.from('deckora_versions').update({ label }).eq('id', id)),
        changes,
        failure: 'The version wasn’t renamed',
      }),
    deleteVersion: (id: string) =>
      write({
        run: async () => dataOf(await supabase.from('deckora_versions').delete().eq('id', id)),
        changes,
        success: 'Version deleted',
        failure: 'The version wasn’t deleted',
      }),
    restoreVersion: (id: string, label: string) =>
      write({
        // The id alone picks the version; the label only fills the message. Slides and
        // presentations are named as changed too, beside the versions.
        run: () => callDatabase('deckora_restore', { p_version_id: id }),
        changes: [...changes, 'deckora_slides', 'deckora_presentations'],
        success: `Restored to “${label}”`,
        failure: 'Failed to restore version',
      }),
  }
}
