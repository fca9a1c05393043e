/*
 * Describes the figures of a workspace and builds the query that fetches all of them with one call
 * to the database.
 */
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

export interface Analytics {
  /**
   * `VersaloAnalytics` also reads the five counts by status through names put together at run
   * time, so renaming one means changing the status values too.
   */
  overview: Record<
    | 'totalProjects'
    | 'totalFiles'
    | 'totalSegments'
    | 'totalWords'
    | 'totalTMEntries'
    | 'totalGlossaryTerms'
    | 'completionRate'
    | 'untranslatedSegments'
    | 'draftSegments'
    | 'translatedSegments'
    | 'confirmedSegments'
    | 'lockedSegments',
    number
  >
  projectAnalytics: {
    id: string
    name: string
    status: string
    totalSegments: number
    totalWords: number
    completionRate: number
  }[]
  languagePairStats: {
    source: string
    target: string
    segmentCount: number
    confirmedCount: number
  }[]
  /**
   * Oldest day first, as the chart takes its days from the end.
   */
  dailyActivity: { date: string; confirmed: number; translated: number; tmAdded: number }[]
}

export const analyticsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['versalo-figures', workspaceId ?? null],
    tables: [
      'versalo_projects',
      'versalo_translations',
      'versalo_translation_memory',
      'versalo_glossary_terms',
    ],
    enabled: Boolean(workspaceId),
    // The cast checks nothing at run time: the database function must return just this shape. The
    // workspace is there, as `enabled` holds the query back without one.
    read: async () =>
      (await callDatabase('versalo_figures', {
        p_workspace_id: workspaceId!,
      })) as unknown as Analytics,
  })
