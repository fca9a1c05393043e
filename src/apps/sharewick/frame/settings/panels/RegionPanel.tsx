import { ArrowRight } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Flag } from '#core/ui/Flag.tsx'
import { Select } from '#core/ui/Select.tsx'
import { NotationRow } from '#core/workspaces/NotationRow.tsx'
import { useEquity } from '../../EquityProvider.tsx'
import { diffRegionPresets, type RegionCode, regionProfiles } from '../regionProfiles.ts'
import { useEquitySettings } from '../useEquitySettings.ts'

const regions = Object.values(regionProfiles).map(({ code, label, flag }) => ({
  value: code,
  label,
  icon: <Flag>{flag}</Flag>,
}))

export default function RegionPanel() {
  const { companyId, canEdit } = useEquity()
  const { settings, updateSettings } = useEquitySettings(companyId)
  const { region, currency, equity } = settings

  const changeRegion = async (next: RegionCode) => {
    if (next === region) return
    const { label, ...profile } = regionProfiles[next]
    // Days are written as the workspace has them, wherever this company sits.
    const changes = diffRegionPresets(region, next).filter(({ label }) => label !== 'Date Format')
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
      equity: { ...equity, taxModel: profile.taxModel },
    })
  }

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
        <NotationRow choice="number_format" label="Numbers" />
        <NotationRow choice="date_format" label="Dates" />
      </SettingList>
    </>
  )
}
