/*
 * Draws a column of menus for the language, the look of the mailbox and how replies and sending
 * behave. There is no save button: a choice is handed to its setter as soon as it is made. The
 * options come from lists kept beside the settings themselves, so an entry added there appears
 * here and needs its text.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { panePositions, useMailViewPrefs, viewModes } from '../inbox/Mailbox.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { locales, useMailLocale } from '../texts/useMailLocale.tsx'
import { defaultReplies, undoDelays, useMailPreferences } from './preferences.ts'

export default function GeneralSettings() {
  const { t, locale, setLocale, dir } = useMailLocale()
  const { accountId } = useMailAccounts()
  const { preferences, setPreferences } = useMailPreferences()
  // The view settings are asked for with the account, whereas the preferences above take none.
  const [view, setView] = useMailViewPrefs(accountId)
  // The two setters are called differently. setView gets the whole view with one field replaced,
  // so the spread must stay or the other field would be missing, while setPreferences gets just
  // the changed field. The undo delay is a number but the menu works with text, so 10 goes in as
  // '10' and comes back through Number as 10.
  return (
    <div dir={dir}>
      <SettingList>
        <Field label={t('general.language')} layout="row">
          <Select
            options={locales.map(({ code, nativeLabel, label }) => ({
              value: code,
              label: nativeLabel,
              detail: label,
            }))}
            value={locale}
            onValueChange={setLocale}
          />
        </Field>
        <Field label={t('general.density')} layout="row">
          <Select
            options={viewModes.map((value) => ({ value, label: t(`general.${value}`) }))}
            value={view.viewMode}
            onValueChange={(viewMode) => setView({ ...view, viewMode })}
          />
        </Field>
        <Field label={t('general.readingPane')} layout="row">
          <Select
            options={panePositions.map((value) => ({ value, label: t(`general.pane.${value}`) }))}
            value={view.readingPanePosition}
            onValueChange={(readingPanePosition) => setView({ ...view, readingPanePosition })}
          />
        </Field>
        <Field label={t('general.defaultReply')} layout="row">
          <Select
            options={defaultReplies.map((value) => ({ value, label: t(`general.to.${value}`) }))}
            value={preferences.defaultReply}
            onValueChange={(defaultReply) => setPreferences({ defaultReply })}
          />
        </Field>
        <Field label={t('general.undoDelay')} layout="row" help={t('general.undoDelayHelp')}>
          <Select
            options={undoDelays.map((seconds) => ({
              value: String(seconds),
              label: t('general.seconds', { count: seconds }),
            }))}
            value={String(preferences.undoDelay)}
            onValueChange={(seconds) => setPreferences({ undoDelay: Number(seconds) })}
          />
        </Field>
      </SettingList>
    </div>
  )
}
