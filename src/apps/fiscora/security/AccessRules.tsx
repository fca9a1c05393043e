import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { NumberRow, SwitchRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useAdminSettings } from '../settings/useAdminSettings.ts'
import { readSecuritySettings, securityMistake } from './securitySettings.ts'

export function AccessRules() {
  const panel = useAdminSettings('security', readSecuritySettings)
  const { values, edit, query } = panel
  return (
    <QueryView query={query} failure="The rules could not be loaded." isEmpty={() => false}>
      {() => (
        <>
          <Notice>
            These rules are written down for everyone who runs the books. Signing in doesn’t enforce
            them yet.
          </Notice>
          <SettingList>
            <NumberRow
              label="Sign out after"
              suffix="minutes"
              value={values.session_minutes}
              onChange={(session_minutes) => edit({ session_minutes })}
            />
            <SwitchRow
              label="Ask for the password before sensitive steps"
              value={values.reauth_for_sensitive}
              onChange={(reauth_for_sensitive) => edit({ reauth_for_sensitive })}
            />
            <SwitchRow
              label="Two-factor sign-in for everyone"
              value={values.enforce_2fa}
              onChange={(enforce_2fa) => edit({ enforce_2fa })}
            />
            <SwitchRow
              label="Single sign-on"
              value={values.sso_enabled}
              onChange={(sso_enabled) => edit({ sso_enabled })}
            />
            <Field label="Allowed addresses" help="One a line, as in 203.0.113.7 or 10.0.0.0/8.">
              <Textarea
                value={values.ip_allowlist.join('\n')}
                onChange={({ target }) => edit({ ip_allowlist: target.value.split('\n') })}
              />
            </Field>
          </SettingList>
          <SettingsSave
            state={panel}
            onSave={() =>
              panel.save({ success: 'Security settings saved', check: securityMistake })
            }
          />
        </>
      )}
    </QueryView>
  )
}
