/*
 * Provides the fields that templates can use, in two ways. The records are for managing the fields
 * of a workspace, while the hook gathers those that apply to one template and turns them into a
 * registry for filling it. The hook keeps the rows live and relies on the order of the query, in
 * which later rows win.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { readRegistry } from '#lib/templates/fillTemplate.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'

export type StoredVariable = Row<'patternly_variables_registry'>

export const variables = defineRecords({
  table: 'patternly_variables_registry',
  key: 'patternly-variables',
  scope: 'workspace_id',
  order: [
    ['category', 'asc'],
    ['key', 'asc'],
  ],
  messages: { added: 'Field added', updated: 'Field saved', removed: 'Field deleted' },
})

/**
 * One array for all renders. A new [] each time would count as changed data and make useMemo build
 * the registry again on every render until the rows arrive.
 */
const none: StoredVariable[] = []

const variableRegistry = (workspaceId: string | undefined, templateId: string | undefined) =>
  tableQuery<StoredVariable[]>({
    key: ['patternly-variable-registry', workspaceId ?? null, templateId ?? null],
    tables: ['patternly_variables_registry'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const rows = supabase
        .from('patternly_variables_registry')
        .select()
        .match({ workspace_id: workspaceId, is_active: true })
      // For a template t1 this takes fields with no template and those of t1. Without a template,
      // only the shared ones are read, and fields of single templates stay out.
      const scope = templateId
        ? `template_id.is.null,template_id.eq.${templateId}`
        : 'template_id.is.null'
      // The template's own ones come last, and replace others of the same key.
      return (
        dataOf(
          await rows
            .or(scope)
            .order('template_id', { nullsFirst: true })
            .order('category')
            .order('key')
            .limit(1000),
        ) ?? []
      )
    },
  })

/** Every field that a template may use: the product's, the workspace's and its own. */
export function useVariableRegistry(templateId?: string, workspaceId?: string): VariableRegistry {
  // Limited to the rows of this workspace, as the query is.
  useLiveRows(['patternly_variables_registry'], 'workspace_id', workspaceId)
  const { data = none } = useQuery(variableRegistry(workspaceId, templateId))
  return useMemo(() => readRegistry(data), [data])
}
