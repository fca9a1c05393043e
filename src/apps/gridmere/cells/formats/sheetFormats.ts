import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import {
  type ConditionalFormatRule,
  newFormatRule,
  readFormatRule,
} from '#lib/databases/conditionalFormats.ts'

type Rules = readonly ConditionalFormatRule[]

const none: Rules = []

/** A tab's rules, the first that applies first. */
export const sheetFormats = (databaseId: string | undefined) =>
  tableQuery<Rules>({
    key: ['gridmere-formats', databaseId ?? null],
    tables: ['gridmere_formats'],
    enabled: Boolean(databaseId),
    staleTime: 60_000,
    read: async (signal) => {
      const found = await supabase
        .from('gridmere_formats')
        .select('id, property_id, type, priority, enabled, config')
        .eq('database_id', databaseId!)
        .order('priority')
        .order('id')
        .abortSignal(signal)
      return (dataOf(found) ?? []).map(({ property_id, type, ...rule }) =>
        readFormatRule({
          ...rule,
          type: type as ConditionalFormatRule['type'],
          propertyId: property_id,
        }),
      )
    },
  })

const inOrder = (rules: Rules): Rules => rules.map((rule, priority) => ({ ...rule, priority }))

/** The rules by which a tab's cells light up, kept with the tab for everyone who sees it. */
export function useConditionalFormatRules(databaseId: string | undefined) {
  const query = useQuery(sheetFormats(databaseId))
  useLiveRows('gridmere-formats-', ['gridmere_formats'], 'database_id', databaseId)
  const rules = query.data ?? none

  const actions = useMemo(() => {
    const key = sheetFormats(databaseId).queryKey
    // One after the other: of two quick changes the later one has to be the last.
    let last: Promise<unknown> = Promise.resolve()
    const change = (update: (held: Rules) => Rules, run: () => Promise<unknown>) =>
      write({
        run: () => {
          last = last.then(run, run)
          return last
        },
        changes: ['gridmere_formats'],
        failure: 'The format was not saved',
        expect: { key, update: (held) => update((held as Rules | undefined) ?? none) },
      })
    const deleteRules = (ids: readonly string[]) => {
      if (!databaseId) return Promise.resolve(undefined)
      return change(
        (held) => inOrder(held.filter(({ id }) => !ids.includes(id))),
        () => callDatabase('delete_sheet_formats', { p_database_id: databaseId, p_ids: [...ids] }),
      )
    }
    return {
      updateRule: (
        id: string,
        changes: Partial<Pick<ConditionalFormatRule, 'enabled' | 'config'>>,
      ) =>
        change(
          (held) =>
            held.map((rule) =>
              rule.id === id ? ({ ...rule, ...changes } as ConditionalFormatRule) : rule,
            ),
          async () => {
            const changed = supabase.from('gridmere_formats').update(changes as never)
            return dataOf(await changed.eq('id', id).select('id').single())
          },
        ),
      deleteRule: (id: string) => deleteRules([id]),
      deleteRules,
      reorderRules(ids: readonly string[]) {
        if (!databaseId) return Promise.resolve(undefined)
        return change(
          (held) => inOrder(ids.flatMap((id) => held.find((rule) => rule.id === id) ?? [])),
          () => callDatabase('order_sheet_formats', { p_database_id: databaseId, p_ids: [...ids] }),
        )
      },
      addRule(propertyId: string, type: ConditionalFormatRule['type'], priority: number) {
        if (!databaseId) return undefined
        const rule = newFormatRule(propertyId, type, priority)
        const { propertyId: property_id, ...values } = rule
        void change(
          (held) => [...held, rule],
          async () => {
            const row = { ...values, property_id, database_id: databaseId }
            return dataOf(
              await supabase
                .from('gridmere_formats')
                .insert(row as never)
                .select('id')
                .single(),
            )
          },
        )
        return rule
      },
    }
  }, [databaseId])

  return {
    rules,
    query: { data: query.data, error: query.error, refetch: query.refetch },
    ...actions,
    addRule: (propertyId: string, type: ConditionalFormatRule['type']) =>
      actions.addRule(propertyId, type, rules.length),
    getRulesForProperty: (propertyId: string) =>
      rules.filter((rule) => rule.propertyId === propertyId),
    clearAllRules: () => actions.deleteRules(rules.map(({ id }) => id)),
  }
}
