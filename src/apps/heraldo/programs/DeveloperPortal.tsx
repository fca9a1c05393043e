/*
 * Explains to developers how to reach the app, and lets admins manage the keys for it. The tables
 * of calls and of webhook events are drawn from the shared lists of endpoints and events, so a new
 * entry there appears here without a change. Fields adds what a call can send, read from the
 * schema that restBodies holds for it. Only the sample calls and the explaining texts are written
 * by hand, and these must be kept in step with the API.
 */
import type { z } from 'zod'
import { pageSettings } from '#core/data/pageSettings.ts'
import type { Permission } from '#core/programs/ApiKeyList.tsx'
import { ApiKeyPanel } from '#core/programs/ApiKeyPanel.tsx'
import { WebhookGuide } from '#core/programs/WebhookGuide.tsx'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Page, Section } from '#core/ui/Page.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { fieldsOf } from '#lib/fieldsOf.ts'
import { restBodies } from '#lib/marketing/restBodies.ts'
import { type RestEndpoint, restEndpoints, scopeOf } from '#lib/marketing/restEndpoints.ts'
import { apiKeys, createApiKey, revokeApiKey } from './apiKeys.ts'
import { webhookEvents } from './events.ts'

/**
 * What a key can be allowed. The values are what ends up in a key's scopes, and each label repeats
 * its value, so that developers see the very word.
 */
const scopes: Permission[] = [
  { value: 'transactional:send', label: 'transactional:send', tone: 'primary' },
  { value: 'subscribers:read', label: 'subscribers:read', tone: 'success' },
  { value: 'subscribers:write', label: 'subscribers:write', tone: 'success' },
  { value: 'campaigns:read', label: 'campaigns:read', tone: 'neutral' },
  { value: 'campaigns:write', label: 'campaigns:write', tone: 'neutral' },
  { value: 'webhooks:manage', label: 'webhooks:manage', tone: 'warning' },
]

/**
 * Typed by the endpoint's own methods: a method added to RestEndpoint fails the type check until
 * it has a tone here.
 */
const methods: Record<RestEndpoint['method'], Tone> = {
  GET: 'success',
  POST: 'primary',
  PUT: 'warning',
  DELETE: 'destructive',
}

/**
 * Each becomes a curl command. The path is also the React key, so two samples can't share one. The
 * body is put between single quotes for the shell, so an apostrophe in any of its texts would end
 * the quote early and break the command.
 */
const samples = [
  {
    title: 'Report a purchase',
    path: '/v1/events',
    body: {
      event: 'purchase.completed',
      email: 'ann@example.com',
      amount: 49.9,
      currency: 'EUR',
      id: 'order-1042',
    },
  },
  {
    title: 'Send a receipt',
    path: '/v1/transactional',
    body: {
      template: 'order-confirmation',
      to: 'ann@example.com',
      data: { order_id: '1042', total: '€49.90' },
      id: 'order-1042',
    },
  },
]

/** How programs reach the app: their keys, what they can call, and what they can hear of. */
export default function DeveloperPortal() {
  // The keys need both the admin role and a workspace to belong to; where either is missing, the
  // notice stands in their place. The rest of the page shows for everyone.
  const { currentWorkspace } = useWorkspace()
  // Taken from the page's settings, so the samples name the server that this installation talks
  // to, and can be copied as they are once the key is filled in.
  const base = `${pageSettings().url}/functions/v1/heraldo-api`
  return (
    <Page className="[&>*]:max-w-5xl">
      <Section
        title="API keys"
        description="With a key, your shop or app reads and writes what you allow it."
      >
        {reaches(currentWorkspace?.role, 'admin') && currentWorkspace ? (
          <ApiKeysManager workspaceId={currentWorkspace.id} />
        ) : (
          <Notice>Only admins of the workspace see and make its keys.</Notice>
        )}
      </Section>
      <Section
        title="What programs can call"
        description="Each call sends a key: Authorization: Bearer hrd_…"
      >
        <Card className="divide-y p-0">
          {restEndpoints.map((endpoint) => (
            <div
              key={`${endpoint.method} ${endpoint.path}`}
              className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-2"
            >
              <span className="w-16">
                <Badge tone={methods[endpoint.method]}>{endpoint.method}</Badge>
              </span>
              <code className="w-64 text-xs">{endpoint.path}</code>
              <span className="flex-1 basis-40">{endpoint.description}</span>
              <span className="text-muted-foreground text-xs">{scopeOf(endpoint)}</span>
              <Fields of={endpoint} />
            </div>
          ))}
        </Card>
        <p className="text-muted-foreground">
          Lists come in the order of their ids, up to 500 at a time with <code>limit=</code>. “next”
          leads on as <code>after=</code>, and is null at the end. 401: the key is unknown, revoked
          or expired. 403: it may not do this. 422: “error” says what is wrong. 429: too many calls,
          wait a minute. “ignored” names what a call sent and nothing here reads.
        </p>
        {samples.map(({ title, path, body }) => (
          <div key={path}>
            <h3 className="mb-1 font-medium">{title}</h3>
            {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
            <pre tabIndex={0} className="overflow-x-auto rounded-md bg-accent px-3 py-2 text-xs">
              {`curl -X POST ${base}${path} \\\n  -H "Authorization: Bearer YOUR_KEY" \\\n  -d '${JSON.stringify(body)}'`}
            </pre>
          </div>
        ))}
        <p className="text-muted-foreground">
          What carries your own “id” counts and is sent once, however often you try. An amount is
          revenue of the newsletter whose link the customer followed last within thirty days, or of
          the one that you name as “campaign_id”. The “data” of a receipt has every name that its
          template asks for.
        </p>
      </Section>
      <Section
        title="What programs can hear of"
        description="An admin adds their addresses under Events & Webhooks."
      >
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-2">
          {webhookEvents.map(({ key, label }) => (
            <li key={key} className="rounded-md border px-3 py-2">
              <p>{label}</p>
              <code className="text-muted-foreground text-xs">{key}</code>
            </li>
          ))}
        </ul>
        <WebhookGuide>
          Readers who come with an imported file aren’t reported one by one.
        </WebhookGuide>
      </Section>
    </Page>
  )
}

/** What a call can send, with a star at what it needs. */
function Fields({ of: { method, path } }: { of: RestEndpoint }) {
  // Widened to any string as key, since the lookup below is built at run time and may find
  // nothing.
  const bodies: Partial<Record<string, z.ZodType>> = restBodies
  // Method and path are joined by one space, as in "POST /v1/events". The keys of restBodies must
  // be written the same way, or the fields go missing without an error.
  const body = bodies[`${method} ${path}`]
  // A call without a schema gets no list at all, not an empty one that would take up a line.
  if (!body) return null
  return (
    <ul className="flex basis-full flex-wrap gap-x-3 gap-y-1 sm:pl-[4.75rem] text-muted-foreground text-xs">
      {fieldsOf(body).map(({ name, kind, isRequired }) => (
        <li key={name}>
          <code className="text-foreground">{name}</code>
          {isRequired && <abbr title="needed">*</abbr>} {kind}
        </li>
      ))}
    </ul>
  )
}

/**
 * Translates the stored keys into the shape that the shared panel expects, and ties new keys to
 * this workspace. It is mounted only for admins, so others don't set off the query for keys.
 */
function ApiKeysManager({ workspaceId }: { workspaceId: string }) {
  // Spread into the panel's keys with only data replaced, so loading and failure reach it
  // unchanged. Until the rows are there, data stays undefined. Of each key, the panel is given
  // key_prefix to show.
  const { query } = apiKeys.useList(workspaceId)
  return (
    <ApiKeyPanel
      keys={{
        ...query,
        data: query.data?.map((key) => ({
          id: key.id,
          name: key.name,
          shown: key.key_prefix,
          permissions: key.scopes,
          isActive: key.is_active,
          expiresAt: key.expires_at,
          lastUsedAt: key.last_used_at,
        })),
      }}
      permissions={scopes}
      usual={['transactional:send']}
      hint="A key lets your shop send receipts, report purchases and add readers."
      onMake={(asked) => createApiKey(workspaceId, asked)}
      onRevoke={revokeApiKey}
      onRemove={apiKeys.remove}
    />
  )
}
