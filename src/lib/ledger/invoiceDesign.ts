import { isObject, readBoolean, readOneOf, readText } from '../read.ts'

export interface InvoiceDesignTemplate {
  id: string
  name: string
  description: string
  defaultAccent: string
  defaultFont: InvoiceDesign['font']
}

/** The looks that invoices and other documents can have. */
export const invoiceDesignTemplates = [
  {
    id: 'modern',
    name: 'Modern',
    description: 'Bold header bar, clean grid, accent stripes.',
    defaultAccent: '#16a34a',
    defaultFont: 'sans',
  },
  {
    id: 'classic',
    name: 'Classic',
    description: 'Centered logo, double-rule header.',
    defaultAccent: '#0f172a',
    defaultFont: 'serif',
  },
  {
    id: 'minimal',
    name: 'Minimal',
    description: 'Black on white, tight typography.',
    defaultAccent: '#475569',
    defaultFont: 'sans',
  },
  {
    id: 'compact',
    name: 'Compact',
    description: 'Tightest grid, fits two pages on one.',
    defaultAccent: '#2563eb',
    defaultFont: 'sans',
  },
] as const satisfies readonly InvoiceDesignTemplate[]

export interface InvoiceDesign {
  version: 1
  templateId: string
  accentColor: string
  font: 'sans' | 'serif' | 'mixed' | 'mono'
  density: 'compact' | 'comfortable'
  logoSize: 'sm' | 'md' | 'lg'
  showStatus: boolean
  showTaxColumn: boolean
  showPaidStamp: boolean
  showSignature: boolean
  showQr: boolean
  footerText: string
}

export const defaultInvoiceDesign: InvoiceDesign = {
  version: 1,
  templateId: 'modern',
  accentColor: '#16a34a',
  font: 'sans',
  density: 'comfortable',
  logoSize: 'md',
  showStatus: true,
  showTaxColumn: true,
  showPaidStamp: true,
  showSignature: false,
  showQr: true,
  footerText: 'Thank you for your business.',
}

export const isColor = (text: unknown): text is string =>
  typeof text === 'string' && /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.test(text)

/** A stored design, with the defaults where it says nothing that can be used. */
export function normalizeInvoiceDesign(stored: unknown): InvoiceDesign {
  const base = defaultInvoiceDesign
  if (!isObject(stored)) return { ...base }
  return {
    version: 1,
    templateId: readOneOf(
      stored.templateId,
      invoiceDesignTemplates.map(({ id }) => id),
      'modern',
    ),
    accentColor: isColor(stored.accentColor) ? stored.accentColor : base.accentColor,
    font: readOneOf(stored.font, ['sans', 'serif', 'mixed', 'mono'], 'sans'),
    density: readOneOf(stored.density, ['compact', 'comfortable'], 'comfortable'),
    logoSize: readOneOf(stored.logoSize, ['sm', 'md', 'lg'], 'md'),
    showStatus: readBoolean(stored.showStatus, base.showStatus),
    showTaxColumn: readBoolean(stored.showTaxColumn, base.showTaxColumn),
    showPaidStamp: readBoolean(stored.showPaidStamp, base.showPaidStamp),
    showSignature: readBoolean(stored.showSignature, base.showSignature),
    showQr: readBoolean(stored.showQr, base.showQr),
    footerText: readText(stored.footerText, base.footerText),
  }
}
