import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { useMayChangeNotation } from '#core/workspaces/NotationRow.tsx'
import { changeNotation } from '#core/workspaces/notation.ts'
import { currencySymbolFor } from '#lib/currency.ts'
import {
  type LocaleSettings,
  localeChoices,
  localePreview,
  readLocaleSettings,
} from '#lib/ledger/localeSettings.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { ChoiceRow, GroupRow, SwitchRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsObject } from '../settings/useSettingsObject.ts'

const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

/** What a company says for itself. The rest is its workspace's. */
const ownFields: (keyof LocaleSettings)[] = ['language', 'working_days', 'rtl_preview']

export default function LocalizationPanel() {
  const panel = useSettingsObject('locale')
  const { currency } = useFinanceFormats()
  const { edit } = panel
  const values = readLocaleSettings(panel.values)
  const workspaceId = useActiveCompany()?.workspace_id
  const canChange = useMayChangeNotation()
  const save = async () => {
    const shared = panel.changed.filter((key) => !ownFields.includes(key))
    const changes = Object.fromEntries(shared.map((key) => [key, panel.values[key]]))
    if (workspaceId && shared.length > 0) await changeNotation(workspaceId, changes)
    await panel.save({ success: 'Localization saved' })
  }

  const choice = <Key extends keyof typeof localeChoices>(
    key: Key,
    label: string,
    help?: string,
  ) => (
    <ChoiceRow<string>
      label={label}
      help={help}
      disabled={key !== 'language' && !canChange}
      value={values[key]}
      options={localeChoices[key]}
      onChange={(chosen) => edit({ [key]: chosen } as Partial<LocaleSettings>)}
    />
  )
  const toggleDay = (day: number) =>
    edit({
      working_days: values.working_days.includes(day)
        ? values.working_days.filter((each) => each !== day)
        : [...values.working_days, day].sort(),
    })

  return (
    <>
      <Preview values={values} symbol={currencySymbolFor(currency)} />
      <p className="mt-2 text-muted-foreground text-xs">
        Numbers, dates and the time zone are the same in every app of the workspace.
        {!canChange && ' An admin of the workspace can change them.'}
      </p>
      <SettingList title="Numbers and money">
        {choice('number_format', 'Numbers')}
        {choice('currency_position', 'Currency sign')}
        {choice(
          'negative_style',
          'Below zero',
          'Red amounts keep their minus sign: not everyone sees the colour.',
        )}
      </SettingList>
      <SettingList title="Dates and times">
        {choice('date_format', 'Dates')}
        {choice('time_format', 'Times')}
        <Field label="Time zone" layout="row" disabled={!canChange}>
          <div className="w-60">
            <TimezonePicker
              value={values.timezone}
              onChange={(timezone) => edit({ timezone })}
              showDetectButton={false}
            />
          </div>
        </Field>
        <ChoiceRow
          label="Weeks begin on"
          disabled={!canChange}
          value={String(values.first_day_of_week)}
          options={Object.fromEntries(weekdays.map((name, day) => [String(day), name]))}
          onChange={(day) => edit({ first_day_of_week: Number(day) })}
        />
        <GroupRow label="Working days" help="Noted here; nothing counts by them yet.">
          <div className="flex gap-1.5">
            {weekdays.map((name, day) => (
              <button
                key={name}
                type="button"
                aria-label={name}
                aria-pressed={values.working_days.includes(day)}
                onClick={() => toggleDay(day)}
                className={cn(
                  'h-8 min-w-11 rounded-md border bg-field px-2 text-muted-foreground transition-colors hover:border-input',
                  values.working_days.includes(day) &&
                    'border-primary bg-primary-tint font-medium text-foreground',
                )}
              >
                {name.slice(0, 3)}
              </button>
            ))}
          </div>
        </GroupRow>
      </SettingList>
      <SettingList title="Documents">
        {choice(
          'language',
          'Language',
          'Of invoices and other documents for customers. The app itself is in English.',
        )}
        <SwitchRow
          label="Preview right to left"
          value={values.rtl_preview}
          onChange={(rtl_preview) => edit({ rtl_preview })}
        />
      </SettingList>
      <SettingsSave state={panel} onSave={() => save().catch(() => {})} />
    </>
  )
}

function Preview({ values, symbol }: { values: LocaleSettings; symbol: string }) {
  const { money, withSign, date, time } = localePreview(values, symbol)
  const examples = [
    ['Money', money],
    ['Below zero', withSign],
    ['Date', date],
    ['Time', time],
  ] as const
  return (
    <section aria-label="Preview">
      <Card>
        <dl
          dir={values.rtl_preview ? 'rtl' : 'ltr'}
          className="grid grid-cols-4 gap-4 max-md:grid-cols-2"
        >
          {examples.map(([label, text]) => (
            <div key={label} className="min-w-0">
              <dt className="text-muted-foreground text-xs">{label}</dt>
              <dd
                className={cn(
                  'wrap-anywhere font-medium tabular-nums',
                  label === 'Below zero' && values.negative_style === 'red' && 'text-destructive',
                )}
              >
                {text}
              </dd>
            </div>
          ))}
        </dl>
      </Card>
    </section>
  )
}
