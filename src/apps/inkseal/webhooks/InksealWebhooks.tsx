import { ListChecks, Power, RotateCw, Send, Webhook as WebhookIcon } from 'lucide-react'
import { useMemo } from 'react'
import { testWebhook } from '#core/programs/deliveries.ts'
import { WebhookGuide } from '#core/programs/WebhookGuide.tsx'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { registerColumns } from '#core/registers/registerColumns.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { WebhookDialog } from './WebhookDialog.tsx'
import {
  deliveryRecords,
  type InksealWebhook,
  repeatDelivery,
  type WebhookDelivery,
  webhookEvents,
  webhookRecords,
} from './webhooks.ts'

const eventLabel = (event: string) =>
  webhookEvents.find(({ value }) => value === event)?.label ?? event

const register = defineRegister<InksealWebhook>({
  id: 'webhook',
  noun: 'webhook',
  icon: WebhookIcon,
  hint: 'Other systems are told at once when something happens to an agreement.',
  records: webhookRecords,
  removal: 'Its address hears nothing more, and its log goes with it.',
  fields: [
    { key: 'name', label: 'Name' },
    { key: 'url', label: 'Address' },
    {
      key: 'events',
      label: 'Events',
      cell: ({ events }) => (
        <span title={events.map(eventLabel).join('\n')}>{events.map(eventLabel).join(', ')}</span>
      ),
    },
  ],
  statusOf: ({ is_active }) => (is_active ? 'on' : 'off'),
  statuses: {
    column: 'is_active',
    values: { on: { label: 'On', tone: 'success' }, off: { label: 'Off', tone: 'neutral' } },
  },
  actions: (webhook) => [
    {
      id: `webhook.test.${webhook.id}`,
      label: 'Send a test',
      icon: Send,
      run: () => testWebhook('inkseal', webhook),
    },
    {
      id: `webhook.switch.${webhook.id}`,
      label: webhook.is_active ? 'Switch off' : 'Switch on',
      icon: Power,
      run: () => webhookRecords.update({ id: webhook.id, is_active: !webhook.is_active }),
    },
  ],
})

const log = defineRegister<WebhookDelivery>({
  id: 'delivery',
  noun: 'message',
  icon: ListChecks,
  hint: '',
  records: deliveryRecords,
  fields: [
    { key: 'event', label: 'Event', cell: ({ event }) => eventLabel(event) },
    { key: 'status_code', label: 'Answer', kind: 'number', width: 90 },
    { key: 'attempts', label: 'Attempts', kind: 'number', width: 100 },
    { key: 'error', label: 'Why not' },
    { key: 'created_at', label: 'Time', kind: 'moment' },
  ],
  statuses: {
    column: 'status',
    values: {
      pending: { label: 'On its way', tone: 'warning' },
      delivered: { label: 'Delivered', tone: 'success' },
      failed: { label: 'Failed', tone: 'destructive' },
    },
  },
})

/** Addresses of other systems that hear of agreements, and how the messages went. */
export default function InksealWebhooks() {
  const { currentWorkspace } = useWorkspace()
  const write = useNotation()
  const columns = useMemo(() => registerColumns(log, write), [write])
  const { query } = deliveryRecords.useList(currentWorkspace?.id)
  if (!reaches(currentWorkspace?.role, 'admin')) {
    return <Notice>Only admins of the workspace see its webhooks.</Notice>
  }
  return (
    <>
      <RegisterView
        register={register}
        scopeId={currentWorkspace?.id}
        canEdit
        dialog={(webhook, close) => (
          <WebhookDialog
            workspaceId={currentWorkspace?.id ?? ''}
            webhook={webhook}
            onClose={close}
          />
        )}
      />
      <WebhookGuide />
      <Section title="Latest messages">
        <DataTable
          label="Latest messages"
          columns={columns}
          rows={query.data}
          query={query}
          rowId={({ id }) => id}
          rowCommands={({ id, status }) => [
            {
              id: `delivery.repeat.${id}`,
              label: 'Send again',
              icon: RotateCw,
              available: status === 'failed',
              run: () => repeatDelivery(id),
            },
          ]}
          empty={
            <EmptyState
              icon={ListChecks}
              title="No messages yet"
              description="Each one stands here for 30 days, with the answer that it got."
            />
          }
          className="max-h-96"
        />
      </Section>
    </>
  )
}
