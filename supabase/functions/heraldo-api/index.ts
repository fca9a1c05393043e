import { z } from 'zod'
import { currencyDigits } from '#lib/currency.ts'
import type { Json } from '#lib/database.generated.ts'
import { restBodies } from '#lib/marketing/restBodies.ts'
import { restEndpoints, scopeOf } from '#lib/marketing/restEndpoints.ts'
import { readObject } from '#lib/read.ts'
import { asService, type Client } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { ignoredFields } from '../_shared/ignoredFields.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { jsonOf, readSent } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireApiKey } from '../_shared/rights/apiKey.ts'

/** Marketing for programs with a key. `restEndpoints` lists what there is. */
export default openToOutsiders(async (request, host) => {
  const url = new URL(request.url)
  const path = url.pathname.split('/heraldo-api')[1] ?? ''
  const route = restEndpoints.find(
    ({ method, path: known }) => method === request.method && idIn(known, path) !== undefined,
  )
  if (!route)
    throw new Refusal(
      404,
      'not_found',
      'There is no such address. Heraldo lists them under Integrations.',
    )
  const { workspaceId } = await requireApiKey(request, host, 'heraldo', scopeOf(route))
  const id = idIn(route.path, path) ?? ''
  if (id && !z.uuid().safeParse(id).success) throw gone()
  const sent = request.method === 'GET' ? undefined : await jsonOf(request)
  let ignored: string[] = []
  const read: Call['read'] = (schema) => {
    const body = readSent(sent, schema)
    ignored = ignoredFields(sent, body)
    return body
  }
  const call = { db: asService(host), workspaceId, id, url, sent, read }
  const answer = await answers[`${route.method} ${route.path}`]?.(call)
  return reply(
    { ...readObject(answer), ...(ignored.length && { ignored }) },
    { status: request.method === 'POST' ? 201 : 200 },
  )
})

interface Call {
  db: Client
  workspaceId: string
  id: string
  url: URL
  sent: unknown
  /** What was sent, checked. The answer names what it holds beyond that. */
  read: <T>(schema: z.ZodType<T>) => T
}

const gone = () => new Refusal(404, 'not_found', 'There is no such record in this workspace.')

/** The id that a path has where the known one says ":id"; an empty text for a path without one. */
function idIn(known: string, path: string): string | undefined {
  const [parts, wanted] = [path.split('/'), known.split('/')]
  const fits =
    parts.length === wanted.length && wanted.every((part, i) => part === ':id' || part === parts[i])
  return fits ? (parts[wanted.indexOf(':id')] ?? '') : undefined
}

/** The database's answer, or its refusal in the words that it was written in. */
function granted<Answer extends { data: unknown; error: { code?: string } | null }>(
  answer: Answer,
) {
  const { error } = answer
  if (error?.code === '23503')
    throw new Refusal(
      422,
      'invalid',
      'The audience or segment named here is not in this workspace.',
    )
  if (error?.code === '23502' || error?.code === '22P02')
    throw new Refusal(422, 'invalid', 'A value is missing or of another kind.')
  if (error) throw databaseRefusal(error)
  return dataOf(answer)
}

const page = z.object({
  limit: z.coerce.number().int().min(1).max(500).default(100),
  after: z.uuid().optional(),
  email: z.string().max(254).optional(),
})

/** So many rows in the order of their ids. "next", given as "after", leads on; it is null at the end. */
async function list(
  { db, workspaceId, url }: Call,
  table: 'heraldo_campaigns' | 'heraldo_subscribers' | 'heraldo_audiences',
  columns: string,
) {
  const asked = page.safeParse(Object.fromEntries(url.searchParams))
  if (!asked.success) throw new Refusal(400, 'invalid_request', z.prettifyError(asked.error))
  const { limit, after, email } = asked.data
  let rows = db.from(table).select(columns).eq('workspace_id', workspaceId)
  if (table === 'heraldo_campaigns') rows = rows.match({ channel: 'email', is_automatic: false })
  if (table === 'heraldo_subscribers' && email)
    rows = rows.eq('email' as 'id', email.trim().toLowerCase())
  if (after) rows = rows.gt('id', after)
  const data = dataOf(await rows.order('id').limit(limit)) as unknown as { id: string }[]
  return { data, next: data.length === limit ? (data.at(-1)?.id ?? null) : null }
}

const campaignColumns =
  'id, name, subject, preheader, status, audience_id, segment_id, tags, schedule, sent_at, created_at, updated_at'
const readerColumns =
  'id, email, first_name, last_name, phone, tags, custom_fields, lifecycle_stage, subscribed_at, unsubscribed_at, created_at'

const answers: Record<string, ((call: Call) => Promise<unknown>) | undefined> = {
  'GET /v1/campaigns': (call) => list(call, 'heraldo_campaigns', campaignColumns),
  'POST /v1/campaigns': async ({ db, workspaceId, read }) => {
    const p_values = read(restBodies['POST /v1/campaigns'])
    return shown(
      granted(await db.rpc('heraldo_write_campaign', { p_workspace_id: workspaceId, p_values })),
    )
  },
  'GET /v1/campaigns/:id': (call) => oneCampaign(call),
  'PUT /v1/campaigns/:id': async ({ db, workspaceId, read, id }) => {
    const p_values = read(restBodies['PUT /v1/campaigns/:id'])
    const asked = { p_workspace_id: workspaceId, p_values, p_id: id }
    return shown(granted(await db.rpc('heraldo_write_campaign', asked)))
  },
  'POST /v1/campaigns/:id/send': async ({ db, workspaceId, sent, read, id }) => {
    const { scheduled_at } =
      sent === undefined ? {} : read(restBodies['POST /v1/campaigns/:id/send'])
    const job = granted(
      await db.rpc('heraldo_send_by_key', {
        p_workspace_id: workspaceId,
        p_campaign_id: id,
        p_at: scheduled_at,
      }),
    )
    const { status, scheduled_at: at } = readObject(job)
    return { status, scheduled_at: at }
  },
  'GET /v1/subscribers': (call) => list(call, 'heraldo_subscribers', readerColumns),
  'POST /v1/subscribers': async ({ db, workspaceId, read }) => {
    const { audience_id, ...p_reader } = read(restBodies['POST /v1/subscribers'])
    const asked = { p_workspace_id: workspaceId, p_reader, p_audience_id: audience_id }
    const { workspace_id: _, ...added } = readObject(
      granted(await db.rpc('heraldo_add_reader', asked)),
    )
    return added
  },
  'DELETE /v1/subscribers/:id': async ({ db, workspaceId, id }) => {
    const removed = db.from('heraldo_subscribers').delete().match({ id, workspace_id: workspaceId })
    if (dataOf(await removed.select('id')).length === 0) throw gone()
    return { deleted: true }
  },
  'GET /v1/audiences': (call) =>
    list(
      call,
      'heraldo_audiences',
      'id, name, description, double_optin, tags, subscriber_count, created_at',
    ),
  'GET /v1/analytics/campaigns/:id': async (call) => {
    const { db, workspaceId, id } = call
    await oneCampaign(call)
    const asked = { p_workspace_id: workspaceId, p_campaign_ids: [id] }
    const [figures] = dataOf(await db.rpc('heraldo_figures', asked))
    const revenue = dataOf(await db.rpc('heraldo_revenue', { p_workspace_id: workspaceId }))
    return {
      campaign_id: id,
      ...figures,
      revenue: revenue
        .filter(({ campaign_id }) => campaign_id === id)
        .map(({ currency, amount, purchases }) => ({ currency, amount, purchases })),
    }
  },
  'POST /v1/events': async ({ db, workspaceId, read }) => {
    const { event: key, id, currency, ...others } = read(restBodies['POST /v1/events'])
    // Numbers that were worked out on the way, such as 0.1 + 0.2, carry more than cents.
    const amount =
      typeof others.amount === 'number' && currency
        ? others.amount.toFixed(currencyDigits(currency))
        : others.amount
    const p_event = { ...others, amount, key, external_id: id, currency: currency?.toUpperCase() }
    const asked = { p_workspace_id: workspaceId, p_event: p_event as Json }
    return { id: granted(await db.rpc('heraldo_report_event', asked)) }
  },
  'POST /v1/transactional': async ({ db, workspaceId, read }) => {
    const { template, to, data, id } = read(restBodies['POST /v1/transactional'])
    const sent = granted(
      await db.rpc('heraldo_send_message', {
        p_workspace_id: workspaceId,
        p_template: template,
        p_to: to,
        p_fields: data,
        p_external_id: id,
      }),
    )
    const { id: own, status } = readObject(sent)
    return { id: own, status }
  },
}

const shown = (row: unknown) => {
  const { workspace_id: _, created_by: __, ...campaign } = readObject(row)
  return campaign
}

async function oneCampaign({ db, workspaceId, id }: Call) {
  const found = dataOf(
    await db
      .from('heraldo_campaigns')
      .select(`${campaignColumns}, content` as '*')
      .match({ id, workspace_id: workspaceId, channel: 'email' })
      .maybeSingle(),
  )
  if (!found) throw gone()
  return found
}
