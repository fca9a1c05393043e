/*
 * Reads and saves the settings of a workspace and its exchange rates. Settings are stored as one
 * row for each key and put together into one object by `settingsOf`; the two ways to save them
 * also tell `write` how that cached object will look, under the same query key. Lists go through
 * `changeEntry`, one entry at a time, and single values through `saveSetting`. Rates are kept
 * apart: `ratesOf` gives those to reckon with, while `ownRates` and `saveOwnRates` handle the
 * workspace's own.
 */
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { Rates } from '#lib/deals/deal.ts'
import { type CrmSettings, usualSettings } from '#lib/deals/dealSettings.ts'
import { readDealSettings } from '#lib/deals/readDealSettings.ts'

export const settingsOf = (workspaceId: string) =>
  tableQuery<CrmSettings>({
    key: ['dealwright-settings', workspaceId],
    tables: ['dealwright_settings'],
    isKept: true,
    // Asks just for the keys that `usualSettings` has, so other rows of the table never reach the
    // reader. A workspace without rows is read from an empty list.
    read: async (signal) =>
      readDealSettings(
        dataOf(
          await supabase
            .from('dealwright_settings')
            .select('key, value')
            .eq('workspace_id', workspaceId)
            .in('key', Object.keys(usualSettings))
            .abortSignal(signal),
        ) ?? [],
      ),
  })

type EntryOf<List> = List extends readonly (infer Item)[] ? Item : never
/**
 * Maps each setting that isn't a list to `never`, which drops out of the union, so the names of
 * the lists are left.
 */
export type ListKey = {
  [Key in keyof CrmSettings]: CrmSettings[Key] extends readonly unknown[] ? Key : never
}[keyof CrmSettings]
export type Entry<Key extends ListKey> = EntryOf<CrmSettings[Key]>

/** What becomes of one entry: a new one has no former, a removed one no next. */
export interface EntryChange<Key extends ListKey> {
  former?: Entry<Key>
  next?: Entry<Key>
  /** Where it stands, which tells equal texts apart. */
  place?: number
}

/** Changes one entry of a list and leaves alone what colleagues do to the others. */
export const changeEntry = <Key extends ListKey>(
  workspaceId: string,
  key: Key,
  { former, next, place }: EntryChange<Key>,
  success?: string,
) =>
  write({
    // What is undefined isn't sent at all, and that is how the function can tell adding from
    // removing. The test is for undefined and not for falsy, so place 0 is sent too.
    run: () =>
      callDatabase('dealwright_change_entry', {
        p_workspace_id: workspaceId,
        p_key: key,
        ...(former !== undefined && { p_former: former as Json }),
        ...(next !== undefined && { p_entry: next as Json }),
        ...(place !== undefined && { p_place: place }),
      }),
    changes: ['dealwright_settings'],
    success,
    failure: 'Couldn’t save settings',
    expect: {
      key: settingsOf(workspaceId).queryKey,
      // Must come to the same result as the database function. In ['a', 'b', 'a'], former 'a' with
      // next 'c' and place 2 gives ['a', 'b', 'c']; without next the last 'a' goes; without former
      // 'c' is added at the end.
      update: (cached) => {
        const settings = (cached as CrmSettings | undefined) ?? usualSettings
        const list = settings[key] as readonly unknown[]
        // `indexOf` finds an object only if it is the very same one, and equal texts at the first
        // of them, so `place` goes first. Where nothing is found, -1 matches no entry and the list
        // keeps its content.
        const at = place ?? list.indexOf(former)
        const changed =
          former === undefined
            ? [...list, next]
            : next === undefined
              ? list.filter((_, i) => i !== at)
              : list.map((entry, i) => (i === at ? next : entry))
        return { ...settings, [key]: changed }
      },
    },
  })

/**
 * The type shuts out lists, since this replaces the whole value and would overwrite entries that
 * others changed meanwhile.
 */
export const saveSetting = <Key extends Exclude<keyof CrmSettings, ListKey>>(
  workspaceId: string,
  key: Key,
  value: CrmSettings[Key],
) =>
  write({
    run: async () => {
      dataOf(
        await supabase
          .from('dealwright_settings')
          .upsert(
            { workspace_id: workspaceId, key, value: value as unknown as Json },
            { onConflict: 'workspace_id,key' },
          ),
      )
    },
    changes: ['dealwright_settings'],
    failure: 'Couldn’t save settings — your change was reverted',
    expect: {
      key: settingsOf(workspaceId).queryKey,
      update: (cached) => ({ ...(cached as CrmSettings), [key]: value }),
    },
  })

/** What one unit of each currency is worth today in that of the sums. */
export const ratesOf = (workspaceId: string) =>
  tableQuery<Rates>({
    key: ['dealwright-rates-into', workspaceId],
    tables: ['dealwright_exchange_rates', 'dealwright_settings'],
    isKept: true,
    staleTime: 5 * 60_000,
    read: async (signal) => {
      const rates = dataOf(
        await supabase.rpc('dealwright_rates', { p_workspace_id: workspaceId }).abortSignal(signal),
      )
      // The base currency is taken from the first row. Without rows it is an empty text and there
      // are no rates.
      return {
        into: rates?.[0]?.base ?? '',
        of: Object.fromEntries((rates ?? []).map(({ currency, rate }) => [currency, Number(rate)])),
      }
    },
  })

/** Those that the workspace set itself. */
export const ownRates = (workspaceId: string, base: string) =>
  tableQuery<Record<string, number>>({
    key: ['dealwright-own-rates', workspaceId, base],
    tables: ['dealwright_exchange_rates'],
    // Only rates into `base` are read. As `base` is part of the key, another currency has its own
    // cached answer.
    read: async (signal) => {
      const rows = dataOf(
        await supabase
          .from('dealwright_exchange_rates')
          .select('from_currency, rate')
          .eq('workspace_id', workspaceId)
          .eq('to_currency', base)
          .abortSignal(signal),
      )
      return Object.fromEntries((rows ?? []).map((row) => [row.from_currency, Number(row.rate)]))
    },
  })

/** An empty rate gives way to that of the day. */
export const saveOwnRates = (
  workspaceId: string,
  base: string,
  rates: Readonly<Record<string, string>>,
) =>
  write({
    // With { USD: '1.1', GBP: '' } the rate for USD is stored and the row for GBP is deleted.
    // Currencies that aren't in `rates` are left alone.
    run: async () => {
      const codes = Object.keys(rates)
      const table = supabase.from('dealwright_exchange_rates')
      // Used for both the new rows and the deletion, which it limits to this workspace and this
      // base.
      const pair = { workspace_id: workspaceId, to_currency: base }
      // Empty texts are sorted out before the conversion, because `Number('')` is 0 and would be
      // stored as a rate.
      const kept = codes.filter((code) => rates[code] !== '')
      const rows = kept.map((code) => ({ ...pair, from_currency: code, rate: Number(rates[code]) }))
      const onConflict = 'workspace_id,from_currency,to_currency'
      if (rows.length) dataOf(await table.upsert(rows, { onConflict }))
      const gone = codes.filter((code) => !kept.includes(code))
      if (gone.length) dataOf(await table.delete().match(pair).in('from_currency', gone))
    },
    changes: ['dealwright_exchange_rates'],
  })
