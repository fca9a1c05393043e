import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type SegmentStatus, segmentStatuses } from './segments.ts'

export type SourceFile = Row<'versalo_files'>
/** A file in one language, with how far it is. */
export type Translation = Row<'versalo_translations'>

export const files = defineRecords({
  table: 'versalo_files',
  key: 'versalo-files',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
})

export const translations = defineRecords({
  table: 'versalo_translations',
  key: 'versalo-translations',
  scope: 'workspace_id',
  order: [['language', 'asc']],
})

export const removeFile = (id: string) =>
  write({
    run: () => callDatabase('versalo_remove_file', { p_file_id: id }),
    changes: ['versalo_files', 'versalo_translations'],
    success: 'File deleted',
    failure: 'Failed to delete file',
  })

/** Its texts are kept: added again, the language goes on with them. */
export const removeLanguage = (translationId: string) =>
  write({
    run: () => callDatabase('versalo_remove_language', { p_translation_id: translationId }),
    changes: ['versalo_files', 'versalo_translations'],
    failure: 'The language could not be removed',
  })

/** In whole percent. What isn't done to the last one never reads as 100. */
export const shareOf = (count: number, all: number): number =>
  all ? Math.min(count < all ? 99 : 100, Math.round((count / all) * 100)) : 0

export interface Progress {
  segments: number
  words: number
  /** Those that nobody confirmed yet. */
  wordsLeft: number
  byStatus: Record<SegmentStatus, number>
  /** Confirmed or locked, in whole percent. */
  done: number
  /** The same with what is translated and waits for its confirmation. */
  translated: number
}

/** How far some files are, by what the database counted. */
export function progressOf(list: readonly Translation[]): Progress {
  const total = (field: SegmentStatus | `${SegmentStatus}_words`) =>
    list.reduce((sum, translation) => sum + translation[field], 0)
  const byStatus = Object.fromEntries(
    segmentStatuses.map((status) => [status, total(status)]),
  ) as Progress['byStatus']
  const segments = segmentStatuses.reduce((sum, status) => sum + byStatus[status], 0)
  const words = segmentStatuses.reduce((sum, status) => sum + total(`${status}_words`), 0)
  const done = byStatus.confirmed + byStatus.locked
  return {
    segments,
    words,
    wordsLeft: words - total('confirmed_words') - total('locked_words'),
    byStatus,
    done: shareOf(done, segments),
    translated: shareOf(done + byStatus.translated, segments),
  }
}

/** How many segments a reviewer sent back, by their translation. */
export function useReturned(projectId: string): ReadonlyMap<string, number> {
  const { data } = useQuery(
    tableQuery({
      key: ['versalo-returned', projectId],
      tables: ['versalo_segments', 'versalo_segment_comments', 'versalo_translations'],
      read: async (signal) => {
        const rows = await readAll<{ translation_id: string }>((from, to) =>
          supabase
            .from('versalo_segments')
            .select('id, translation_id, versalo_translations!inner(project_id)')
            .eq('versalo_translations.project_id', projectId)
            .in('review_status', ['rejected', 'changes_requested'])
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        )
        const counts = new Map<string, number>()
        for (const { translation_id: id } of rows) counts.set(id, (counts.get(id) ?? 0) + 1)
        return counts
      },
    }),
  )
  return data ?? none
}
const none: ReadonlyMap<string, number> = new Map()
