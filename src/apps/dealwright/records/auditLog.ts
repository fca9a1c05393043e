/*
 * Reads a workspace's audit log and adds to it. Reading goes straight to the table, while
 * logAction goes through a database function. Both name the same table, one as what it reads and
 * the other as what it changes.
 */
import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { readObject } from '#lib/read.ts'

export interface AuditLogEntry {
  id: string
  /**
   * Null where the row names no user, so a reader needs a fallback for the name.
   */
  userId: string | null
  action: string
  entityType: string
  entityId: string | null
  entityTitle: string | null
  details: Record<string, unknown>
  createdAt: string
}

/** The newest hundred things that people did. */
export const auditLogOf = (workspaceId: string | undefined) =>
  tableQuery<AuditLogEntry[]>({
    key: ['dealwright-audit-log', workspaceId ?? null],
    tables: ['dealwright_audit_log'],
    enabled: Boolean(workspaceId),
    staleTime: 30_000,
    // Runs only with a workspace id, so the empty string below merely satisfies the types.
    read: async (signal) => {
      const rows = dataOf(
        await supabase
          .from('dealwright_audit_log')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .limit(100)
          .abortSignal(signal),
      )
      // Gives the columns the names used on the page. The details are free JSON, so they pass
      // through readObject before anyone looks up a key.
      return (rows ?? []).map((row) => ({
        id: row.id,
        userId: row.user_id,
        action: row.action,
        entityType: row.entity_type,
        entityId: row.entity_id,
        entityTitle: row.entity_title,
        details: readObject(row.details),
        createdAt: row.created_at,
      }))
    },
  })

export const useDealwrightAuditLog = (workspaceId: string | undefined) =>
  useQuery(auditLogOf(workspaceId))

/** Notes what the page alone knows of; the database notes everything else by itself. */
export const logAction = (
  workspaceId: string,
  action: 'exported' | 'imported',
  entityType: string,
  entityTitle = '',
  details: Record<string, Json> = {},
) =>
  write({
    // Without a title or details, an empty string and an empty object are sent.
    run: () =>
      callDatabase('dealwright_log_action', {
        p_workspace_id: workspaceId,
        p_action: action,
        p_entity_type: entityType,
        p_entity_title: entityTitle,
        p_details: details,
      }),
    changes: ['dealwright_audit_log'],
    failure: false,
  })
