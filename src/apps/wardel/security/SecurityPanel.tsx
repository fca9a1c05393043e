/*
 * Edits the security settings: rules for passwords, limits on sessions and lists of addresses.
 * useSetting supplies the stored values, and SettingForm hands the current values and an edit
 * function to the render function, where each field reports just its own key. Settings marked with
 * NotInForce can be edited and kept like the others. A separate query finds out whether the
 * project is hosted, which adds a notice above the form.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { ListField } from '../parts/ListField.tsx'
import { NotInForce, SettingForm } from '../parts/SettingForm.tsx'
import { settingRules } from '../parts/settingRules.ts'
import { useSetting } from '../parts/useSetting.ts'

/**
 * The proposal in the rules gives the form its type, so the keys used below are checked against
 * the setting's own fields.
 */
const rule = settingRules.security_settings
type Security = typeof rule.proposal

/**
 * Depends on no table and never goes stale, so once it is known, it isn't asked for again merely
 * because of its age.
 */
export const hostKind = tableQuery({
  key: ['is-hosted'],
  tables: [],
  staleTime: Number.POSITIVE_INFINITY,
  read: () => callDatabase('is_hosted', {}),
})

/**
 * The order matters: the panel shows the first three under passwords and the rest under sessions,
 * by position. A new password rule has to go among the first three and the slices below have to
 * move with it. Entries without isObeyed get the NotInForce mark.
 */
const switches: { key: keyof Security; label: string; isObeyed?: boolean }[] = [
  { key: 'requireUppercase', label: 'Passwords need a capital letter', isObeyed: true },
  { key: 'requireNumbers', label: 'Passwords need a digit', isObeyed: true },
  { key: 'requireSpecialChars', label: 'Passwords need a special character', isObeyed: true },
  { key: 'require2FA', label: 'Everyone signs in with a second factor' },
  { key: 'exportAdminOnly', label: 'Only admins export data' },
]

/** Rules for passwords, sessions and addresses. */
export default function SecurityPanel() {
  const setting = useSetting('security_settings', rule)
  // Undefined until the answer is there, so the notice stays away while loading.
  const { data: isHosted } = useQuery(hostKind)
  return (
    <>
      {isHosted && (
        <Notice className="mb-5 max-w-3xl">
          This is a hosted project, which keeps its own rules for passwords and new accounts. Set
          them there too: those here hold for no password that is chosen there.
        </Notice>
      )}
      <SettingForm label="Security" setting={setting}>
        {(values, edit) => {
          // Draws one entry of the switches list. The computed key makes the edit a change of that
          // one setting.
          const row = ({ key, label, isObeyed }: (typeof switches)[number]) => (
            <Field
              key={key}
              layout="row"
              label={
                <span className="flex items-center gap-2">
                  {label} {!isObeyed && <NotInForce />}
                </span>
              }
            >
              <Switch
                checked={Boolean(values[key])}
                onCheckedChange={(checked) => edit({ [key]: checked })}
              />
            </Field>
          )
          // Passes on the text as typed, without turning it into a number, so that a half-typed or
          // emptied field isn't rewritten under the cursor. String() lets the same field show a
          // stored number and edited text alike.
          const number = (key: keyof Security, label: React.ReactNode, help?: string) => (
            <Field layout="row" name={key} label={label} help={help}>
              <Input
                name={key}
                inputMode="numeric"
                className="w-24 text-right tabular-nums"
                value={String(values[key])}
                onValueChange={(text) => edit({ [key]: text })}
              />
            </Field>
          )
          // The two slices share the boundary 3; together they cover the list without a gap or an
          // overlap.
          return (
            <>
              <SettingList title="Passwords">
                {number('minPasswordLength', 'Least length', 'Holds for new passwords.')}
                {switches.slice(0, 3).map(row)}
              </SettingList>
              <SettingList title="Sessions">
                {number('maxSessionHours', 'Hours until people sign in anew')}
                {number(
                  'maxConcurrentSessions',
                  <span className="flex items-center gap-2">
                    Sessions at once <NotInForce />
                  </span>,
                )}
                {switches.slice(3).map(row)}
              </SettingList>
              <SettingList title="Addresses">
                <ListField
                  name="ipAllowlist"
                  label={
                    <span className="flex items-center gap-2">
                      Allowed addresses <NotInForce />
                    </span>
                  }
                  help="One a line."
                  value={values.ipAllowlist}
                  onChange={(ipAllowlist) => edit({ ipAllowlist })}
                />
                <ListField
                  name="ipBlocklist"
                  label={
                    <span className="flex items-center gap-2">
                      Blocked addresses <NotInForce />
                    </span>
                  }
                  help="One a line."
                  value={values.ipBlocklist}
                  onChange={(ipBlocklist) => edit({ ipBlocklist })}
                />
              </SettingList>
            </>
          )
        }}
      </SettingForm>
    </>
  )
}
