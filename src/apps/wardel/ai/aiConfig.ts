import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import {
  keptOverrides,
  type ModelConfig,
  noServices,
  type OfferedModel,
  type Services,
} from '#lib/ai/services.ts'
import { readObject } from '#lib/read.ts'

export interface AiConfig {
  modelConfig: ModelConfig
  providers: Services
  /** Those of the settings file. */
  models: Omit<OfferedModel, 'group'>[]
}

const configOf = (stored: unknown): ModelConfig => ({ appOverrides: {}, ...readObject(stored) })

export const aiConfig = tableQuery<AiConfig>({
  key: ['wardel-ai-config'],
  tables: ['app_settings'],
  read: async (signal) => {
    try {
      const answer = await callFunction('wardel-ai-config', { action: 'load' }, signal)
      return {
        modelConfig: configOf(answer.modelConfig),
        providers: (answer.providers as unknown as Services | undefined) ?? noServices,
        models: answer.models ?? [],
      }
    } catch (error) {
      if (signal.aborted) throw error
      // The choice of models is worth seeing without the services.
      console.error('Failed to load AI config:', error)
      const query = supabase.from('app_settings').select('value').eq('key', 'ai_model_config')
      const row = dataOf(await query.maybeSingle())
      return { modelConfig: configOf(row?.value), providers: noServices, models: [] }
    }
  },
})

export const saveAiConfig = ({ modelConfig, providers }: AiConfig) =>
  write({
    run: () =>
      callFunction('wardel-ai-config', {
        action: 'save',
        modelConfig: { ...modelConfig, appOverrides: keptOverrides(modelConfig.appOverrides) },
        providers,
      }),
    changes: ['app_settings'],
    success: 'AI model configuration saved',
    failure: 'Failed to save AI settings',
  })
