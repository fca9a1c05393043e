import {
  type CustomService,
  type NamedService,
  type ServiceSettings,
  serviceKinds,
} from '#lib/ai/services.ts'
import { isObject, readBoolean, readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

export interface Model {
  /** By which it is chosen and counted. */
  name: string
  /** In US dollars for one token. */
  inputPrice: number
  outputPrice: number
  /** Missing for those of the settings file. */
  service?: ModelService
}

/** How to reach a model that was set up in the console. */
export interface ModelService {
  address: string
  /** What the service itself calls the model. */
  model: string
  headers: Record<string, string>
  /** For a service that wants each request signed. */
  signing?: { keyId: string; secret: string; region: string }
}

/** What counts where no price is set, for a million tokens: nobody's budget may end without notice. */
const highPrice = { AI_INPUT_PRICE: 15, AI_OUTPUT_PRICE: 75 }

/** The models of the settings, with commas between them; their prices follow in the same order. */
export function ownModels(host: FunctionHost): Model[] {
  if (!host.env('AI_BASE_URL')) return []
  const entries = (name: string) => (host.env(name) ?? '').split(',').map((entry) => entry.trim())
  const priceOf = (name: keyof typeof highPrice, i: number) => {
    const price = entries(name)[i]
    const isSet = price && Number(price) >= 0
    return (isSet ? Number(price) : highPrice[name]) / 1_000_000
  }
  return entries('AI_MODEL').flatMap((name, i) =>
    name
      ? [
          {
            name,
            inputPrice: priceOf('AI_INPUT_PRICE', i),
            outputPrice: priceOf('AI_OUTPUT_PRICE', i),
          },
        ]
      : [],
  )
}

/** All models that are set up; the first is the one that an app uses unless somebody chose another. */
export async function modelsOf(host: FunctionHost, app = ''): Promise<Model[]> {
  const { services, config } = readObject(dataOf(await asService(host).rpc('ai_services')))
  const prices = readObject(readObject(config).prices)
  const models = [
    ...ownModels(host),
    ...readList(services).flatMap((service) => modelsBehind(readObject(service))),
  ].map((model) => {
    const [input, output] = readList(prices[model.name]).map(Number)
    return input! >= 0 && output! >= 0
      ? { ...model, inputPrice: input! / 1_000_000, outputPrice: output! / 1_000_000 }
      : model
  })
  const { appOverrides, defaultModel } = readObject(config)
  const chosen = [readObject(appOverrides)[app], defaultModel]
  const first = chosen.flatMap((name) => models.find((model) => model.name === name) ?? [])[0]
  return first ? [first, ...models.filter((model) => model !== first)] : models
}

type StoredService = Partial<ServiceSettings & CustomService> & { kind?: string }

/** The models of one service, if it can be used. */
export function modelsBehind(stored: Record<string, unknown>): Model[] {
  const { id = '', kind, apiKey = '' } = stored as StoredService
  const endpoint = readText(stored.endpoint, '').replace(/\/+$/, '')
  if (!readBoolean(stored.enabled, false)) return []
  const model = (name: string, service: Omit<ModelService, 'model'>, price?: [number, number]) => ({
    name: `ext:${id}:${name}`,
    inputPrice: (price?.[0] ?? highPrice.AI_INPUT_PRICE) / 1_000_000,
    outputPrice: (price?.[1] ?? highPrice.AI_OUTPUT_PRICE) / 1_000_000,
    service: { ...service, model: name },
  })
  const names = (list: unknown) =>
    readList(list).filter((name): name is string => typeof name === 'string' && name !== '')
  const bearer: Record<string, string> = apiKey ? { authorization: `Bearer ${apiKey}` } : {}
  if (kind === 'custom') {
    return endpoint
      ? names(stored.models).map((name) => model(name, { address: endpoint, headers: bearer }))
      : []
  }
  const known = serviceKinds[kind as NamedService]
  if (!isObject(known)) return []
  const all = (service: Omit<ModelService, 'model'>) =>
    known.models.map((each) => model(each.id, service, each.price))
  if (kind === 'azure_foundry') {
    if (!apiKey || !endpoint) return []
    const service = { address: `${endpoint}/openai/v1`, headers: { 'api-key': apiKey } }
    const own = names(stored.deployments).filter((name) => !known.models.some((m) => m.id === name))
    return [...all(service), ...own.map((name) => model(name, service))]
  }
  if (kind === 'bedrock') {
    const region = readText(stored.region, '').replace(/[^a-z\d-]/g, '') || 'us-east-1'
    const address = `https://bedrock-runtime.${region}.amazonaws.com/openai/v1`
    const keyId = readText(stored.accessKeyId, '')
    const secret = readText(stored.secretAccessKey, '')
    if (apiKey) return all({ address, headers: bearer })
    return keyId && secret ? all({ address, headers: {}, signing: { keyId, secret, region } }) : []
  }
  return apiKey && known.address ? all({ address: known.address, headers: bearer }) : []
}
