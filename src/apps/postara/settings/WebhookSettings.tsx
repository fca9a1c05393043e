/*
 * Manages the webhooks of one mailbox: a list with a switch for each, its five latest deliveries,
 * a test button, and a dialog to add or edit. The records defined here serve the list, the switch
 * and the dialog, while the delivery log has its own query for each webhook. A test call refreshes
 * both tables, since the log and the failure badge draw on different ones. The signing secret
 * travels one way, from the dialog to the database.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, CircleAlert } from 'lucide-react'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { SecretField } from '#core/programs/SecretField.tsx'
import { randomHex } from '#core/programs/secrets.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field, OutsideField } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { OwnPanel } from './OwnPanel.tsx'
import { RowList } from './RowList.tsx'

/**
 * signing_secret is left out on purpose of what is listed, so an edited webhook arrives without it
 * and the dialog can't show the old one.
 */
const columns = [
  'id',
  'account_id',
  'user_id',
  'label',
  'target_url',
  'event_types',
  'is_enabled',
  'failure_count',
  'created_at',
] as const
const webhooks = defineRecords({
  table: 'postara_webhooks',
  key: 'postara-webhooks',
  scope: 'account_id',
  order: [['created_at', 'asc']],
  // What signs its messages was shown when it was made.
  columns,
})
/**
 * This is the type of the whole row, wider than the columns above: a field outside that list
 * passes the type check but isn't among those asked for.
 */
type MailWebhook = Row<'postara_webhooks'>

/**
 * The choices offered in the dialog. Choosing none stores an empty list, which the webhook list
 * shows as all events.
 */
const events = ['thread.received', 'message.sent', 'message.failed'] as const

export default function WebhookSettings() {
  return <OwnPanel>{(accountId) => <Webhooks accountId={accountId} />}</OwnPanel>
}

function Webhooks({ accountId }: { accountId: string }) {
  const { t } = useMailLocale()
  const { query } = webhooks.useList(accountId)
  // Undefined means closed, 'new' an empty dialog, and a row the dialog filled from it.
  const [edited, setEdited] = useState<MailWebhook | 'new'>()
  return (
    <>
      <RowList
        query={query}
        empty={t('webhooks.empty')}
        addLabel={t('webhooks.add')}
        nameOf={({ label }) => label}
        onAdd={() => setEdited('new')}
        onEdit={setEdited}
        onRemove={({ id }) => webhooks.remove(id)}
      >
        {(hook) => (
          <div className="grid gap-1.5">
            <span className="flex items-center gap-2">
              <Switch
                aria-label={hook.label}
                checked={hook.is_enabled}
                onCheckedChange={(is_enabled) => webhooks.update({ id: hook.id, is_enabled })}
              />
              <span className="truncate font-medium">{hook.label}</span>
              {hook.failure_count > 0 && (
                <Badge tone="destructive">
                  {t(hook.failure_count === 1 ? 'webhooks.failure' : 'webhooks.failures', {
                    count: hook.failure_count,
                  })}
                </Badge>
              )}
            </span>
            <code className="truncate text-muted-foreground text-xs">{hook.target_url}</code>
            <span className="flex flex-wrap gap-1">
              {hook.event_types.length === 0 ? (
                <Badge tone="outline">{t('webhooks.allEvents')}</Badge>
              ) : (
                hook.event_types.map((event) => <Badge key={event}>{event}</Badge>)
              )}
            </span>
            <WebhookDeliveryLog hook={hook} />
          </div>
        )}
      </RowList>
      {edited && (
        <WebhookDialog
          accountId={accountId}
          hook={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

/**
 * While the query has no data yet, neither the rows nor the "no deliveries" text appear; that text
 * needs a loaded, empty list. Each row shows the most telling result it has: the HTTP status, else
 * the error message, else the plain status. A latency of 0 is still shown, as only null hides it.
 */
function WebhookDeliveryLog({ hook }: { hook: MailWebhook }) {
  const { t, locale } = useMailLocale()
  const { data } = useQuery(
    tableQuery({
      key: ['postara-deliveries', hook.id],
      tables: ['postara_deliveries'],
      // Sorted newest first before the limit, so the five rows kept are the latest ones.
      read: async () =>
        dataOf(
          await supabase
            .from('postara_deliveries')
            .select('id, event_type, status, http_status, error_message, latency_ms, created_at')
            .eq('webhook_id', hook.id)
            .order('created_at', { ascending: false })
            .limit(5),
        ),
    }),
  )
  const test = async () => {
    // A rejected call is turned into the same shape as a delivery that failed, so both end in one
    // error toast and the refresh below still runs.
    const { delivered, error } = await callFunction('postara-runnel-deliver', {
      webhookId: hook.id,
    }).catch((failure: Error) => ({ delivered: false, error: failure.message }))
    if (delivered) toast.success(t('webhooks.delivered'))
    else toast.error(t('webhooks.notDelivered'), { description: error })
    // Runs after either outcome. It isn't awaited, so the click handler ends without waiting for
    // the new rows.
    void refreshTables(['postara_deliveries', 'postara_webhooks'])
  }
  return (
    <div className="grid justify-items-start gap-1 text-muted-foreground text-xs">
      {data?.length === 0 && t('webhooks.noDeliveries')}
      {data?.map(
        ({ id, event_type, status, http_status, error_message, latency_ms, created_at }) => (
          <span key={id} className="flex flex-wrap items-center gap-1">
            {status === 'delivered' ? (
              <Check aria-hidden className="size-3 text-success" />
            ) : (
              <CircleAlert aria-hidden className="size-3 text-destructive" />
            )}
            <code>{event_type}</code> · {http_status ?? error_message ?? status} ·{' '}
            {new Date(created_at).toLocaleString(locale)}
            {latency_ms !== null && ` · ${latency_ms}ms`}
          </span>
        ),
      )}
      <Button variant="outline" size="sm" onClick={test}>
        {t('webhooks.test')}
      </Button>
    </div>
  )
}

function WebhookDialog({
  accountId,
  hook,
  onClose,
}: {
  accountId: string
  hook?: MailWebhook
  onClose: () => void
}) {
  const { t } = useMailLocale()
  const [label, setLabel] = useState(hook?.label ?? '')
  const [url, setUrl] = useState(hook?.target_url ?? '')
  // Holds any stored string, not just those in events. Ticking a box adds or removes that one
  // name, so a stored type without a checkbox survives an edit.
  const [chosen, setChosen] = useState<readonly string[]>(hook?.event_types ?? [])
  // A new webhook starts with a generated secret. For an existing one the empty string means
  // "unchanged", until renewing puts a fresh value here.
  const [secret, setSecret] = useState(hook ? '' : randomHex(24))
  // Returns an object keyed by the name of the field at fault, matching the name given to each
  // Field below. Such a return comes before the write and onClose, and only the first fault is
  // reported.
  const save = async () => {
    if (!label.trim()) return { label: t('common.nameMissing') }
    if (!/^https:\/\//i.test(url.trim())) return { url: 'target_url must use https://' }
    // Spreading an empty string adds nothing, so an edit without a renewed secret sends no
    // signing_secret and the stored one stays. Sending it empty would overwrite the key in use.
    const values = {
      label: label.trim(),
      target_url: url.trim(),
      event_types: [...chosen],
      ...(secret && { signing_secret: secret }),
    }
    if (hook) await webhooks.update({ id: hook.id, ...values })
    else await webhooks.add({ account_id: accountId, signing_secret: secret, ...values })
    onClose()
  }
  return (
    <FormDialog
      title={t(hook ? 'webhooks.edit' : 'webhooks.add')}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label={t('common.name')} name="label">
        <Input value={label} onValueChange={setLabel} autoFocus />
      </Field>
      <Field label={t('webhooks.url')} name="url">
        <Input type="url" placeholder="https://" value={url} onValueChange={setUrl} />
      </Field>
      <OutsideField>
        <div className="grid gap-1 sm:grid-cols-2">
          {events.map((event) => (
            <Checkbox
              key={event}
              label={<code>{event}</code>}
              checked={chosen.includes(event)}
              onCheckedChange={(on) =>
                setChosen(on ? [...chosen, event] : chosen.filter((each) => each !== event))
              }
            />
          ))}
        </div>
      </OutsideField>
      <SecretField value={secret} onRenew={() => setSecret(randomHex(24))} />
    </FormDialog>
  )
}
