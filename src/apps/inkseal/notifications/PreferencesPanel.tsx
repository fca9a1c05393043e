import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { useInksealNotifications } from './useInksealNotifications.ts'

const mails = [
  ['email_on_signed', 'Someone signs'],
  ['email_on_completed', 'Everyone has signed'],
  ['email_on_declined', 'A signer declines'],
  ['email_on_viewed', 'A signer opens an agreement'],
  ['email_on_comment', 'Someone comments'],
  ['email_on_expired', 'The time to sign runs out'],
  ['email_on_assigned', 'Something is given to you'],
  ['email_on_failed', 'Something that runs by itself fails'],
] as const

type Preferences = Pick<
  ReturnType<typeof useInksealNotifications>,
  'preferences' | 'updatePreferences' | 'requestPushPermission'
>

/** What someone is written about, and when. Everything takes effect at once. */
export function PreferencesPanel({
  preferences,
  updatePreferences,
  requestPushPermission,
}: Preferences) {
  const { digest_frequency, quiet_hours_start, quiet_hours_end, push_enabled } = preferences
  const isMailed = digest_frequency !== 'never'
  return (
    <div>
      <SettingList title="E-mail">
        <Field label="How often" layout="row">
          <Select
            className="w-40"
            value={digest_frequency}
            onValueChange={(digest) => void updatePreferences({ digest_frequency: digest })}
            options={[
              { value: 'instant', label: 'At once' },
              { value: 'daily', label: 'Every morning' },
              { value: 'weekly', label: 'Every Monday' },
              { value: 'never', label: 'Never' },
            ]}
          />
        </Field>
        {isMailed &&
          mails.map(([key, label]) => (
            <Field key={key} label={label} layout="row">
              <Switch
                checked={preferences[key]}
                onCheckedChange={(isOn) => void updatePreferences({ [key]: isOn })}
              />
            </Field>
          ))}
        {digest_frequency === 'instant' && (
          <Field label="Quiet hours" layout="row" help="Letters wait until they are over.">
            <span className="flex items-center gap-2">
              <Switch
                aria-label="Quiet hours"
                checked={quiet_hours_start !== null}
                onCheckedChange={(isOn) =>
                  void updatePreferences({
                    quiet_hours_start: isOn ? '20:00' : null,
                    quiet_hours_end: isOn ? '08:00' : null,
                  })
                }
              />
            </span>
          </Field>
        )}
        {digest_frequency === 'instant' && quiet_hours_start !== null && (
          <div className="flex items-center justify-end gap-2">
            {(['quiet_hours_start', 'quiet_hours_end'] as const).map((key) => (
              <Input
                key={key}
                type="time"
                aria-label={key === 'quiet_hours_start' ? 'From' : 'Until'}
                className="w-28"
                value={(key === 'quiet_hours_start' ? quiet_hours_start : quiet_hours_end) ?? ''}
                onValueChange={(time) => time && void updatePreferences({ [key]: time })}
              />
            ))}
          </div>
        )}
      </SettingList>
      <SettingList title="On this device">
        <Field label="Desktop notifications" layout="row" help="While this page is open.">
          <Switch
            checked={push_enabled}
            onCheckedChange={(isOn) =>
              void (isOn ? requestPushPermission() : updatePreferences({ push_enabled: false }))
            }
          />
        </Field>
      </SettingList>
    </div>
  )
}
