/*
 * Loads the AI configuration and saves edits to it without undoing what others saved in the
 * meantime. A save reads the configuration again, lays over it just the differences between the
 * opened and the edited copy, and sends the whole result back. The opened copy must therefore be
 * kept unchanged while somebody edits.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import {
  type CustomService,
  keptOverrides,
  type ModelConfig,
  noServices,
  type OfferedModel,
  type Services,
} from '#lib/ai/services.ts'
import { changesOf } from '#lib/changes.ts'
import { readObject } from '#lib/read.ts'

export interface AiConfig {
  modelConfig: ModelConfig
  providers: Services
  /** Those of the settings file. */
  models: Omit<OfferedModel, 'group'>[]
}

/**
 * The empty overrides come first, so stored ones replace them and a missing value still gives an
 * object that can be read by app.
 */
const configOf = (stored: unknown): ModelConfig => ({ appOverrides: {}, ...readObject(stored) })

async function loadConfig(signal?: AbortSignal): Promise<AiConfig> {
  const answer = await callFunction('wardel-ai-config', { action: 'load' }, signal)
  return {
    modelConfig: configOf(answer.modelConfig),
    providers: (answer.providers as unknown as Services | undefined) ?? noServices,
    models: answer.models ?? [],
  }
}

export const aiConfig = tableQuery<AiConfig>({
  key: ['wardel-ai-config'],
  tables: ['app_settings'],
  read: async (signal) => {
    try {
      return await loadConfig(signal)
    } catch (error) {
      // A cancelled read is no failure, so it must neither be logged nor set off the second read.
      if (signal.aborted) throw error
      // The choice of models is worth seeing without the services.
      console.error('Failed to load AI config:', error)
      // Having no row is fine here: maybeSingle gives null for it, and configOf turns that into
      // empty overrides.
      const query = supabase.from('app_settings').select('value').eq('key', 'ai_model_config')
      const row = dataOf(await query.maybeSingle())
      return { modelConfig: configOf(row?.value), providers: noServices, models: [] }
    }
  },
})

const byId = (services: readonly CustomService[]): Record<string, CustomService> =>
  Object.fromEntries(services.map((service) => [service.id, service]))

/** What somebody changed since they opened the configuration, laid over the one that stands by now. */
export function withEdits(latest: AiConfig, opened: AiConfig, edited: AiConfig): AiConfig {
  // Starts from the latest version of one part and puts the editor's own changes on top, so a
  // field both changed ends with the editor's value.
  const over = <Part extends object>(part: (config: AiConfig) => Part): Part => ({
    ...part(latest),
    ...changesOf(part(opened), part(edited)),
  })
  const [before, after] = [byId(opened.providers.custom), byId(edited.providers.custom)]
  const custom = over(({ providers }) => byId(providers.custom))
  // The nested objects are merged on their own, after the spread, because the spread would replace
  // each of them whole. Custom services need the filter as well: one that was there on opening and
  // is missing from the edit was removed, while one unknown on opening was added by somebody else
  // and stays.
  return {
    ...latest,
    modelConfig: {
      ...over(({ modelConfig }) => modelConfig),
      appOverrides: over(({ modelConfig }) => modelConfig.appOverrides),
      prices: over(({ modelConfig }) => modelConfig.prices ?? {}),
    },
    providers: {
      ...over(({ providers }) => providers),
      custom: Object.values(custom).filter(({ id }) => id in after || !(id in before)),
    },
  }
}

/** Saves what was changed, and leaves alone what another administrator, or a failed reading, didn't show. */
export const saveAiConfig = (opened: AiConfig, edited: AiConfig) =>
  write({
    // Uses the plain load, without the fallback to empty services, so a failed read stops the save
    // before anything is sent.
    run: async () => {
      const { modelConfig, providers } = withEdits(await loadConfig(), opened, edited)
      const appOverrides = keptOverrides(modelConfig.appOverrides)
      await callFunction('wardel-ai-config', {
        action: 'save',
        modelConfig: { ...modelConfig, appOverrides },
        providers,
      })
    },
    changes: ['app_settings'],
    success: 'AI model configuration saved',
    failure: 'Failed to save AI settings',
  })
