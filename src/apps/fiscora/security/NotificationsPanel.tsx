import { Fragment } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { noticeEvents, toldWhen } from '#lib/ledger/financeEvents.ts'
import {
  type NotificationSettings,
  noticeChannels,
  notificationMistake,
  readNotificationSettings,
} from '#lib/ledger/notifications.ts'
import { EntryList } from '../settings/EntryList.tsx'
import { newEntryId } from '../settings/newEntryId.ts'
import { ChoiceRow, NumberRow, SwitchRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useAdminSettings } from '../settings/useAdminSettings.ts'
import { maskAddress } from './maskAddress.ts'

const sending = noticeChannels.filter(({ isSilent }) => !isSilent)
const frequencies = { daily: 'Every day', weekly: 'Every week' }
const weekdays = Object.fromEntries(
  ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'].map(
    (name, day) => [String(day), name],
  ),
)
/** What somebody can see to. */
const waiting = ['invoice.overdue', 'bill.due', 'approval.requested']
const events = Object.fromEntries(
  noticeEvents.filter(({ key }) => waiting.includes(key)).map(({ key, label }) => [key, label]),
)

/** Takes the addresses out that nobody is to read again, and leaves what tells them apart. */
function withoutSecrets(values: NotificationSettings) {
  const channels = { ...values.channels }
  const secrets: Record<string, string | null> = {}
  for (const { key, isSecret } of noticeChannels) {
    const channel = channels[key]
    if (!isSecret || !channel || channel.target.includes('…')) continue
    secrets[key] = channel.target || null
    channels[key] = { ...channel, target: maskAddress(channel.target) }
  }
  return { values: { ...values, channels }, secrets }
}

export default function NotificationsPanel() {
  const panel = useAdminSettings('notifications', readNotificationSettings)
  const { values, edit, query } = panel
  const { channels, events: wanted, quiet_hours: quiet, digest } = values
  const changeChannel = (key: string, change: Partial<(typeof channels)[string]>) =>
    edit({
      channels: { ...channels, [key]: { enabled: false, target: '', ...channels[key], ...change } },
    })
  const groups = [...new Set(noticeEvents.map(({ group }) => group))]

  return (
    <QueryView query={query} failure="The notifications could not be loaded." isEmpty={() => false}>
      {() => (
        <>
          <SettingList title="Channels">
            {noticeChannels.map(({ key, label, target, placeholder, isSilent, isSecret }) => {
              const channel = channels[key]
              return (
                <div key={key} className="flex min-h-9 flex-wrap items-center gap-x-4 gap-y-1">
                  <Switch
                    aria-label={label}
                    checked={channel?.enabled ?? false}
                    onCheckedChange={(enabled) => changeChannel(key, { enabled })}
                  />
                  <div className="min-w-0 flex-1 basis-40">
                    <p className="font-medium">{label}</p>
                    {isSilent && (
                      <p className="text-muted-foreground text-xs">Nothing is sent this way yet.</p>
                    )}
                  </div>
                  {target && (
                    <Input
                      aria-label={`${label}: ${target}`}
                      className="w-72"
                      placeholder={placeholder}
                      value={channel?.target ?? ''}
                      // An address that was saved is known by its ends alone, so it is typed anew.
                      onFocus={({ target: input }) => isSecret && input.select()}
                      onValueChange={(typed) => changeChannel(key, { target: typed })}
                    />
                  )}
                </div>
              )
            })}
          </SettingList>
          <section className="mt-6">
            <h3 className="mb-2 font-medium">Events</h3>
            <Card className="p-0">
              <table className="w-full">
                <thead>
                  <tr className="text-muted-foreground text-xs">
                    <th className="h-9 px-4 text-left font-normal">Tell of</th>
                    {sending.map(({ key, label }) => (
                      <th key={key} className="w-16 text-center font-normal">
                        {key === 'teams' ? 'Teams' : label}
                      </th>
                    ))}
                  </tr>
                </thead>
                <tbody>
                  {groups.map((group) => (
                    <Fragment key={group}>
                      {noticeEvents
                        .filter((event) => event.group === group)
                        .map(({ key, label }) => (
                          <tr key={key} className="border-t">
                            <th className="h-9 px-4 text-left font-normal">
                              <span className="font-medium">{label}</span>{' '}
                              <span className="text-muted-foreground text-xs">
                                {group} · {toldWhen(key)}
                              </span>
                            </th>
                            {sending.map((channel) => (
                              <td key={channel.key}>
                                <span className="flex justify-center">
                                  <Checkbox
                                    aria-label={`${label} by ${channel.label}`}
                                    checked={wanted[key]?.[channel.key] ?? false}
                                    onCheckedChange={(on) =>
                                      edit({
                                        events: {
                                          ...wanted,
                                          [key]: { ...wanted[key], [channel.key]: on },
                                        },
                                      })
                                    }
                                  />
                                </span>
                              </td>
                            ))}
                          </tr>
                        ))}
                    </Fragment>
                  ))}
                </tbody>
              </table>
            </Card>
          </section>
          <SettingList title="Quiet hours">
            <SwitchRow
              label="Wait with notices at night"
              help="They go out when the quiet hours end, by the company's time zone."
              value={quiet.enabled}
              onChange={(enabled) => edit({ quiet_hours: { ...quiet, enabled } })}
            />
            {quiet.enabled && (
              <Field label="From and to" layout="row">
                <div className="flex w-60 gap-2">
                  {(['start', 'end'] as const).map((end) => (
                    <Input
                      key={end}
                      aria-label={end === 'start' ? 'From' : 'To'}
                      value={quiet[end]}
                      onValueChange={(time) => edit({ quiet_hours: { ...quiet, [end]: time } })}
                    />
                  ))}
                </div>
              </Field>
            )}
          </SettingList>
          <SettingList title="Digest">
            <SwitchRow
              label="One letter in place of many"
              help="In place of single e-mails to the default recipient."
              value={digest.enabled}
              onChange={(enabled) => edit({ digest: { ...digest, enabled } })}
            />
            {digest.enabled && (
              <ChoiceRow<string>
                label="How often"
                value={digest.frequency}
                options={frequencies}
                onChange={(frequency) => edit({ digest: { ...digest, frequency } })}
              />
            )}
            {digest.enabled && digest.frequency !== 'daily' && (
              <ChoiceRow
                label="On"
                value={String(digest.day_of_week)}
                options={weekdays}
                onChange={(day) => edit({ digest: { ...digest, day_of_week: Number(day) } })}
              />
            )}
            {digest.enabled && (
              <NumberRow
                label="At"
                suffix="o’clock"
                value={digest.hour}
                onChange={(hour) => edit({ digest: { ...digest, hour } })}
              />
            )}
          </SettingList>
          <section className="mt-6">
            <h3 className="mb-2 font-medium">Escalations</h3>
            <EntryList
              entries={values.escalations}
              onChange={(escalations) => edit({ escalations })}
              blank={() => ({
                id: newEntryId(),
                event: 'invoice.overdue',
                after_hours: 48,
                email: '',
              })}
              addLabel="Add escalation"
              hint="Who hears of it when nobody acts."
              fields={[
                { key: 'event', label: 'Event', kind: 'choice', options: events },
                { key: 'after_hours', label: 'After hours', kind: 'number', suffix: 'hours' },
                { key: 'email', label: 'Email', kind: 'text' },
              ]}
            />
          </section>
          <SettingsSave
            state={panel}
            onSave={() => {
              const { values: open, secrets } = withoutSecrets(values)
              return panel.save({
                success: 'Notification settings saved',
                check: notificationMistake,
                secrets,
                written: open,
              })
            }}
          />
        </>
      )}
    </QueryView>
  )
}
