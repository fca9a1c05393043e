import { Check } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { readObject } from '#lib/read.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { companyColors } from '../companies/companyColors.ts'
import { type Appearance, appearanceKey, readAppearance } from '../frame/appearance.ts'
import { saveCompanySettings } from '../frame/companies.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { ChoiceRow, GroupRow, SwitchRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'

const themes: Record<Appearance['theme'], string> = {
  system: 'Match system',
  light: 'Light',
  dark: 'Dark',
}
const densities: { value: Appearance['density']; label: string; description: string }[] = [
  { value: 'comfortable', label: 'Comfortable', description: 'Roomy spacing, larger hit areas.' },
  { value: 'cozy', label: 'Cozy', description: 'Balanced density (default).' },
  {
    value: 'compact',
    label: 'Compact',
    description: 'Tightest grid, fits more rows on screen.',
  },
]
const motions: Record<Appearance['animation'], string> = {
  full: 'Full motion',
  reduced: 'Reduced motion',
  off: 'Off',
}
const sizes = { 85: 'Small', 100: 'Normal', 110: 'Large', 125: 'Larger' }

/** "saved", for two seconds after the last save. */
function useSavedMark(): [boolean, () => void] {
  const [isShown, setShown] = useState(false)
  const timer = useRef<number>(undefined)
  useEffect(() => () => window.clearTimeout(timer.current), [])
  const show = () => {
    window.clearTimeout(timer.current)
    setShown(true)
    timer.current = window.setTimeout(() => setShown(false), 2000)
  }
  return [isShown, show]
}

export default function BrandingAppearancePanel() {
  const company = useActiveCompany()
  const canSave = useMay('settings.edit')
  const own = readObject(company?.settings).appearance
  const stored = useMemo(() => readAppearance(own), [own])
  const { values, changed, edit, discard, settle } = useEdits('fiscora-appearance', stored)
  const [isSaved, showSaved] = useSavedMark()

  const save = async () => {
    try {
      localStorage.setItem(appearanceKey, JSON.stringify(values))
    } catch {
      // It only counts while no company is open.
    }
    try {
      if (company) await saveCompanySettings(company.id, { appearance: values })
    } catch (cause) {
      financeToast.error(cause, 'Could not save appearance')
      return
    }
    await settle('ledgra_companies')
    showSaved()
    financeToast.success('Appearance saved', { id: 'fiscora-appearance-saved' })
  }

  const parts = [
    ['sidebar_show_numbers', 'Counts beside the sidebar’s entries', ''],
    ['topbar_show_search', 'Search in the top bar', 'fiscora-topbar-search'],
    ['topbar_show_currency', 'Currency in the top bar', 'fiscora-topbar-currency'],
    ['topbar_show_notifications', 'Notifications in the top bar', 'fiscora-topbar-notifications'],
    ['topbar_show_ai', 'AI in the top bar', 'fiscora-topbar-ai'],
  ] as const

  return (
    <div className="fiscora-appearance-panel">
      <SettingList title="Look">
        <div className="flex items-center justify-between gap-6">
          <span className="font-medium">Theme</span>
          <SegmentedControl
            label="Theme"
            value={values.theme}
            onValueChange={(theme) => edit({ theme })}
            options={Object.entries(themes).map(([value, label]) => ({
              value: value as Appearance['theme'],
              label,
            }))}
          />
        </div>
        <GroupRow label="Accent">
          <ColorPalette
            label="Accent"
            value={values.accent}
            onChange={(accent) => edit({ accent })}
            presets={companyColors}
          />
        </GroupRow>
        <ChoiceRow
          label="Text size"
          value={String(values.font_scale)}
          options={{
            ...sizes,
            ...(!(values.font_scale in sizes) && { [values.font_scale]: `${values.font_scale}%` }),
          }}
          onChange={(scale) => edit({ font_scale: Number(scale) })}
        />
        <ChoiceRow
          label="Motion"
          value={values.animation}
          options={motions}
          onChange={(animation) => edit({ animation })}
        />
      </SettingList>
      <section className="mt-6">
        <h3 className="mb-2 font-medium">Density</h3>
        <OptionCardPicker
          aria-label="Density"
          columns={3}
          value={values.density}
          onChange={(density) => edit({ density })}
          options={densities}
        />
      </section>
      <SettingList title="Sidebar and top bar">
        <SwitchRow
          label="Start with the sidebar collapsed"
          value={values.sidebar_default === 'collapsed'}
          onChange={(on) => edit({ sidebar_default: on ? 'collapsed' : 'expanded' })}
        />
        {parts.map(([key, label, mark]) => (
          <SwitchRow
            key={key}
            label={label}
            // Hidden parts are on the page too.
            help={!mark || document.querySelector(`.${mark}`) ? undefined : 'There is none yet.'}
            value={values[key]}
            onChange={(on) => edit({ [key]: on })}
          />
        ))}
      </SettingList>
      <SettingsSave state={{ isDirty: changed.length > 0, canSave, discard }} onSave={save} />
      {isSaved && (
        <p role="status" className="mt-2 flex items-center gap-1 text-success text-xs">
          <Check aria-hidden className="size-3.5" /> saved
        </p>
      )}
    </div>
  )
}
