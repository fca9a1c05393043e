import { X } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { addNotifyEmail, type PortalSettings, removeNotifyEmail } from '#lib/ledger/portalAccess.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { GroupRow, NumberRow, SwitchRow, TextRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { saveChecked } from '../settings/saveChecked.ts'
import { savePortalSettings } from './portalAccess.ts'

const refusals = {
  invalid_email: 'That is no e-mail address.',
  duplicate: 'This address is there already.',
}

export function PortalSettingsForm({ stored }: { stored: PortalSettings }) {
  const canSave = useMay('settings.edit')
  const { values, edit, discard, settle, changed } = useEdits('fiscora-portals', stored)
  const toggle = (key: keyof PortalSettings, label: string, help?: string) => (
    <SwitchRow
      label={label}
      help={help}
      value={values[key] === true}
      onChange={(on) => edit({ [key]: on })}
    />
  )
  const save = () =>
    saveChecked(values, { success: 'Portal settings saved' }, async () => {
      await savePortalSettings(values)
      await settle('ledgra_portal_settings')
    })

  return (
    <div className="max-w-3xl">
      <SettingList title="Open portals">
        {toggle('client_portal_enabled', 'Customer portal', 'Invoices, estimates and statements.')}
        {toggle('vendor_portal_enabled', 'Vendor portal', 'Bills, purchase orders and payments.')}
        {toggle('accountant_access_enabled', 'Accountant access', 'The trial balance.')}
      </SettingList>
      <SettingList title="What they read there">
        <TextRow
          label="Address for questions"
          type="email"
          placeholder="billing@example.com"
          value={values.support_email ?? ''}
          onChange={(support_email) => edit({ support_email })}
        />
        <Field label="Message at the top">
          <Textarea
            rows={3}
            value={values.custom_message ?? ''}
            onChange={(event) => edit({ custom_message: event.target.value })}
          />
        </Field>
      </SettingList>
      <SettingList title="Signing in">
        <NumberRow
          label="Signed in for"
          suffix="hours"
          step="1"
          value={values.session_ttl_hours}
          onChange={(session_ttl_hours) => edit({ session_ttl_hours })}
        />
        <NumberRow
          label="A mailed code works for"
          suffix="minutes"
          step="1"
          value={values.otp_ttl_minutes}
          onChange={(otp_ttl_minutes) => edit({ otp_ttl_minutes })}
        />
        {toggle(
          'require_ip_binding',
          'Only from the same network',
          'Whoever changes it, as on the way home, signs in again.',
        )}
      </SettingList>
      <SettingList title="Mail to them">
        {toggle('notify_portal_user_on_new_invoice', 'When an invoice is sent')}
        {toggle('notify_portal_user_on_new_estimate', 'When an estimate is sent')}
      </SettingList>
      <SettingList title="Mail to your team">
        <TeamEmails
          emails={values.notify_team_emails}
          onChange={(notify_team_emails) => edit({ notify_team_emails })}
        />
        {toggle('notify_on_estimate_response', 'When an estimate is accepted or declined')}
      </SettingList>
      <SettingList title="Noted for later">
        <Notice>Nothing acts on these yet: the portal is for reading, and speaks English.</Notice>
        {toggle('notify_on_payment_notification', 'Mail when a payment is announced')}
        {toggle('notify_on_bill_submitted', 'Mail when a bill is handed in')}
        {toggle('notify_on_po_acknowledged', 'Mail when an order is confirmed')}
        {toggle('notify_on_comment', 'Mail when someone comments')}
        {toggle('notify_on_file_upload', 'Mail when a file is uploaded')}
      </SettingList>
      <SettingsSave state={{ isDirty: changed.length > 0, canSave, discard }} onSave={save} />
    </div>
  )
}

interface TeamEmailsProps {
  emails: readonly string[]
  onChange: (emails: string[]) => void
}

function TeamEmails({ emails, onChange }: TeamEmailsProps) {
  const [typed, setTyped] = useState('')
  const [mistake, setMistake] = useState<string>()
  const add = () => {
    const added = addNotifyEmail(emails, typed)
    setMistake(added.ok ? undefined : refusals[added.reason])
    if (!added.ok) return
    onChange(added.emails)
    setTyped('')
  }
  return (
    <GroupRow label="Addresses">
      <ul className="mb-2 flex flex-col gap-1 empty:hidden">
        {emails.map((email) => (
          <li key={email} className="flex items-center gap-2">
            <span className="min-w-0 truncate">{email}</span>
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove ${email}`}
              onClick={() => onChange(removeNotifyEmail(emails, email))}
            />
          </li>
        ))}
      </ul>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          add()
        }}
      >
        <Input
          type="email"
          aria-label="Another address"
          placeholder="name@example.com"
          className="w-72"
          value={typed}
          onValueChange={setTyped}
        />
        <Button type="submit" variant="outline" disabled={!typed.trim()}>
          Add
        </Button>
      </form>
      {mistake && (
        <p role="alert" className="mt-1.5 text-destructive text-xs">
          {mistake}
        </p>
      )}
    </GroupRow>
  )
}
