import { format as formatDay } from 'date-fns'
import { ArrowRight } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Flag } from '#core/ui/Flag.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useEquity } from '../../EquityProvider.tsx'
import {
  dateFormats,
  diffRegionPresets,
  type RegionCode,
  regionProfiles,
} from '../regionProfiles.ts'
import { useEquitySettings } from '../useEquitySettings.ts'

const regions = Object.values(regionProfiles).map(({ code, label, flag }) => ({
  value: code,
  label,
  icon: <Flag>{flag}</Flag>,
}))

/** One locale for each way of writing numbers. */
const locales = ['en-US', 'en-IN', 'de-DE', 'fr-FR', 'de-CH']
const example = (locale: string) => new Intl.NumberFormat(locale).format(1234567.89)

export default function RegionPanel() {
  const { companyId, canEdit } = useEquity()
  const { settings, updateSettings } = useEquitySettings(companyId)
  const { region, currency, locale, dateFormat, equity } = settings

  const changeRegion = async (next: RegionCode) => {
    if (next === region) return
    const { label, ...profile } = regionProfiles[next]
    const changes = diffRegionPresets(region, next)
    const agreed = await confirm({
      title: `Change the region to ${label}?`,
      description: changes.length > 0 && (
        <>
          These follow the region. Amounts that were entered keep their figures.
          <dl className="mt-3 grid grid-cols-[auto_1fr] gap-x-4 gap-y-1.5">
            {changes.map(({ label: name, from, to }) => (
              <div key={name} className="contents">
                <dt>{name}</dt>
                <dd className="text-foreground">
                  {from} <ArrowRight aria-label="to" className="inline size-3" /> {to}
                </dd>
              </div>
            ))}
          </dl>
        </>
      ),
      confirmLabel: 'Change region',
    })
    if (!agreed) return
    await updateSettings({
      region: next,
      currency: profile.currency,
      locale: profile.locale,
      dateFormat: profile.dateFormat,
      equity: { ...equity, taxModel: profile.taxModel },
    })
  }

  const knownLocales = locales.some((known) => example(known) === example(locale))
    ? locales.map((known) => (example(known) === example(locale) ? locale : known))
    : [locale, ...locales]

  return (
    <>
      <SettingList>
        <Field
          layout="row"
          label="Region"
          help="Sets the formats below, the words for shares, and the tax rules for estimates."
          disabled={!canEdit}
        >
          <Select options={regions} value={region} onValueChange={changeRegion} className="w-60" />
        </Field>
      </SettingList>
      <SettingList title="Formats">
        <Field
          layout="row"
          label="Currency"
          help="Amounts are shown in it. They are not converted."
          disabled={!canEdit}
        >
          <CurrencyPicker
            value={currency}
            onChange={(code) => updateSettings({ currency: code })}
            disabled={!canEdit}
            className="w-60"
          />
        </Field>
        <Field layout="row" label="Numbers" disabled={!canEdit}>
          <Select
            options={knownLocales.map((known) => ({ value: known, label: example(known) }))}
            value={locale}
            onValueChange={(next) => updateSettings({ locale: next })}
            className="w-60 tabular-nums"
          />
        </Field>
        <Field layout="row" label="Dates" disabled={!canEdit}>
          <Select
            options={dateFormats.map((pattern) => ({
              value: pattern,
              label: formatDay(new Date(2027, 11, 31), pattern),
            }))}
            value={dateFormat}
            onValueChange={(next) => updateSettings({ dateFormat: next })}
            className="w-60 tabular-nums"
          />
        </Field>
      </SettingList>
    </>
  )
}
