/*
 * Reads a workspace's connections from their table and its health figures from a database
 * function, and joins both in one hook. The two queries run independently, and both wait for a
 * workspace id.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readNumber, readObject } from '#lib/read.ts'

/**
 * The id may be missing at first. The query is disabled until it is there, so the empty text in
 * the filter is never sent by it.
 */
const connectionsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['dealwright-integrations', workspaceId ?? null],
    tables: ['dealwright_integration_connections'],
    enabled: Boolean(workspaceId),
    read: async (signal) =>
      dataOf(
        await supabase
          .from('dealwright_integration_connections')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .abortSignal(signal),
      ) ?? [],
  })

/**
 * These names are both the keys read from the database's answer and the keys of the type, so they
 * have to match the answer exactly.
 */
const figures = [
  'totalApiRequests',
  'recentApiRequests',
  'apiErrorRate',
  'webhookDeliveries',
  'webhookFailures',
  'activeApiKeys',
  'activeWebhooks',
] as const
export type IntegrationHealthStats = Record<(typeof figures)[number], number>

/** Counted by the database: members may not read keys and logs. */
const healthOf = (workspaceId: string | undefined) =>
  tableQuery<IntegrationHealthStats>({
    key: ['dealwright-integration-health', workspaceId ?? null],
    tables: ['dealwright_api_keys', 'dealwright_webhooks'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const stats = readObject(
        await callDatabase('dealwright_integration_health', { p_workspace_id: workspaceId ?? '' }),
      )
      // Takes just the listed figures and hands 0 as the fallback for each, so the result has all
      // seven keys even when the answer lacks some.
      return Object.fromEntries(
        figures.map((key) => [key, readNumber(stats[key], 0)]),
      ) as IntegrationHealthStats
    },
  })

/** The connections to other systems, and how they do. */
export function useDealwrightIntegrations(workspaceId: string | undefined) {
  const connections = useQuery(connectionsOf(workspaceId))
  // Repeated every 30 seconds, so the figures move while the screen is open.
  const health = useQuery({ ...healthOf(workspaceId), refetchInterval: 30_000 })
  // isLoading speaks for the connections alone; health is handed out as a whole query with its own
  // state.
  return { connections: connections.data ?? [], isLoading: connections.isLoading, health }
}
