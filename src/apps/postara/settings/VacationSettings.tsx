/*
 * Loads the automatic reply of one mailbox, lets it be edited as plain text and local times, and
 * writes it back as HTML and UTC moments. The stored row, or null, goes through the query view
 * into the form's initial state; from then on the form holds its own copy. Saving validates that
 * copy first, converts it second and upserts it last.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { escapeHtml } from '#lib/text.ts'
import { textOfHtml } from '../compose/composeDraft.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { OwnPanel } from './OwnPanel.tsx'
import { validateVacationResponder } from './validation.ts'

const vacationQuery = (accountId: string) =>
  tableQuery({
    key: ['postara-vacation', accountId],
    tables: ['postara_vacation_responder'],
    // A mailbox without a stored responder has no row here; maybeSingle then gives null instead of
    // an error, and the form starts from its defaults.
    read: async () =>
      dataOf(
        await supabase
          .from('postara_vacation_responder')
          .select()
          .eq('account_id', accountId)
          .maybeSingle(),
      ),
  })

export default function VacationSettings() {
  // The key remounts everything below when the mailbox changes. Without it the form's state, which
  // is filled once, could carry one account's text into another's row.
  return <OwnPanel>{(accountId) => <Vacation key={accountId} accountId={accountId} />}</OwnPanel>
}

function Vacation({ accountId }: { accountId: string }) {
  const { t } = useMailLocale()
  const query = useQuery(vacationQuery(accountId))
  return (
    <QueryView query={query} failure={t('settings.failed')}>
      {(stored) => <VacationForm accountId={accountId} stored={stored} />}
    </QueryView>
  )
}

/** As the field for times takes it, in the reader's own zone. */
const localTime = (time: string | null | undefined) => {
  if (!time) return ''
  const at = new Date(time)
  // toISOString prints UTC, so the moment is shifted by the zone's offset first. At UTC+2 the
  // offset is -120 minutes: 10:00Z becomes 12:00Z, and the first 16 characters read as local
  // 12:00, without seconds or zone.
  return new Date(at.getTime() - at.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
}
/**
 * The way back from localTime: a date and time without a zone is parsed as local, so 12:00 at
 * UTC+2 gives 10:00Z. An empty field becomes null, meaning no bound.
 */
const momentOf = (time: string) => (time ? new Date(time).toISOString() : null)

function VacationForm({
  accountId,
  stored,
}: {
  accountId: string
  stored: Row<'postara_vacation_responder'> | null
}) {
  const { t } = useMailLocale()
  // Despite its name, body_html holds plain text while it is edited; it becomes HTML again in
  // save. Later changes to stored don't reach this state while the form is mounted.
  const [form, setForm] = useState({
    is_enabled: stored?.is_enabled ?? false,
    starts_at: localTime(stored?.starts_at),
    ends_at: localTime(stored?.ends_at),
    subject: stored?.subject ?? '',
    body_html: textOfHtml(stored?.body_html ?? ''),
    only_contacts: stored?.only_contacts ?? false,
    throttle_per_sender_hours: stored?.throttle_per_sender_hours ?? 96,
  })
  const edit = (change: Partial<typeof form>) => setForm({ ...form, ...change })
  const save = async () => {
    // Checked before any conversion, so the length limits apply to the text as typed, and 8760.5
    // hours is refused before rounding down could make it pass.
    const [wrong] = validateVacationResponder(form)
    if (wrong) throw new Error(wrong)
    // Escaping must come before the line breaks are replaced, or the added br tags would be
    // escaped too. A blank subject is stored as null, and 1.5 hours becomes 1.
    const row = {
      ...form,
      account_id: accountId,
      starts_at: momentOf(form.starts_at),
      ends_at: momentOf(form.ends_at),
      subject: form.subject.trim() || null,
      body_html: escapeHtml(form.body_html.trim()).replace(/\n/g, '<br>'),
      throttle_per_sender_hours: Math.floor(form.throttle_per_sender_hours),
    }
    await write({
      // single gives an error unless exactly one row comes back, so an upsert that returns no row
      // isn't taken for a success.
      run: async () =>
        dataOf(
          await supabase
            .from('postara_vacation_responder')
            .upsert(row)
            .select('account_id')
            .single(),
        ),
      changes: ['postara_vacation_responder'],
      success: t('settings.saved'),
    })
  }
  return (
    <Form onSubmit={save} className="max-w-lg">
      <Switch
        label={t('vacation.enabled')}
        description={t('vacation.enabledDesc')}
        checked={form.is_enabled}
        onCheckedChange={(is_enabled) => edit({ is_enabled })}
      />
      <div className="grid gap-3 sm:grid-cols-2">
        <Field label={t('vacation.from')} optional>
          <Input
            type="datetime-local"
            value={form.starts_at}
            onValueChange={(starts_at) => edit({ starts_at })}
          />
        </Field>
        <Field label={t('vacation.until')} optional>
          <Input
            type="datetime-local"
            value={form.ends_at}
            onValueChange={(ends_at) => edit({ ends_at })}
          />
        </Field>
      </div>
      <Field label={t('compose.subject')} optional>
        <Input value={form.subject} onValueChange={(subject) => edit({ subject })} />
      </Field>
      <Field label={t('vacation.text')}>
        <Textarea
          rows={6}
          value={form.body_html}
          onChange={({ target }) => edit({ body_html: target.value })}
        />
      </Field>
      <Switch
        label={t('vacation.onlyContacts')}
        checked={form.only_contacts}
        onCheckedChange={(only_contacts) => edit({ only_contacts })}
      />
      <Field label={t('vacation.throttle')}>
        <Input
          type="number"
          min={0}
          max={8760}
          value={form.throttle_per_sender_hours}
          onValueChange={(hours) => edit({ throttle_per_sender_hours: Number(hours) })}
        />
      </Field>
      <Button type="submit" className="w-fit">
        {t('common.save')}
      </Button>
    </Form>
  )
}
