import { useMemo } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import {
  changeDocumentTemplates,
  type DocumentSettings,
  type DocumentTemplate,
  documentFonts,
  documentTypeLabel,
  documentTypes,
  fillTemplate,
  readDocumentSettings,
  readDocumentTemplate,
} from '#lib/ledger/documentTemplates.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { companyColors } from '../../companies/companyColors.ts'
import { saveCompanySettings } from '../../frame/companies.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { ChoiceRow, GroupRow, SwitchRow } from '../../settings/rows.tsx'
import { SettingsSave } from '../../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../../settings/settingsFragment.ts'
import { DesignPicker, DesignPreview } from '../../trade/papers/DesignPreview.tsx'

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
      <DesignPreview type={type} template={values} />
      <MailSubject type={type} template={values} />
      <section className="mt-6">
        <h3 className="mb-2 font-medium">Style</h3>
        <DesignPicker type={type} template={values} onChange={(style) => edit({ style })} />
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

/** The line above the mail, as its reader finds it. */
function MailSubject({ type, template }: { type: string; template: DocumentTemplate }) {
  const company = useActiveCompany()
  const { money } = useFinanceFormats()
  const subject = fillTemplate(template.email_subject, {
    'doc.type_label': documentTypeLabel(type),
    'doc.number': '1001',
    'doc.total': money(1190),
    'company.name': company?.name ?? '',
    'customer.first_name': 'Maria',
  })
  return <p className="mt-2 truncate text-muted-foreground text-xs">Mail: {subject}</p>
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
