import { z } from 'zod'
import { keptOverrides, noServices, secretFields, secretMark } from '#lib/ai/services.ts'
import type { Json } from '#lib/database.generated.ts'
import { readFilled, readList, readObject, readText } from '#lib/read.ts'
import { modelsBehind, ownModels } from '../_shared/ai/models.ts'
import { askService } from '../_shared/ai/service.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { superAdmin } from '../_shared/rights/superAdmin.ts'

const text = z.string().trim().max(2000)
const names = z.array(text).max(100)
const service = z.object({
  enabled: z.boolean(),
  apiKey: text,
  accessKeyId: text.optional(),
  secretAccessKey: text.optional(),
  region: text.optional(),
  endpoint: text.optional(),
  deployments: names.optional(),
})
const providers = z.object({
  openai: service,
  anthropic: service,
  google: service,
  bedrock: service,
  azure_foundry: service,
  custom: z
    .array(
      z.object({
        id: z.string().regex(/^[\w-]{1,50}$/),
        name: text,
        endpoint: text,
        apiKey: text,
        models: names,
        enabled: z.boolean(),
      }),
    )
    .max(20),
})
const modelConfig = z.object({
  appOverrides: z.record(z.string(), z.string()),
  defaultModel: z.string().optional(),
  prices: z
    .record(z.string(), z.tuple([z.number().nonnegative(), z.number().nonnegative()]))
    .optional(),
  speech: z
    .object({ service: text, model: text, pricePerMinute: z.number().nonnegative() })
    .optional(),
})

export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('load') }),
  z.object({ action: z.literal('save'), modelConfig, providers }),
  z.object({ action: z.literal('test'), provider: z.string() }),
])

/** Which AI services there are and who uses which model. Keys come in and never go out again. */
export default async function wardelAiConfig(request: Request, host: FunctionHost) {
  const { user } = await superAdmin(request, host)
  const asked = await readBody(request, body)
  const db = asService(host)

  if (asked.action === 'save') {
    const { custom, ...named } = asked.providers
    const { error } = await db.rpc('save_ai_services', {
      p_admin_id: user.id,
      p_services: [
        ...Object.entries(named).map(([id, settings]) => storedForm(id, id, settings)),
        ...custom.map(({ id, ...settings }) => storedForm(id, 'custom', settings)),
      ],
      p_config: {
        ...asked.modelConfig,
        appOverrides: keptOverrides(asked.modelConfig.appOverrides),
      },
    })
    if (error) throw databaseRefusal(error)
    return reply({ ok: true })
  }

  const { services, config } = readObject(dataOf(await db.rpc('ai_services')))
  const stored = readList(services).map(readObject)
  if (asked.action === 'test') {
    const chosen = stored.find(({ id }) => id === asked.provider)
    const [model] = modelsBehind({ ...chosen, enabled: true })
    if (!model) return reply({ ok: false, error: 'Save its key and address first.' })
    const start = Date.now()
    const problem = await askService(host, model)
    return problem
      ? reply({ ok: false, error: problem })
      : reply({ ok: true, latencyMs: Date.now() - start })
  }

  const shown = (id: string) => {
    const found = stored.find((each) => each.id === id)
    return found && withoutSecrets(found)
  }
  return reply({
    modelConfig: config as Json,
    providers: {
      ...Object.fromEntries(
        Object.entries(noServices).map(([id, usual]) => [id, { ...usual, ...shown(id) }]),
      ),
      custom: stored.filter(({ kind }) => kind === 'custom').map(withoutSecrets),
    } as Json,
    models: ownModels(host).map(({ name, inputPrice, outputPrice }) => ({
      id: name,
      label: name,
      tier: 'Own',
      speed: '',
      cost: `$${(inputPrice * 1_000_000).toFixed(2)} / $${(outputPrice * 1_000_000).toFixed(2)}`,
    })),
  })
}

/** Secrets apart from the rest. One that comes back as its mark isn't given, and stays as it is. */
function storedForm(id: string, kind: string, settings: Record<string, Json | undefined>) {
  const secrets = secretFields.flatMap((field) => {
    const value = settings[field]
    return value === undefined || value === secretMark ? [] : [[field, value || null] as const]
  })
  const rest = Object.entries(settings).filter(([field]) => !secretFields.includes(field as never))
  return { id, kind, settings: Object.fromEntries(rest), secrets: Object.fromEntries(secrets) }
}

const withoutSecrets = (service: Record<string, unknown>) => ({
  apiKey: '',
  ...service,
  ...Object.fromEntries(
    secretFields.flatMap((field) => (readFilled(service[field]) ? [[field, secretMark]] : [])),
  ),
  name: readText(service.name, ''),
})
