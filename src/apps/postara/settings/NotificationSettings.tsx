/*
 * Sets how new mail makes itself known, in two groups that are stored apart. The upper switches go
 * to the mail preferences, the lower ones to the alerts column of the account's row, and those
 * show only for a mailbox of the user's own. Desktop notifications need both the saved preference
 * and the browser's permission, so their switch is on only if the two agree.
 */
import { useState } from 'react'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readAlertPrefs } from '../inbox/useNewMail.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { useMailPreferences } from './preferences.ts'

/**
 * The first test keeps browsers without the Notification API from throwing on the second; for them
 * the answer is false.
 */
const mayTell = () => 'Notification' in globalThis && Notification.permission === 'granted'

export default function NotificationSettings() {
  const { t, dir } = useMailLocale()
  const { account, isOwn } = useMailAccounts()
  const { preferences, setPreferences } = useMailPreferences()
  // Undefined also hides the lower switches, and that is what lets setAlerts count on an account
  // being there.
  const alerts = account && isOwn ? readAlertPrefs(account) : undefined
  // The column is replaced as a whole, so the present alerts are spread in first: changing enabled
  // to false sends only_unread along as it was.
  const setAlerts = (change: object) =>
    write({
      // An update that matches no row is no error by itself in Supabase. Asking for the single
      // changed row makes it one, which dataOf then gets to see.
      run: async () =>
        dataOf(
          await supabase
            .from('postara_accounts')
            .update({ alerts: { ...alerts, ...change } as unknown as Json })
            .eq('id', account!.id)
            .select('id')
            .single(),
        ),
      changes: ['postara_accounts'],
    })
  // On from the beginning, but a browser asks its user first.
  const [isAllowed, setAllowed] = useState(mayTell)
  // The browser is asked only when switching on. If it says no, the saved preference stays as it
  // was and a toast tells why the switch didn't move; switching off needs no permission.
  const switchOn = async (desktopNotifications: boolean) => {
    if (
      desktopNotifications &&
      'Notification' in globalThis &&
      (await Notification.requestPermission()) !== 'granted'
    ) {
      toast.error(t('notifications.refused'))
      return
    }
    // The permission isn't React state, so it has to be read again after the question. Without
    // this the switch would stay off until the next mount, although the user had just agreed.
    setAllowed(mayTell())
    await setPreferences({ desktopNotifications })
  }
  // The two times show only while quiet hours are on. Switching them off passes on that one field,
  // without clearing the times.
  return (
    <div dir={dir}>
      <SettingList title={t('notifications.device')}>
        <Switch
          label={t('notifications.desktop')}
          description={t('notifications.desktopDesc')}
          checked={preferences.desktopNotifications && isAllowed}
          onCheckedChange={switchOn}
        />
        <Switch
          label={t('notifications.sound')}
          checked={preferences.soundEnabled}
          onCheckedChange={(soundEnabled) => setPreferences({ soundEnabled })}
        />
        <div className="grid gap-2">
          <Switch
            label={t('notifications.quiet')}
            checked={preferences.quietHoursEnabled}
            onCheckedChange={(quietHoursEnabled) => setPreferences({ quietHoursEnabled })}
          />
          {preferences.quietHoursEnabled && (
            <span className="flex items-center gap-2">
              <Input
                type="time"
                className="w-28"
                aria-label={t('notifications.quietFrom')}
                value={preferences.quietHoursStart}
                onValueChange={(quietHoursStart) => setPreferences({ quietHoursStart })}
              />
              –
              <Input
                type="time"
                className="w-28"
                aria-label={t('notifications.quietUntil')}
                value={preferences.quietHoursEnd}
                onValueChange={(quietHoursEnd) => setPreferences({ quietHoursEnd })}
              />
            </span>
          )}
        </div>
      </SettingList>
      {alerts && (
        <SettingList title={account?.address}>
          <Switch
            label={t('notifications.mailbox')}
            checked={alerts.enabled}
            onCheckedChange={(enabled) => setAlerts({ enabled })}
          />
          <Switch
            label={t('notifications.onlyUnread')}
            checked={alerts.only_unread}
            onCheckedChange={(only_unread) => setAlerts({ only_unread })}
          />
        </SettingList>
      )}
    </div>
  )
}
