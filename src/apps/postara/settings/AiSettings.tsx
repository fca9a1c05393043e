/*
 * Sets whether AI may read a mailbox and which AI helpers are on. The permission belongs to the
 * account row and is written to the database as a time in ai_since; the other choices go through
 * setPreferences. That time also governs the view, since some of the helpers can't be changed
 * until it is set.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { tonePreferences, useMailPreferences } from './preferences.ts'

export default function AiSettings() {
  const { t, dir } = useMailLocale()
  const { account, isOwn } = useMailAccounts()
  const { preferences, setPreferences } = useMailPreferences()
  // Permission is a moment, not a flag: switching on stores the current time as an ISO string and
  // switching off stores null. Switching off and on again therefore starts from a new time and the
  // earlier one is lost. The update needs an account; the switch that calls this is disabled
  // unless the mailbox is the user's own.
  const allow = (mayRead: boolean) =>
    write({
      run: async () =>
        dataOf(
          await supabase
            .from('postara_accounts')
            .update({ ai_since: mayRead ? new Date().toISOString() : null })
            .eq('id', account!.id)
            .select('id')
            .single(),
        ),
      changes: ['postara_accounts'],
    })
  // The permission switch reads ai_since as yes or no. Smart compose and the tone are disabled
  // without it but go on showing the stored preference, so a choice made earlier is not reset by
  // withdrawing permission. Smart replies can be switched either way. Each control passes
  // setPreferences the one key it changes.
  return (
    <div dir={dir}>
      <SettingList>
        <Switch
          label={t('ai.allow', { address: account?.address ?? t('connect.yourMailbox') })}
          description={t(isOwn ? 'ai.allowDesc' : 'settings.ownOnly')}
          disabled={!isOwn}
          checked={Boolean(account?.ai_since)}
          onCheckedChange={allow}
        />
        <Switch
          label={t('ai.smartReplies')}
          description={t('ai.smartRepliesDesc')}
          checked={preferences.smartRepliesEnabled}
          onCheckedChange={(smartRepliesEnabled) => setPreferences({ smartRepliesEnabled })}
        />
        <Switch
          label={t('ai.smartCompose')}
          description={t('ai.smartComposeDesc')}
          disabled={!account?.ai_since}
          checked={preferences.smartComposeEnabled}
          onCheckedChange={(smartComposeEnabled) => setPreferences({ smartComposeEnabled })}
        />
        <Field label={t('ai.tone')} layout="row">
          <Select
            disabled={!account?.ai_since}
            options={tonePreferences.map((value) => ({ value, label: t(`tone.${value}`) }))}
            value={preferences.tonePreference}
            onValueChange={(tonePreference) => setPreferences({ tonePreference })}
          />
        </Field>
      </SettingList>
    </div>
  )
}
