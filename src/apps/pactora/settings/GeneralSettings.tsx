/*
 * Lays out the general contract settings in three lists, for the organization, the region and the
 * branding. The workspace supplies its id and time zone, the contract figures supply the
 * currencies, and the contract settings hold the rest. Changes therefore leave by different ways:
 * the currency through saveSumCurrency, the time zone through changeNotation, and the brand color,
 * text fields and logo switch through the contract settings. A new row has to use the writer that
 * belongs to its value.
 */
import { RatesButton, saveSumCurrency } from '#apps/dealwright/public.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { NotationRow } from '#core/workspaces/NotationRow.tsx'
import { changeNotation } from '#core/workspaces/notation.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useContractFigures } from '../records/figures.ts'
import { NotInForce, SettingRow, SettingSwitch, SettingTextField } from './controls.tsx'
import { ResetButton } from './ResetButton.tsx'
import { useContractSettings } from './useContractSettings.ts'

export default function GeneralSettings() {
  const { currentWorkspace } = useWorkspace()
  // Undefined until the figures arrive. The currency picker then shows USD but stays disabled, so
  // nobody changes a currency that was not read yet.
  const { data: figures } = useContractFigures()
  // Whoever may not change settings sees the time zone as plain text instead of a picker, with
  // underscores turned into spaces: America/New_York reads America/New York.
  const { canChange, getSetting, setSetting } = useContractSettings()
  const workspaceId = currentWorkspace?.id ?? ''
  // An empty color falls back like a missing one, because of || instead of ??. The fallback is for
  // display and is not stored by showing it.
  const brandColor = String(getSetting('general.brandColor') || '#111827')
  // The exchange rates row needs a currency other than the base: with EUR as base, EUR and USD
  // show it, EUR alone hides it. The color button is not disabled for readers, so its handler
  // checks canChange itself before it stores the color in lower case.
  return (
    <>
      <SettingList title="Organization">
        <SettingTextField
          settingKey="general.orgName"
          label="Organization Name"
          description="Your company or team name as displayed in contracts"
        />
        <SettingTextField
          settingKey="general.prefix"
          label="Contract Prefix"
          description="Prefix used for auto-generated contract numbers (e.g. PAC-001)"
          className="w-28"
        />
        <SettingRow
          label="Default Currency"
          description="For the value of new contracts and for all sums, as in the CRM"
        >
          <CurrencyPicker
            value={figures?.currency ?? 'USD'}
            disabled={!canChange || !figures}
            onChange={(code) => saveSumCurrency(workspaceId, code)}
          />
        </SettingRow>
        {canChange && figures?.currencies.some((code) => code !== figures.currency) && (
          <SettingRow
            label="Exchange Rates"
            description="What contracts in other currencies count for in the sums"
          >
            <RatesButton
              workspaceId={workspaceId}
              canEdit
              base={figures.currency}
              currencies={figures.currencies}
              missing={figures.missing}
            />
          </SettingRow>
        )}
      </SettingList>
      <SettingList title="Regional & Locale">
        <SettingRow label="Timezone" description="By which days begin and end, in every app">
          {canChange ? (
            <TimezonePicker
              value={currentWorkspace?.timezone ?? 'UTC'}
              onChange={(timezone) => changeNotation(workspaceId, { timezone })}
              placeholder="Select timezone"
            />
          ) : (
            (currentWorkspace?.timezone ?? 'UTC').replaceAll('_', ' ')
          )}
        </SettingRow>
        <NotationRow choice="date_format" label="Date Format" />
        <NotInForce label="Language" description="Platform display language" />
      </SettingList>
      <SettingList title="Branding">
        <SettingRow
          label="Brand Color"
          description="Primary color used in generated documents and exports"
        >
          <ColorButton
            label="Brand Color"
            value={brandColor}
            onChange={(value) =>
              canChange && setSetting({ key: 'general.brandColor', value: value.toLowerCase() })
            }
          />
        </SettingRow>
        <SettingSwitch
          settingKey="general.showLogo"
          label="Show Logo on Contracts"
          description="Include your logo in contract PDFs and exports"
        />
      </SettingList>
      <ResetButton />
    </>
  )
}
