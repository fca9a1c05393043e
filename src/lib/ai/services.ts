/** The AI services that an administrator can connect, and the models that they offer. */

/** The apps that ask a model: each can have one of its own. */
export const aiApps = [
  'assistra',
  'dealwright',
  'deckora',
  'emblaro',
  'examora',
  'fiscora',
  'gridmere',
  'heraldo',
  'inkseal',
  'inquira',
  'jotwell',
  'juriva',
  'meet',
  'pactora',
  'postara',
  'proselo',
  'purselo',
  'scrivana',
  'sharewick',
  'slatewell',
  'suitery',
  'versalo',
  'workstep',
] as const
export type AiApp = (typeof aiApps)[number]

export interface ListedModel {
  id: string
  label: string
  /** In US dollars for a million tokens: sent, and received. */
  price: [input: number, output: number]
}

export interface ServiceKind {
  label: string
  /** Where it takes questions in the usual chat-completions form; some have an address for each customer. */
  address?: string
  models: ListedModel[]
}

export type NamedService = 'openai' | 'anthropic' | 'google' | 'bedrock' | 'azure_foundry'

const openai: ListedModel[] = [
  { id: 'gpt-5', label: 'GPT-5', price: [1.25, 10] },
  { id: 'gpt-5-mini', label: 'GPT-5 mini', price: [0.25, 2] },
  { id: 'gpt-5-nano', label: 'GPT-5 nano', price: [0.05, 0.4] },
  { id: 'gpt-4.1', label: 'GPT-4.1', price: [2, 8] },
  { id: 'gpt-4o-mini', label: 'GPT-4o mini', price: [0.15, 0.6] },
]

export const serviceKinds: Record<NamedService, ServiceKind> = {
  openai: { label: 'OpenAI', address: 'https://api.openai.com/v1', models: openai },
  anthropic: {
    label: 'Anthropic',
    address: 'https://api.anthropic.com/v1',
    models: [
      { id: 'claude-opus-4-5', label: 'Claude Opus 4.5', price: [5, 25] },
      { id: 'claude-sonnet-4-5', label: 'Claude Sonnet 4.5', price: [3, 15] },
      { id: 'claude-haiku-4-5', label: 'Claude Haiku 4.5', price: [1, 5] },
    ],
  },
  google: {
    label: 'Google',
    address: 'https://generativelanguage.googleapis.com/v1beta/openai',
    models: [
      // Long questions cost more, so the higher price counts.
      { id: 'gemini-2.5-pro', label: 'Gemini 2.5 Pro', price: [2.5, 15] },
      { id: 'gemini-2.5-flash', label: 'Gemini 2.5 Flash', price: [0.3, 2.5] },
      { id: 'gemini-2.5-flash-lite', label: 'Gemini 2.5 Flash-Lite', price: [0.1, 0.4] },
    ],
  },
  bedrock: {
    label: 'Amazon Bedrock',
    models: [
      { id: 'openai.gpt-oss-120b-1:0', label: 'gpt-oss 120B', price: [0.15, 0.6] },
      { id: 'openai.gpt-oss-20b-1:0', label: 'gpt-oss 20B', price: [0.07, 0.3] },
    ],
  },
  azure_foundry: { label: 'Azure AI Foundry', models: openai.slice(0, 4) },
}

/** What people call a model; behind a service its name begins with that service's. */
export function modelLabel(name: string): string {
  const id = /^ext:[^:]*:(.+)$/.exec(name)?.[1] ?? name
  const known = Object.values(serviceKinds).flatMap(({ models }) => models)
  return known.find((model) => model.id === id)?.label ?? id
}

export const namedServices = Object.keys(serviceKinds) as NamedService[]

/** A service as it was set up. Secrets are never read back: a mark stands where there is one. */
export interface ServiceSettings {
  enabled: boolean
  apiKey: string
  accessKeyId?: string
  secretAccessKey?: string
  /** Of Amazon Bedrock. */
  region?: string
  endpoint?: string
  deployments?: string[]
}

export interface CustomService {
  id: string
  name: string
  endpoint: string
  apiKey: string
  models: string[]
  enabled: boolean
}

export type Services = Record<NamedService, ServiceSettings> & { custom: CustomService[] }

export interface ModelConfig {
  /** By an app's id: the model that it uses in place of the usual one. */
  appOverrides: Record<string, string>
  /** The usual model; without one, the first that there is. */
  defaultModel?: string
  /** Where the price of a model is another one, for a million tokens. */
  prices?: Record<string, [input: number, output: number]>
  speech?: SpeechChoice
}

/** What writes down recordings: a model of a service, by the minute. */
export interface SpeechChoice {
  /** The service's id, or "own" for that of the settings file. */
  service: string
  model: string
  pricePerMinute: number
}

export const secretMark = '••••••••'
export const secretFields = ['apiKey', 'accessKeyId', 'secretAccessKey'] as const

const nothing: ServiceSettings = { enabled: false, apiKey: '' }
export const noServices: Services = {
  openai: nothing,
  anthropic: nothing,
  google: nothing,
  bedrock: { ...nothing, accessKeyId: '', secretAccessKey: '', region: 'us-east-1' },
  azure_foundry: { ...nothing, endpoint: '', deployments: [] },
  custom: [],
}

export function isUsable(id: NamedService, service: ServiceSettings): boolean {
  if (!service.enabled) return false
  if (id === 'bedrock') {
    return Boolean(service.apiKey || (service.accessKeyId && service.secretAccessKey))
  }
  return Boolean(service.apiKey && (id !== 'azure_foundry' || service.endpoint))
}

/** A model that can be chosen for an app. */
export interface OfferedModel {
  id: string
  label: string
  tier: string
  speed: string
  cost: string
  group: string
}

const outside = (service: string, id: string, label: string, group: string): OfferedModel => ({
  id: `ext:${service}:${id}`,
  label,
  tier: 'Ext',
  speed: '',
  cost: '',
  group,
})

/** Every model to choose from: the system's own first, then those of each service that can be used. */
export function offeredModels(
  own: readonly Omit<OfferedModel, 'group'>[],
  services: Services,
): OfferedModel[] {
  return [
    ...own.map((model) => ({ ...model, group: 'Orvane' })),
    ...namedServices.flatMap((id) => {
      const service = services[id]
      if (!isUsable(id, service)) return []
      const { label: group, models } = serviceKinds[id]
      const listed = models.map((model) =>
        outside(id, model.id, `${model.label} (${group})`, group),
      )
      if (id !== 'azure_foundry') return listed
      const deployed = (service.deployments ?? []).filter(
        (name) => name && !models.some((model) => model.id === name),
      )
      return [
        ...listed,
        ...deployed.map((name) => outside(id, name, `${name} (Azure AI Foundry)`, group)),
      ]
    }),
    ...services.custom
      .filter(({ enabled, endpoint }) => enabled && endpoint)
      .flatMap(({ id, name, models }) =>
        models
          .filter(Boolean)
          .map((model) => outside(id, model, `${model} (${name || 'Custom'})`, name || 'Custom')),
      ),
  ]
}

/** What is worth keeping of the choices: an app that uses the usual model needs no entry. */
export const keptOverrides = (overrides: Record<string, string>): Record<string, string> =>
  Object.fromEntries(Object.entries(overrides).filter(([, id]) => id && id !== 'default'))
