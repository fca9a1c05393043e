import { expect, it } from 'vitest'
import { keptOverrides, noServices, offeredModels, type Services } from './services.ts'

const idsOf = (services: Partial<Services>) =>
  offeredModels([], { ...noServices, ...services }).map(({ id }) => id)

it('offers the models of those services that can be used, each once', () => {
  const key = { enabled: true, apiKey: 'k' }
  expect(idsOf({ openai: { enabled: true, apiKey: '' } })).toEqual([])
  expect(idsOf({ bedrock: { enabled: true, apiKey: '', accessKeyId: 'a' } })).toEqual([])
  expect(
    idsOf({ bedrock: { enabled: true, apiKey: '', accessKeyId: 'a', secretAccessKey: 's' } }),
  ).not.toEqual([])
  const azure = idsOf({
    azure_foundry: { ...key, endpoint: 'https://x.example', deployments: ['gpt-5', '', 'ours'] },
  })
  expect(azure.filter((id) => id.endsWith(':gpt-5'))).toHaveLength(1)
  expect(azure.at(-1)).toBe('ext:azure_foundry:ours')
  const custom = {
    id: 'c1',
    name: '',
    endpoint: 'https://y.example',
    apiKey: '',
    models: ['m', ''],
  }
  const models = offeredModels([], {
    ...noServices,
    custom: [
      { ...custom, enabled: true },
      { ...custom, id: 'c2', endpoint: '', enabled: true },
    ],
  })
  expect(models).toMatchObject([{ id: 'ext:c1:m', label: 'm (Custom)', group: 'Custom' }])
  expect(keptOverrides({ a: 'default', b: '', c: 'x' })).toEqual({ c: 'x' })
})
