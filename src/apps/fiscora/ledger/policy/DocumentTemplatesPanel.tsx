import { useMemo } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { Card } from '#core/ui/Card.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import {
  changeDocumentTemplates,
  type DocumentSettings,
  type DocumentTemplate,
  documentFont,
  documentFonts,
  documentTypeLabel,
  documentTypes,
  fillTemplate,
  readDocumentSettings,
  readDocumentTemplate,
} from '#lib/ledger/documentTemplates.ts'
import { invoiceDesignTemplates } from '#lib/ledger/invoiceDesign.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { companyColors } from '../../companies/companyColors.ts'
import { saveCompanySettings } from '../../frame/companies.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { ChoiceRow, GroupRow, SwitchRow } from '../../settings/rows.tsx'
import { SettingsSave } from '../../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../../settings/settingsFragment.ts'

const fonts = Object.fromEntries(
  Object.entries(documentFonts).map(([font, { label }]) => [font, label]),
)
const typeOptions = Object.entries(documentTypes).map(([value, label]) => ({ value, label }))
const allDocuments = 'shared'

export default function DocumentTemplatesPanel() {
  const [tab, setTab] = useSettingsSubTab('document-templates', 'invoice', [
    ...Object.keys(documentTypes),
    allDocuments,
  ])
  const isShared = tab === allDocuments
  return (
    <Tabs
      label="Document templates"
      value={isShared ? allDocuments : 'type'}
      onValueChange={(next) => setTab(next === allDocuments ? allDocuments : 'invoice')}
      tabs={[
        { value: 'type', label: 'By document' },
        { value: allDocuments, label: 'All documents' },
      ]}
    >
      <TabPanel value="type">
        {!isShared && <OneTemplate key={tab} type={tab} onTypeChange={setTab} />}
      </TabPanel>
      <TabPanel value={allDocuments}>
        <AllTemplates />
      </TabPanel>
    </Tabs>
  )
}

/** Saves a change of the templates, with the look of invoices that follows from it. */
function useSaveTemplates() {
  const company = useActiveCompany()
  return async (
    changes: Parameters<typeof changeDocumentTemplates>[1],
    settle: (table: 'ledgra_companies') => Promise<void>,
  ) => {
    if (!company) return
    try {
      await saveCompanySettings(company.id, changeDocumentTemplates(company.settings, changes))
    } catch (cause) {
      financeToast.error('Could not save', { description: messageOf(cause) })
      return
    }
    await settle('ledgra_companies')
    financeToast.success('Document templates saved')
  }
}

interface OneTemplateProps {
  type: string
  onTypeChange: (type: string) => void
}

function OneTemplate({ type, onTypeChange }: OneTemplateProps) {
  const company = useActiveCompany()
  const canSave = useMay('settings.edit')
  const stored = useMemo(() => readDocumentTemplate(company?.settings, type), [company, type])
  const { values, changed, edit, discard, settle } = useEdits(`fiscora-template-${type}`, stored)
  const save = useSaveTemplates()
  const isDirty = changed.length > 0
  const changes = Object.fromEntries(changed.map((key) => [key, values[key]]))

  return (
    <>
      <Field label="Document" layout="row" help={isDirty ? 'Save or discard first.' : undefined}>
        <Select
          className="w-60"
          value={type}
          options={typeOptions}
          disabled={isDirty}
          onValueChange={onTypeChange}
        />
      </Field>
      <Preview type={type} template={values} />
      <section className="mt-6">
        <h3 className="mb-2 font-medium">Style</h3>
        <OptionCardPicker
          aria-label="Style"
          value={values.style}
          onChange={(style) => edit({ style })}
          options={invoiceDesignTemplates.map(({ id, name, description }) => ({
            value: id as string,
            label: name,
            description,
          }))}
        />
      </section>
      <SettingList title="Look">
        <ChoiceRow
          label="Font"
          value={values.font in fonts ? values.font : 'sans'}
          options={fonts}
          onChange={(font) => edit({ font })}
        />
        <GroupRow label="Accent">
          <ColorPalette
            label="Accent"
            value={values.accent}
            onChange={(accent) => edit({ accent })}
            presets={companyColors}
          />
        </GroupRow>
        <SwitchRow
          label="Logo"
          value={values.show_logo}
          onChange={(show_logo) => edit({ show_logo })}
        />
        <SwitchRow
          label="Room for a signature"
          value={values.show_signature}
          onChange={(show_signature) => edit({ show_signature })}
        />
        <SwitchRow
          label="Watermark"
          value={values.show_watermark}
          onChange={(show_watermark) => edit({ show_watermark })}
        />
        {values.show_watermark && (
          <Field label="Text of the watermark" layout="row">
            <Input
              className="w-60"
              value={values.watermark_text}
              onValueChange={(watermark_text) => edit({ watermark_text })}
            />
          </Field>
        )}
      </SettingList>
      <SettingList title="Texts">
        <Field label="Terms" help="Once changed, on documents without terms of their own.">
          <Input value={values.terms} onValueChange={(terms) => edit({ terms })} />
        </Field>
        <Field label="Footer">
          <Input value={values.footer} onValueChange={(footer) => edit({ footer })} />
        </Field>
        <Field
          label="Subject of the mail"
          help={type === 'invoice' ? undefined : 'So far only invoices are mailed in these words.'}
        >
          <Input
            value={values.email_subject}
            onValueChange={(email_subject) => edit({ email_subject })}
          />
        </Field>
        <Field
          label="Mail"
          help="Known names: doc.type_label, doc.number, doc.total, company.name, customer.first_name."
        >
          <Textarea
            value={values.email_body}
            onChange={({ target }) => edit({ email_body: target.value })}
          />
        </Field>
      </SettingList>
      <SettingsSave
        state={{ isDirty, canSave, discard }}
        onSave={() => save({ types: { [type]: changes } }, settle)}
      />
    </>
  )
}

function Preview({ type, template }: { type: string; template: DocumentTemplate }) {
  const company = useActiveCompany()
  const { money } = useFinanceFormats()
  const logo = useSignedStorageUrl(company?.logo_url ? { url: company.logo_url } : null)
  const label = documentTypeLabel(type)
  const names = {
    'doc.type_label': label,
    'doc.number': '1001',
    'doc.total': money(1190),
    'company.name': company?.name ?? '',
    'customer.first_name': 'Maria',
  }
  const isCentered = template.style === 'classic'
  const figures = [
    ['Subtotal', money(1000)],
    ['Tax', money(190)],
    ['Total', money(1190)],
  ] as const
  return (
    <section aria-label="Preview" className="mt-4">
      <Card
        className="relative overflow-hidden bg-white p-0 text-[#1c1c22]"
        style={{ fontFamily: documentFont(template.font).family }}
      >
        <header
          className={`flex items-center gap-3 px-5 py-4 ${isCentered ? 'flex-col border-b-4 border-double text-center' : 'justify-between'}`}
          style={
            template.style === 'modern'
              ? { background: template.accent, color: '#ffffff' }
              : { borderColor: template.accent }
          }
        >
          <span className="flex items-center gap-2 font-semibold">
            {template.show_logo && logo.url && <img src={logo.url} alt="" className="h-7" />}
            {company?.name}
          </span>
          <span style={template.style === 'modern' ? undefined : { color: template.accent }}>
            {label} 1001
          </span>
        </header>
        <dl
          className={`ml-auto flex w-56 flex-col px-5 ${template.style === 'compact' ? 'py-2' : 'gap-1 py-4'}`}
        >
          {figures.map(([name, amount]) => (
            <div key={name} className="flex justify-between">
              <dt className="text-[#6b6b76]">{name}</dt>
              <dd className="tabular-nums">{amount}</dd>
            </div>
          ))}
        </dl>
        <footer className="flex justify-between gap-4 px-5 pb-4 text-[#6b6b76] text-xs">
          <span>
            {template.terms}
            <br />
            {template.footer}
          </span>
          {template.show_signature && (
            <span className="w-40 self-end border-[#6b6b76] border-t pt-1 text-center">
              Signature
            </span>
          )}
        </footer>
        {template.show_watermark && (
          <span
            aria-hidden
            className="absolute inset-0 grid -rotate-12 place-items-center font-bold text-6xl opacity-10"
          >
            {template.watermark_text}
          </span>
        )}
      </Card>
      <p className="mt-2 truncate text-muted-foreground text-xs">
        Mail: {fillTemplate(template.email_subject, names)}
      </p>
    </section>
  )
}

function AllTemplates() {
  const company = useActiveCompany()
  const canSave = useMay('settings.edit')
  const stored = useMemo(() => readDocumentSettings(company?.settings), [company])
  const { values, changed, edit, discard, settle } = useEdits('fiscora-documents', stored)
  const save = useSaveTemplates()
  const changes: Partial<DocumentSettings> = Object.fromEntries(
    changed.map((key) => [key, values[key]]),
  )
  return (
    <>
      <SettingList>
        <GroupRow label="Brand colour" help="A new one takes the place of every document's accent.">
          <ColorPalette
            label="Brand colour"
            value={values.brand_color}
            onChange={(brand_color) => edit({ brand_color })}
            presets={companyColors}
          />
        </GroupRow>
        <ChoiceRow
          label="Font"
          help="Where a document has none of its own."
          value={values.default_font}
          options={fonts}
          onChange={(default_font) => edit({ default_font })}
        />
        <SwitchRow
          label="Stamp paid invoices"
          value={values.show_paid_stamp}
          onChange={(show_paid_stamp) => edit({ show_paid_stamp })}
        />
        <SwitchRow
          label="Attach the PDF to mails"
          value={values.attach_pdf_on_send}
          onChange={(attach_pdf_on_send) => edit({ attach_pdf_on_send })}
        />
        <Field label="Return address" help="In place of the company's address.">
          <Textarea
            value={values.return_address}
            onChange={({ target }) => edit({ return_address: target.value })}
          />
        </Field>
        <Field label="Signature of mails">
          <Textarea
            value={values.default_email_signature}
            onChange={({ target }) => edit({ default_email_signature: target.value })}
          />
        </Field>
      </SettingList>
      <SettingsSave
        state={{ isDirty: changed.length > 0, canSave, discard }}
        onSave={() => save({ shared: changes }, settle)}
      />
    </>
  )
}
