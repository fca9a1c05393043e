/*
 * Draws a switch for each entry of privacyToggles and hands a change to setPrivacy at once,
 * without a save button. The entries decide which switches there are and in what order.
 */
import { Shield } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { privacyToggles, setPrivacy, usePrivacy } from './privacy.ts'

/** What the mailbox that is shown does on this device. */
export default function PrivacyControls() {
  const { t, dir } = useMailLocale()
  return (
    <div dir={dir} className="grid gap-3">
      <p className="flex gap-2 text-muted-foreground">
        <Shield aria-hidden className="mt-0.5 size-4 shrink-0" />
        {t('privacy.intro')}
      </p>
      <SettingList>
        {privacyToggles.map((toggle) => (
          <PrivacySwitch key={toggle.id} {...toggle} />
        ))}
      </SettingList>
    </div>
  )
}

/**
 * A component of its own because usePrivacy is a hook, which mustn't be called inside the map
 * above. The id leads to everything else: an entry 'x' reads the setting 'x' and needs the texts
 * 'privacy.x' and 'privacy.xDesc'.
 */
function PrivacySwitch({ id, icon: Icon }: (typeof privacyToggles)[number]) {
  const { t } = useMailLocale()
  const { accountId } = useMailAccounts()
  const value = usePrivacy(id)
  return (
    <div className="flex items-start gap-3">
      <Icon aria-hidden className="mt-0.5 size-4 text-muted-foreground" />
      <Switch
        id={`pref-${id}`}
        label={t(`privacy.${id}`)}
        description={t(`privacy.${id}Desc`)}
        checked={value}
        onCheckedChange={(on) => setPrivacy(accountId, id, on)}
      />
    </div>
  )
}
