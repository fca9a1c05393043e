/*
 * Talks to the Pipedrive import at the backend and reads its progress. Actions go through
 * invokePipedriveSync, which repeats passing failures, while the status and log queries poll only
 * as long as an import is running. refreshImported then renews the tables that an import fills.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import type { AnswerOf, BodyOf } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { callAction } from './callAction.ts'

type PipedriveSync = 'dealwright-pipedrive-sync'
type Stats = Record<string, number | undefined>

/**
 * The workspace travels in the query string, with no body. It starts with & because it is appended
 * to an address that already has parameters.
 */
export const fetchPipedriveSyncStatus = (workspaceId: string) =>
  callAction('dealwright-pipedrive-sync', 'status', undefined, `&workspace_id=${workspaceId}`)

const pause = (time: number) => new Promise((done) => setTimeout(done, time))

/** Tried again where the server or the way to it failed; a refusal stays one. */
export async function invokePipedriveSync(
  action: 'connect' | 'start' | 'disconnect',
  body: BodyOf<PipedriveSync>,
  retries = 2,
): Promise<AnswerOf<PipedriveSync>> {
  // Has no end condition: it leaves by the return or the throw. With 2 retries there are up to
  // three calls, with waits of 1500 and 3000 ms between them, and the third failure is thrown.
  for (let attempt = 0; ; attempt += 1) {
    try {
      // The await is needed here, as a promise returned directly would reject outside this try and
      // never be repeated.
      return await callAction('dealwright-pipedrive-sync', action, body)
    } catch (error) {
      const isPassing = error instanceof BackendError && ['network', 'server'].includes(error.kind)
      if (!isPassing || attempt >= retries) throw error
      await pause((attempt + 1) * 1500)
    }
  }
}

const statusOf = (workspaceId: string) =>
  tableQuery({
    key: ['dealwright-pipedrive', workspaceId],
    tables: ['dealwright_pipedrive'],
    read: () => fetchPipedriveSyncStatus(workspaceId),
  })

/** How far the import is. It runs at the backend, also while nobody looks. */
export const usePipedriveStatus = (workspaceId: string) =>
  useQuery({
    ...statusOf(workspaceId),
    // Asks every 1.5 seconds while the status names a step, and stops once it is empty. Before the
    // first answer there is no data and so no polling.
    refetchInterval: ({ state }) => (state.data?.step ? 1500 : false),
  })

/**
 * Gives an empty object while the status is loading or has no stats, so a counter may be undefined
 * and its reader has to allow for that.
 */
export const statsOf = (status: { sync_stats?: unknown } | undefined): Stats =>
  (status?.sync_stats ?? {}) as Stats

/**
 * Ordered newest first before the limit, so that the limit cuts off the oldest entries.
 */
const logOf = (workspaceId: string) =>
  tableQuery({
    key: ['dealwright-import-log', workspaceId],
    tables: ['dealwright_import_log'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('dealwright_import_log')
          .select()
          .eq('workspace_id', workspaceId)
          .order('created_at', { ascending: false })
          .limit(100)
          .abortSignal(signal),
      ),
  })
/** The latest hundred records that the import touched. */
export const useImportLog = (workspaceId: string, isRunning: boolean) =>
  useQuery({ ...logOf(workspaceId), refetchInterval: isRunning ? 3000 : false })

/** What an import brings. */
export const refreshImported = () =>
  refreshTables([
    'dealwright_import_log',
    'dealwright_integration_connections',
    'dealwright_pipelines',
    'dealwright_stages',
    'dealwright_contacts',
    'dealwright_deals',
    'dealwright_activities',
  ])
