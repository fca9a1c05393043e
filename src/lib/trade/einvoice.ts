import { toBase64 } from '../base64.ts'
import { readDay } from '../day.ts'
import { toNumber } from '../number.ts'
import { readObject, readText } from '../read.ts'

export interface EinvoiceSettings {
  regime: string
  vatNumber: string
  sellerName: string
}

export interface EinvoiceRegime {
  id: string
  label: string
  docTitleEn: string
  docTitleAr: string
  vatLabelEn: string
  vatLabelAr: string
  /** Its invoices carry a code with which they can be checked. */
  hasQr: boolean
  /** The title stands there in both languages. */
  requiresArabic: boolean
}

/** Tax authorities with rules of their own for what an invoice says. */
export const einvoiceRegimes: readonly EinvoiceRegime[] = [
  {
    id: 'sa_zatca',
    label: 'Saudi Arabia (ZATCA)',
    docTitleEn: 'Tax Invoice',
    docTitleAr: 'فاتورة ضريبية',
    vatLabelEn: 'VAT number',
    vatLabelAr: 'الرقم الضريبي',
    hasQr: true,
    requiresArabic: true,
  },
  {
    id: 'ae_fta',
    label: 'United Arab Emirates (FTA)',
    docTitleEn: 'Tax Invoice',
    docTitleAr: 'فاتورة ضريبية',
    vatLabelEn: 'TRN',
    vatLabelAr: 'رقم التسجيل الضريبي',
    hasQr: false,
    requiresArabic: false,
  },
]

interface Seller {
  name?: string | null
  legal_name?: string | null
  tax_id?: string | null
}

export const readEinvoiceSettings = (settings: unknown): EinvoiceSettings => {
  const { regime, vatNumber, sellerName } = readObject(readObject(settings).einvoicing)
  return {
    regime: readText(regime, '') || 'none',
    vatNumber: readText(vatNumber, ''),
    sellerName: readText(sellerName, ''),
  }
}

const firstFilled = (...texts: (string | null | undefined)[]) =>
  texts.map((text) => text?.trim()).find(Boolean) ?? ''

/** What is missing before a company's invoices satisfy its tax authority. */
export function checkEinvoiceReadiness(settings: EinvoiceSettings, company: Seller): string[] {
  if (!settings.regime || settings.regime === 'none') return []
  const vatNumber = firstFilled(settings.vatNumber, company.tax_id)
  const isWrong = settings.regime === 'sa_zatca' && vatNumber && !/^3\d{13}3$/.test(vatNumber)
  return [
    !vatNumber && 'Missing VAT/TRN registration number.',
    isWrong && 'ZATCA VAT numbers are 15 digits, starting and ending with 3.',
    !firstFilled(settings.sellerName, company.legal_name, company.name) &&
      'Missing seller legal name.',
  ].filter((message): message is string => Boolean(message))
}

export interface EinvoiceBlock {
  regimeId: string
  docTitleEn: string
  docTitleAr: string
  bilingualTitle: boolean
  fields: { labelEn: string; labelAr: string; value: string }[]
  qrPayload: string | null
  qrCaptionEn: string
  qrCaptionAr: string
}

/** What a company's tax authority wants to see on an invoice; nothing where it has no such rules. */
export function buildEinvoiceBlock(
  company: (Seller & { settings?: unknown }) | null,
  invoice: { issue_date?: string | null; total?: unknown; tax_total?: unknown },
  now?: Date,
): EinvoiceBlock | undefined {
  const own = readEinvoiceSettings(company?.settings)
  const regime = einvoiceRegimes.find(({ id }) => id === own.regime)
  if (!regime) return undefined
  const vatNumber = firstFilled(own.vatNumber, company?.tax_id)
  const day = readDay(invoice.issue_date)
  const moment = now ?? (day ? new Date(`${day}T12:00:00Z`) : new Date())
  return {
    regimeId: regime.id,
    docTitleEn: regime.docTitleEn,
    docTitleAr: regime.docTitleAr,
    bilingualTitle: regime.requiresArabic,
    fields: vatNumber
      ? [{ labelEn: regime.vatLabelEn, labelAr: regime.vatLabelAr, value: vatNumber }]
      : [],
    qrPayload: regime.hasQr
      ? buildZatcaQrPayload({
          sellerName: firstFilled(own.sellerName, company?.legal_name, company?.name),
          vatNumber,
          timestamp: moment.toISOString().replace(/\.\d+Z$/, 'Z'),
          total: toNumber(invoice.total),
          vatTotal: toNumber(invoice.tax_total),
        })
      : null,
    qrCaptionEn: 'Scan to verify',
    qrCaptionAr: 'امسح للتحقق',
  }
}

/** Each value as its tag, its length in one byte, and its text. What is longer is cut from its end. */
export function encodeTlv(pairs: readonly (readonly [tag: number, text?: string])[]): Uint8Array {
  const encoder = new TextEncoder()
  return Uint8Array.from(
    pairs.flatMap(([tag, given = '']) => {
      let text = given
      let bytes = encoder.encode(text)
      while (bytes.length > 255) {
        text = text.slice(0, -(Math.ceil((bytes.length - 255) / 4) + 1))
        bytes = encoder.encode(text)
      }
      return [tag, bytes.length, ...bytes]
    }),
  )
}

interface ZatcaInvoice {
  sellerName: string
  vatNumber: string
  timestamp: string
  total: number
  vatTotal: number
}

/** The text of the code that the Saudi tax authority's app reads. */
export function buildZatcaQrPayload(invoice: ZatcaInvoice): string {
  const { sellerName, vatNumber, timestamp, total, vatTotal } = invoice
  const bytes = encodeTlv([
    [1, sellerName],
    [2, vatNumber],
    [3, timestamp],
    [4, total.toFixed(2)],
    [5, vatTotal.toFixed(2)],
  ])
  return toBase64(bytes)
}
