import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, refreshTables, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useNotation } from '#core/ui/notation.ts'
import { type JsonObject, readObject } from '#lib/read.ts'
import { type EquitySettings, type FeatureKey, normalizeEquitySettings } from './equitySettings.ts'
import {
  changedSettings,
  mergeSettings,
  normalizeSettingsPatch,
  readSettingsMeta,
} from './settingsChanges.ts'

type CompanyId = string | null | undefined

/** The stored object as it is; empty for a company that never saved any settings. */
const settingsOf = (companyId: CompanyId) =>
  tableQuery({
    key: ['sharewick-settings', companyId ?? null],
    tables: ['sharewick_settings'],
    enabled: Boolean(companyId),
    read: async () => {
      const [row] = await callDatabase('sharewick_read_settings', {
        p_company_ids: [companyId ?? ''],
      })
      return readObject(row?.settings)
    },
  })

// Saves go one after the other, so that of two quick choices the later one stays. The row is read
// again after the last: an answer from in between would take back what is still on its way.
let lastSave: Promise<unknown> = Promise.resolve()
let waiting = 0

async function saveInTurn(companyId: string, patch: JsonObject) {
  const args = { p_company_id: companyId, p_patch: patch as Json }
  const saving = lastSave.then(() => callDatabase('sharewick_merge_settings', args))
  lastSave = saving.catch(() => {})
  waiting += 1
  try {
    await saving
  } finally {
    waiting -= 1
    if (waiting === 0) void refreshTables(['sharewick_settings'])
  }
}

/**
 * Lays changes over what the database holds by then, so that those of others stay. `changesTo` tells
 * them from the settings as they are shown. Refused while nothing was loaded: the changes would be
 * told from defaults.
 */
function save(companyId: CompanyId, changesTo: (shown: JsonObject) => JsonObject, failure: string) {
  const { queryKey } = settingsOf(companyId)
  const loaded = queryClient.getQueryData(queryKey)
  let changes: JsonObject = {}
  return write<void>({
    run: async () => {
      if (!companyId) throw new Error('No company')
      if (!loaded) throw new Error('The settings have not been loaded yet. Try again in a moment.')
      if (Object.keys(changes).length > 0) await saveInTurn(companyId, changes)
    },
    changes: [],
    failure,
    expect: loaded && {
      key: queryKey,
      // By now earlier choices are shown, also those that are still on their way.
      update: (cached) => {
        const shown = readObject(cached)
        changes = changesTo(shown)
        return mergeSettings(shown, changes)
      },
    },
  })
}

export function useEquitySettings(companyId: CompanyId) {
  const { data, isLoading, error, refetch } = useQuery(settingsOf(companyId))
  const { locale, notation } = useNotation()
  return useMemo(() => {
    // Figures and days are written as the workspace has them, in each of its companies.
    const settings = { ...normalizeEquitySettings(data), locale, dateFormat: notation.date_format }
    const meta = readSettingsMeta(data)
    return {
      /** The defaults while loading and for a company that never saved any. */
      settings,
      /** What other features keep beside the settings, by their own keys. */
      meta,
      isLoading,
      /** Why there are none; settings that were read once stay good when a later look fails. */
      error: data ? null : error,
      refetch,
      isDemoCompany: 'demo' in meta,
      isFeatureEnabled: (feature: FeatureKey) => settings.features[feature] ?? false,
      /** A group in the patch replaces the whole group: start from the current one. */
      updateSettings: (patch: Partial<EquitySettings>) =>
        save(
          companyId,
          (shown) => changedSettings(normalizeEquitySettings(shown), normalizeSettingsPatch(patch)),
          "Couldn't save settings — your change was reverted",
        ),
      updateMeta: (patch: JsonObject) => save(companyId, () => patch, "Couldn't save settings"),
    }
  }, [companyId, data, isLoading, error, refetch, locale, notation])
}
