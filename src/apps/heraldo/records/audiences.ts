/*
 * Gives access to everything about the readers of a workspace: subscribers, audiences, segments,
 * suppressions, imports and engagement rules. Plain lists are defined as records, while searching,
 * counting and adding to an audience are left to database functions. The queries wait for a
 * workspace id and carry it in their key, so two workspaces don't share a cached result. They also
 * name the tables they read, and the writes name those they change.
 */
import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Judged } from '../audiences/listFigures.ts'

export type Reader = Row<'heraldo_subscribers'>
export type Audience = Row<'heraldo_audiences'>
export type Segment = Row<'heraldo_segments'>
export type Suppression = Row<'heraldo_suppressions'>

/**
 * The column that ties a row to its workspace, the same for all the records below.
 */
const scope = 'workspace_id'

/**
 * Saving or removing a reader can also alter who is in an audience, so the audience tables are
 * named as changed along with this one. At most 500 are read here; useReaders goes through longer
 * lists page by page.
 */
export const readers = defineRecords({
  table: 'heraldo_subscribers',
  key: 'heraldo-subscribers',
  scope,
  order: [['created_at', 'desc']],
  atMost: 500,
  messages: {
    added: 'Subscriber added',
    updated: 'Subscriber saved',
    removed: 'Subscriber removed',
  },
  alsoChanges: ['heraldo_audience_subscribers', 'heraldo_audiences'],
})

export const audiences = defineRecords({
  table: 'heraldo_audiences',
  key: 'heraldo-audiences',
  scope,
  order: [['name', 'asc']],
  messages: { added: 'Audience created', updated: 'Audience saved', removed: 'Audience deleted' },
})

export const segments = defineRecords({
  table: 'heraldo_segments',
  key: 'heraldo-segments',
  scope,
  order: [['name', 'asc']],
  messages: { added: 'Segment created', updated: 'Segment updated', removed: 'Segment deleted' },
})

export const suppressions = defineRecords({
  table: 'heraldo_suppressions',
  key: 'heraldo-suppressions',
  scope,
  order: [['created_at', 'desc']],
  messages: { added: 'Suppression added', removed: 'Entry removed' },
})

/**
 * Has a message for removal alone, as the list of imports is where old entries are cleared away.
 */
export const importJobs = defineRecords({
  table: 'heraldo_import_jobs',
  key: 'heraldo-imports',
  scope,
  order: [['created_at', 'desc']],
  atMost: 100,
  messages: { removed: 'Import removed from the list' },
})

export const engagementRules = defineRecords({
  table: 'heraldo_engagement_rules',
  key: 'heraldo-engagement-rules',
  scope,
  order: [['created_at', 'desc']],
  messages: { added: 'Engagement rule created', updated: 'Rule updated', removed: 'Rule deleted' },
})

/**
 * Everything that tells one page from another. The whole object becomes part of the query key, so
 * a field added here separates cached pages without further work, but reaches the database only if
 * useReaders passes it on.
 */
export interface ReaderSearch {
  search: string
  audienceId?: string
  conditions?: object
  from: number
}

/**
 * Sent to the database as the size of a page. Whoever works out "from" has to count with the same
 * number.
 */
export const readersPerPage = 100

/** One page of a workspace's readers, found and counted by the database. */
export function useReaders(workspaceId: string | undefined, search: ReaderSearch) {
  // React Query compares keys by content, so a search object built anew on each render doesn't
  // cause another read as long as its values are the same.
  return useQuery({
    ...tableQuery({
      key: ['heraldo-subscribers', workspaceId ?? null, search],
      tables: ['heraldo_subscribers', 'heraldo_audience_subscribers'],
      enabled: Boolean(workspaceId),
      read: async () => {
        const found = await callDatabase('heraldo_find_readers', {
          p_workspace_id: workspaceId ?? '',
          p_search: search.search,
          p_audience_id: search.audienceId,
          p_conditions: search.conditions as never,
          p_from: search.from,
          p_most: readersPerPage,
        })
        // The total is read from the first row. With 2340 matches a page holds up to 100 readers
        // and a total of 2340, and a page without rows gives 0. The casts are not checked at run
        // time.
        return {
          readers: found.map(({ reader }) => reader as unknown as Reader),
          total: found[0]?.total ?? 0,
        }
      },
    }),
    // Keeps the previous page on the screen while the next one loads. Without it the data would be
    // undefined after each change of the search, and the list would flicker.
    placeholderData: (before) => before,
  })
}

export const addToAudience = (audience: Audience, ids: string[]) =>
  write({
    run: () =>
      callDatabase('heraldo_add_to_audience', {
        p_audience_id: audience.id,
        p_subscriber_ids: ids,
      }),
    changes: ['heraldo_audience_subscribers', 'heraldo_audiences'],
    // The count is what the database function returned, which need not be the number of ids passed
    // in. With double opt-in a count of 3 reads "3 asked to confirm", but 0 falls through to "0
    // added to" and the name, as nobody was asked.
    success: (count) =>
      audience.double_optin && count > 0
        ? `${count} asked to confirm`
        : `${count} added to ${audience.name}`,
  })

/** How many readers a workspace has, and how many of their addresses don't work. */
export const readerCountsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-reader-counts', workspaceId ?? null],
    tables: ['heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    // The function answers with a list of rows, and the counts stand in the first.
    read: async () =>
      (await callDatabase('heraldo_reader_counts', { p_workspace_id: workspaceId ?? '' }))[0],
  })

/** A list in groups of readers who are alike. */
export const listShapeOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-list-health', workspaceId ?? null],
    tables: ['heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    // The cast claims the shape of Judged without checking it, so a change to the database
    // function or to that type has to be matched by hand in the other.
    read: async () =>
      (await callDatabase('heraldo_list_shape', {
        p_workspace_id: workspaceId ?? '',
      })) as unknown as Judged[],
  })

/** How large the list was at the end of each of the last days, and who came and left on it. */
export const listDaysOf = (workspaceId: string | undefined, days: number) =>
  tableQuery({
    key: ['heraldo-subscriber-daily-stats', workspaceId ?? null, days],
    tables: ['heraldo_subscriber_daily_stats', 'heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    // The number of days is part of the key above, so 30 and 90 days are kept side by side.
    read: () =>
      callDatabase('heraldo_list_days', { p_workspace_id: workspaceId ?? '', p_days: days }),
  })
