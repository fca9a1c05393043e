/*
 * Checks the merge of two administrators' edits by building the configuration as it was opened, as
 * it was edited and as it stands by now, each differing in its custom services and overrides.
 */
import { expect, it } from 'vitest'
import { noServices } from '#lib/ai/services.ts'
import { type AiConfig, withEdits } from './aiConfig.ts'

const service = (id: string, endpoint = 'https://a.example') => ({
  id,
  name: id,
  endpoint,
  apiKey: '',
  models: ['small'],
  enabled: true,
})
const config = (custom: string[], overrides: Record<string, string> = {}): AiConfig => ({
  modelConfig: { appOverrides: overrides },
  providers: { ...noServices, custom: custom.map((id) => service(id)) },
  models: [],
})

it('keeps what another administrator has set up meanwhile', () => {
  const opened = config(['old', 'gone'], { jotwell: 'a' })
  const edited = config(['old', 'mine'], { jotwell: 'a', gridmere: 'b' })
  edited.providers.openai = { enabled: true, apiKey: 'key' }
  const latest = config(['old', 'gone', 'theirs'], { jotwell: 'c' })
  latest.providers.google = { enabled: true, apiKey: 'their key' }

  // The service gone was removed by the editor, so it goes although the latest still has it;
  // theirs was unknown on opening, so it stays. The override for jotwell was not edited, so the
  // newer c wins.
  const { modelConfig, providers } = withEdits(latest, opened, edited)
  expect(providers.custom.map(({ id }) => id)).toEqual(['old', 'theirs', 'mine'])
  expect([providers.openai.apiKey, providers.google.apiKey]).toEqual(['key', 'their key'])
  expect(modelConfig.appOverrides).toEqual({ jotwell: 'c', gridmere: 'b' })
})
