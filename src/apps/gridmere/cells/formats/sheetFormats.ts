import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import {
  type ConditionalFormatRule,
  newFormatRule,
  readFormatRule,
} from '#lib/databases/conditionalFormats.ts'
import { sameCell } from '#lib/databases/mergeCell.ts'
import type { SheetHistory } from '../../workbook/sheetHistory.ts'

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

type RuleChange = Partial<Pick<ConditionalFormatRule, 'enabled' | 'config'>>

const pick = (rule: ConditionalFormatRule | undefined, keys: RuleChange): RuleChange =>
  Object.fromEntries(Object.keys(keys).map((key) => [key, rule?.[key as keyof RuleChange]]))

/** The rules by which a tab's cells light up, kept with the tab for everyone who sees it. */
export function useConditionalFormatRules(
  databaseId: string | undefined,
  { pushAction, forgetAction }: Partial<Pick<SheetHistory, 'pushAction' | 'forgetAction'>> = {},
) {
  const query = useQuery(sheetFormats(databaseId))
  useLiveRows(['gridmere_formats'], 'database_id', databaseId)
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
    const held = () => queryClient.getQueryData(key) ?? none
    const store = (rules: Rules) =>
      change(
        (all) => inOrder([...all, ...rules].sort((one, two) => one.priority - two.priority)),
        async () => {
          const rows = rules.map(({ propertyId, ...rule }) => ({
            ...rule,
            property_id: propertyId,
            database_id: databaseId,
          }))
          dataOf(await supabase.from('gridmere_formats').insert(rows as never))
        },
      )
    const remove = (ids: readonly string[]) =>
      change(
        (all) => inOrder(all.filter(({ id }) => !ids.includes(id))),
        () => callDatabase('delete_sheet_formats', { p_database_id: databaseId!, p_ids: [...ids] }),
      )
    const order = (ids: readonly string[]) =>
      change(
        (all) => inOrder(ids.flatMap((id) => all.find((rule) => rule.id === id) ?? [])),
        () => callDatabase('order_sheet_formats', { p_database_id: databaseId!, p_ids: [...ids] }),
      )
    const update = (id: string, changes: RuleChange) =>
      change(
        (all) =>
          all.map((rule) =>
            rule.id === id ? ({ ...rule, ...changes } as ConditionalFormatRule) : rule,
          ),
        async () => {
          const changed = supabase.from('gridmere_formats').update(changes as never)
          return dataOf(await changed.eq('id', id).select('id').single())
        },
      )

    /** Letters typed into one setting are one step. */
    let typing: { step: string; id: string; before: RuleChange; until: number } | undefined
    const note = (description: string, undo: () => unknown, redo: () => unknown) => {
      typing = undefined
      return pushAction?.({ type: 'formats', description, undo, redo }) ?? ''
    }

    const deleteRules = (ids: readonly string[]) => {
      if (!databaseId) return Promise.resolve(undefined)
      const gone = held().filter(({ id }) => ids.includes(id))
      note(
        'Delete format',
        () => void store(gone),
        () => void remove(ids),
      )
      return remove(ids)
    }
    return {
      updateRule(id: string, changes: RuleChange) {
        const rule = held().find((each) => each.id === id)
        const last = typing?.id === id && typing.until > Date.now() ? typing : undefined
        const before = { ...pick(rule, changes), ...last?.before }
        if (last) forgetAction?.(last.step)
        /** Somebody else may have given it other settings since. */
        const swap = (from: RuleChange, to: RuleChange) => {
          const now = held().find((each) => each.id === id)
          const keys = Object.keys(from) as (keyof RuleChange)[]
          if (now && keys.every((key) => sameCell(now[key], from[key]))) void update(id, to)
          else
            toast.info('Somebody changed this format since', { description: 'It stays as it is.' })
        }
        const after = { ...(last && pick(rule, last.before)), ...changes }
        const step = note(
          'Change format',
          () => swap(after, before),
          () => swap(before, after),
        )
        typing = { step, id, before, until: Date.now() + 2000 }
        return update(id, changes)
      },
      deleteRule: (id: string) => deleteRules([id]),
      deleteRules,
      reorderRules(ids: readonly string[]) {
        if (!databaseId) return Promise.resolve(undefined)
        const before = held().map(({ id }) => id)
        note(
          'Move format',
          () => void order(before),
          () => void order(ids),
        )
        return order(ids)
      },
      addRule(propertyId: string, type: ConditionalFormatRule['type'], priority: number) {
        if (!databaseId) return undefined
        const rule = newFormatRule(propertyId, type, priority)
        note(
          'Add format',
          () => void remove([rule.id]),
          () => void store([rule]),
        )
        void store([rule])
        return rule
      },
    }
  }, [databaseId, pushAction, forgetAction])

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
