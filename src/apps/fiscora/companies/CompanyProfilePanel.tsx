import { Trash2, Upload } from 'lucide-react'
import { useMemo, useRef } from 'react'
import { useS3Upload } from '#core/files/useS3Upload.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { KnownLogo } from '#core/workspaces/KnownLogo.tsx'
import { useMayChangeNotation } from '#core/workspaces/NotationRow.tsx'
import { changeNotation } from '#core/workspaces/notation.ts'
import { changeDocumentTemplates, readDocumentSettings } from '#lib/ledger/documentTemplates.ts'
import { isColor } from '#lib/ledger/invoiceDesign.ts'
import { readLocaleSettings } from '#lib/ledger/localeSettings.ts'
import { readObject, readText } from '#lib/read.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { CompanyAvatar } from '../frame/CompanyAvatar.tsx'
import type { FinanceCompany } from '../frame/companies.ts'
import { useActiveCompany, useUpdateCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { accountingBases } from '../ledger/policy/accountingPolicy.ts'
import { ChoiceRow, GroupRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { CountryPicker } from '../setup/CountryPicker.tsx'
import { companyColors } from './companyColors.ts'
import { logoKey, logoMistake } from './companyLogo.ts'

function profileOf(company: FinanceCompany) {
  const address = readObject(company.address)
  const settings = readObject(company.settings)
  return {
    name: company.name,
    legal_name: company.legal_name ?? '',
    tax_id: company.tax_id ?? '',
    industry: company.industry ?? '',
    logo_url: company.logo_url ?? '',
    address_line1: readText(address.line1, ''),
    address_line2: readText(address.line2, ''),
    city: readText(address.city, ''),
    state: readText(address.state, ''),
    zip: readText(address.zip, ''),
    country: readText(address.country, ''),
    basis: readText(readObject(settings.accounting_policy).basis, 'accrual'),
    timezone: readLocaleSettings(settings.locale).timezone,
    color: readDocumentSettings(settings).brand_color,
  }
}
type Profile = ReturnType<typeof profileOf>

/** The keys of the settings that hold the rest of a profile, each beside what else stands there. */
function settingsOf(company: FinanceCompany, { basis, color }: Profile) {
  const settings = readObject(company.settings)
  const before = profileOf(company)
  return {
    ...settings,
    ...(basis !== before.basis && {
      accounting_policy: { ...readObject(settings.accounting_policy), basis },
    }),
    ...(color !== before.color &&
      changeDocumentTemplates(settings, { shared: { brand_color: color } })),
  }
}

export default function CompanyProfilePanel() {
  const company = useActiveCompany()
  return company && <CompanyProfile key={company.id} company={company} />
}

function CompanyProfile({ company }: { company: FinanceCompany }) {
  const canSave = useMay('settings.edit')
  const mayChangeNotation = useMayChangeNotation()
  const updateCompany = useUpdateCompany()
  const stored = useMemo(() => profileOf(company), [company])
  const { values, changed, edit, discard, settle } = useEdits('fiscora-company-profile', stored)

  const save = async () => {
    if (!values.name.trim()) return financeToast.error('Enter the name of the company.')
    if (!isColor(values.color)) return financeToast.error('Choose a colour such as #16a34a')
    const orNull = (text: string) => text.trim() || null
    try {
      if (changed.includes('timezone')) {
        await changeNotation(company.workspace_id, { timezone: values.timezone })
      }
      await updateCompany.mutateAsync({
        id: company.id,
        name: values.name.trim(),
        legal_name: orNull(values.legal_name),
        tax_id: orNull(values.tax_id),
        industry: orNull(values.industry),
        logo_url: orNull(values.logo_url),
        address: {
          line1: values.address_line1,
          line2: values.address_line2,
          city: values.city,
          state: values.state,
          zip: values.zip,
          country: values.country,
        },
        settings: settingsOf(company, values),
      })
    } catch {
      // Told by the change itself.
      return
    }
    await settle('ledgra_companies')
    financeToast.success('Company profile saved')
  }

  const text = (key: keyof Profile) => ({
    value: values[key],
    onValueChange: (typed: string) => edit({ [key]: typed }),
  })

  return (
    <>
      <SettingList title="Identity">
        <LogoField
          company={company}
          value={values.logo_url}
          onChange={(logo_url) => edit({ logo_url })}
        />
        <div className="grid grid-cols-2 gap-4">
          <Field label="Name">
            <Input {...text('name')} />
          </Field>
          <Field label="Legal name" optional>
            <Input {...text('legal_name')} />
          </Field>
          <Field label="Tax ID" optional>
            <Input {...text('tax_id')} />
          </Field>
          <Field label="Industry" optional>
            <Input {...text('industry')} />
          </Field>
        </div>
      </SettingList>
      <SettingList title="Address">
        <div className="grid grid-cols-6 gap-4">
          <Field label="Street" className="col-span-3">
            <Input {...text('address_line1')} autoComplete="address-line1" />
          </Field>
          <Field label="Building, floor" optional className="col-span-3">
            <Input {...text('address_line2')} autoComplete="address-line2" />
          </Field>
          <Field label="Postal code" className="col-span-2">
            <Input {...text('zip')} autoComplete="postal-code" />
          </Field>
          <Field label="City" className="col-span-4">
            <Input {...text('city')} />
          </Field>
          <Field label="State or region" optional className="col-span-3">
            <Input {...text('state')} />
          </Field>
          <Field label="Country" className="col-span-3">
            <CountryPicker value={values.country} onChange={(country) => edit({ country })} />
          </Field>
        </div>
      </SettingList>
      <SettingList title="In the whole company">
        <ChoiceRow
          label="Accounting basis"
          isWide
          help="Noted for your accountant: the reports are accrual."
          value={values.basis}
          options={accountingBases}
          onChange={(basis) => edit({ basis })}
        />
        <Field
          label="Time zone"
          help="By which days and months are counted, in every app of the workspace."
          layout="row"
          disabled={!mayChangeNotation}
        >
          <div className="w-60">
            <TimezonePicker
              value={values.timezone}
              onChange={(timezone) => edit({ timezone })}
              showDetectButton={false}
            />
          </div>
        </Field>
        <GroupRow label="Colour" help="On invoices and other documents.">
          <ColorPalette
            label="Colour"
            value={values.color}
            onChange={(color) => edit({ color })}
            presets={companyColors}
          />
        </GroupRow>
      </SettingList>
      <SettingsSave state={{ isDirty: changed.length > 0, canSave, discard }} onSave={save} />
    </>
  )
}

interface LogoFieldProps {
  company: FinanceCompany
  value: string
  onChange: (url: string) => void
}

function LogoField({ company, value, onChange }: LogoFieldProps) {
  const { upload, isUploading, lastError } = useS3Upload('fiscora', company.workspace_id)
  const input = useRef<HTMLInputElement>(null)

  const choose = async (file: File | undefined) => {
    if (!file) return
    const mistake = logoMistake(file)
    if (mistake) return financeToast.error(mistake)
    const options = { contentType: file.type }
    const stored = await upload(logoKey(company.id, file.name), file, options)
    if (!stored) return financeToast.error(lastError(), 'Logo upload failed')
    onChange(stored.publicUrl)
    financeToast.success('Logo uploaded — remember to save')
  }

  return (
    <div className="flex flex-wrap items-center gap-4">
      <CompanyAvatar
        company={{ name: company.name, logo_url: value || null }}
        className="size-12 rounded-lg"
      />
      <div className="min-w-0 flex-1">
        <p className="font-medium">Logo</p>
        <p className="text-muted-foreground text-xs">An image of up to 5 MB.</p>
      </div>
      {value && <IconButton icon={Trash2} label="Remove the logo" onClick={() => onChange('')} />}
      <Button variant="outline" busy={isUploading} onClick={() => input.current?.click()}>
        <Upload aria-hidden /> Upload
      </Button>
      <input
        ref={input}
        type="file"
        accept="image/*"
        aria-label="Logo"
        hidden
        onChange={(event) => {
          void choose(event.target.files?.[0])
          event.target.value = ''
        }}
      />
      {!value && <KnownLogo workspaceId={company.workspace_id} onFile={choose} />}
    </div>
  )
}
