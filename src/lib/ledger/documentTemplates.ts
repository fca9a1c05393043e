import { isObject, type JsonObject, readFilled, readObject } from '../read.ts'
import { normalizeInvoiceDesign } from './invoiceDesign.ts'

export const documentTypes = {
  invoice: 'Invoice',
  estimate: 'Estimate / Quote',
  sales_order: 'Sales Order',
  delivery_note: 'Delivery Note',
  credit_note: 'Credit Note',
  bill: 'Bill',
  purchase_order: 'Purchase Order',
  receipt: 'Receipt',
  statement: 'Statement',
  payslip: 'Payslip',
}
export type DocumentType = keyof typeof documentTypes

export const documentTypeLabel = (type: string): string =>
  (documentTypes as Record<string, string>)[type] ?? type

export const documentFonts = {
  sans: { label: 'Sans (Inter / system)', family: 'Inter, system-ui, sans-serif' },
  serif: { label: 'Serif (Georgia)', family: 'Georgia, "Times New Roman", serif' },
  mono: { label: 'Mono (JetBrains Mono)', family: '"JetBrains Mono", ui-monospace, monospace' },
}

export const templateDefaults = {
  style: 'modern',
  font: 'sans',
  accent: '#16a34a',
  show_logo: true,
  show_signature: false,
  show_watermark: false,
  watermark_text: 'DRAFT',
  footer: 'Thank you for your business.',
  terms: 'Payment due within 14 days.',
  email_subject: '{{doc.type_label}} {{doc.number}} from {{company.name}}',
  email_body: [
    'Hello {{customer.first_name}},',
    '',
    'Please find {{doc.type_label}} {{doc.number}} attached for {{doc.total}}.',
    '',
    'Regards,',
    '{{company.name}}',
  ].join('\n'),
}
export type DocumentTemplate = typeof templateDefaults

export const sharedDefaults = {
  brand_color: '#16a34a',
  default_font: 'sans',
  return_address: '',
  default_email_signature: '',
  show_paid_stamp: true,
  attach_pdf_on_send: true,
}
export type DocumentSettings = typeof sharedDefaults

const ownTemplates = (settings: unknown) => readObject(readObject(settings).document_templates)

/** What all documents of a company have in common. */
export const readDocumentSettings = (settings: unknown): DocumentSettings => ({
  ...sharedDefaults,
  ...readObject(ownTemplates(settings).shared),
})

/** How a company's documents of one type look, and what they say. */
export function readDocumentTemplate(settings: unknown, type: string): DocumentTemplate {
  const { brand_color, default_font } = readDocumentSettings(settings)
  const design = readObject(settings).invoice_design
  const hasFont = readObject(ownTemplates(settings).shared).default_font !== undefined
  const { templateId, accentColor, font, footerText, showSignature } =
    normalizeInvoiceDesign(design)
  return {
    ...templateDefaults,
    font: default_font,
    accent: brand_color,
    // What the set-up chose for invoices is the look of everything else too, until that gets its own.
    ...(isObject(design) && {
      style: templateId,
      accent: accentColor,
      ...((type === 'invoice' || !hasFont) && { font }),
      ...(type === 'invoice' && { footer: footerText, show_signature: showSignature }),
    }),
    // Nobody thanks a supplier for their business.
    ...((type === 'purchase_order' || type === 'bill') && { footer: '' }),
    ...readObject(readObject(ownTemplates(settings).types)[type]),
  }
}

/** The terms that a company wrote for a type: the usual ones name days that may not be the document's. */
export const ownTerms = (settings: unknown, type: string): string | undefined =>
  readFilled(readObject(readObject(ownTemplates(settings).types)[type]).terms)

interface TemplateChanges {
  shared?: Partial<DocumentSettings>
  types?: Record<string, Partial<DocumentTemplate>>
}

/**
 * The keys of a company's settings that change with its templates. The design with which invoices are drawn
 * follows, so that there is one look and not two. A new brand colour takes the place of every accent.
 */
export function changeDocumentTemplates(settings: unknown, changes: TemplateChanges): JsonObject {
  const own = ownTemplates(settings)
  const hasNewColor = changes.shared?.brand_color !== undefined
  const before = Object.entries(readObject(own.types)).map(([type, template]) => {
    const { accent: _, ...rest } = readObject(template)
    return [type, hasNewColor ? rest : readObject(template)]
  })
  const types: JsonObject = Object.fromEntries(before)
  for (const [type, change] of Object.entries(changes.types ?? {})) {
    types[type] = { ...readObject(types[type]), ...change }
  }
  const document_templates = { shared: { ...readObject(own.shared), ...changes.shared }, types }
  const design = normalizeInvoiceDesign(readObject(settings).invoice_design)
  if (changes.shared?.brand_color) design.accentColor = changes.shared.brand_color
  const invoice = readDocumentTemplate({ document_templates, invoice_design: design }, 'invoice')
  return {
    document_templates,
    invoice_design: normalizeInvoiceDesign({
      ...design,
      templateId: invoice.style,
      accentColor: invoice.accent,
      font: invoice.font,
      footerText: invoice.footer,
      showSignature: invoice.show_signature,
      showPaidStamp: readDocumentSettings({ document_templates }).show_paid_stamp,
    }),
  }
}

/** Puts values in the place of the names in double braces; a name that isn't known stays. */
export const fillTemplate = (text: string, values: Readonly<Record<string, string>>): string =>
  text.replace(/\{\{\s*([\w.]+)\s*\}\}/g, (whole, name: string) => values[name] ?? whole)
