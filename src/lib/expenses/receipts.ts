import { bookedDigits, findCurrency, normalizeCurrencyCode } from '../currency.ts'
import { type Day, dayOf, localToday, readDay } from '../day.ts'
import { clamp, toNumber } from '../number.ts'
import { isObject, type JsonObject, readFilled, readList, readObject } from '../read.ts'
import type { ExpenseInput, PaymentSource } from './expenses.ts'

interface ReceiptLineItem {
  description: string
  quantity?: number
  unit_price?: number
  amount?: number
}

/** What a receipt says, as far as it could be read. */
export interface ParsedReceipt {
  vendor: string
  /** Empty where it can't be read. */
  date: Day | ''
  amount: number
  tax_amount: number
  /** Empty where the receipt names none. */
  currency: string
  category: string
  description: string
  payment_method?: string
  line_items: ReceiptLineItem[]
  /** From 0 to 1. */
  confidence: number
}

interface ReceiptWarning {
  code: string
  severity: 'warning' | 'info'
  message: string
}

/** Signs that stand for one currency alone. A dollar may be anyone's. */
const signs: Record<string, string> = { '€': 'EUR', '£': 'GBP', '₹': 'INR', '₪': 'ILS', '₩': 'KRW' }

const textOf = (record: JsonObject, ...keys: string[]): string => {
  for (const key of keys) {
    const text = readFilled(record[key])?.trim()
    if (text) return text
  }
  return ''
}

/** A figure as it is printed, too: "1,234.50" and "12,50 €", and of dinars "1,234.500". */
function figure(value: unknown, currency = ''): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  if (typeof value !== 'string' || !/\d/.test(value)) return undefined
  const digits = value.replace(/[^\d.,-]/g, '')
  // The last mark parts off the cents, unless three digits follow it. Those are thousands, except after a zero,
  // and after a point where the currency has thousandths.
  const parts =
    /^(.*)[.,](\d{1,2})$/.exec(digits) ??
    /^(-?0?)[.,](\d+)$/.exec(digits) ??
    (bookedDigits(currency) === 3 ? /^(.*)\.(\d{3})$/.exec(digits) : null)
  const [, whole = digits, cents = ''] = parts ?? []
  return toNumber(`${whole.replace(/[.,]/g, '')}.${cents || 0}`)
}

const figureOf = (record: JsonObject, currency: string, ...keys: string[]): number => {
  for (const key of keys) {
    const value = figure(record[key], currency)
    if (value !== undefined) return value
  }
  return 0
}

/**
 * The day that a text names. Of two numbers below 13 the first is the month; a year of two digits is one of
 * this century.
 */
export function normaliseReceiptDate(text: string | null | undefined): Day | '' {
  const given = text?.trim() ?? ''
  if (!given) return ''
  if (/^\d{4}-\d{2}-\d{2}/.test(given)) return readDay(given) ?? ''
  const [, first, second, year] = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4}|\d{2})$/.exec(given) ?? []
  if (first && second && year) {
    const [month, day] = Number(first) > 12 ? [second, first] : [first, second]
    const whole = year.length === 2 ? `20${year}` : year
    return readDay(`${whole}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`) ?? ''
  }
  const moment = new Date(given)
  return Number.isNaN(moment.getTime()) ? '' : dayOf(moment)
}

export const normaliseReceiptLineItems = (items: unknown, currency = ''): ReceiptLineItem[] =>
  readList(items)
    .flatMap((item) => {
      const description = isObject(item) && textOf(item, 'description', 'name', 'item')
      if (!isObject(item) || !description) return []
      const figures = ['quantity', 'unit_price', 'amount'].flatMap((key) => {
        const value = figure(item[key], currency)
        return value === undefined ? [] : [[key, value]]
      })
      return [{ description, ...Object.fromEntries(figures) }]
    })
    .slice(0, 30)

function currencyOf(value: unknown): string {
  const text = readFilled(value)?.trim() ?? ''
  return signs[text] ?? normalizeCurrencyCode(text) ?? text.toUpperCase()
}

/** Clean fields from the loose record that a receipt reader gives. */
export function normaliseReceiptFields(answer: unknown): ParsedReceipt {
  const record = readObject(answer)
  const method = textOf(record, 'payment_method')
  const currency = currencyOf(record.currency)
  return {
    vendor: textOf(record, 'vendor', 'merchant'),
    date: normaliseReceiptDate(readFilled(record.date)),
    amount: figureOf(record, currency, 'amount', 'total', 'grand_total'),
    tax_amount: figureOf(record, currency, 'tax_amount', 'tax', 'vat'),
    currency,
    category: textOf(record, 'category'),
    description: textOf(record, 'description', 'summary'),
    ...(method && { payment_method: method }),
    line_items: normaliseReceiptLineItems(record.line_items ?? record.items, currency),
    confidence: clamp(figure(record.confidence) ?? 0.75, 0, 1),
  }
}

const isKnownCurrency = (code: string) => findCurrency(code) !== undefined

export function checkReceiptFields(receipt: ParsedReceipt): ReceiptWarning[] {
  const { vendor, date, amount, tax_amount, currency, confidence } = receipt
  const warnings: ReceiptWarning[] = []
  const warn = (code: string, message: string, severity: ReceiptWarning['severity'] = 'warning') =>
    warnings.push({ code, severity, message })
  if (!vendor) warn('no_vendor', 'Vendor not detected — review before saving')
  if (!date) warn('no_date', 'Receipt date not detected')
  if (!(amount > 0)) warn('no_amount', 'Total amount not detected')
  if (tax_amount < 0) warn('negative_tax', 'Negative tax amount — clearing')
  if (amount > 0 && tax_amount > amount) {
    warn('tax_exceeds_total', 'Tax amount exceeds total — please verify')
  }
  // Nobody's forints become dollars unasked.
  if (currency && !isKnownCurrency(currency)) {
    warn('unknown_currency', `Unrecognised currency ${currency} — choose one`, 'info')
  }
  if (confidence < 0.6) {
    const percent = Math.round(confidence * 100)
    warn('low_confidence', `Low OCR confidence (${percent}%) — double-check fields`)
  }
  return warnings
}

/** What receipts call things, and what the accounts for them are called. */
const categoryWords: readonly (readonly [keywords: string[], names: string[]])[] = [
  [
    ['fuel', 'petrol', 'gas station', 'diesel', 'parking', 'toll'],
    ['fuel', 'vehicle', 'travel'],
  ],
  [
    ['taxi', 'ride', 'flight', 'airline', 'train', 'hotel', 'lodging', 'transport', 'travel'],
    ['travel', 'transport', 'lodging'],
  ],
  [
    ['restaurant', 'meal', 'lunch', 'dinner', 'coffee', 'cafe', 'food', 'catering'],
    ['meal', 'entertainment', 'food'],
  ],
  [
    ['software', 'subscription', 'saas', 'hosting', 'cloud'],
    ['software', 'subscription', 'cloud'],
  ],
  [
    ['stationery', 'office', 'printing', 'paper', 'supplies'],
    ['office', 'supplies', 'stationery'],
  ],
  [
    ['phone', 'internet', 'mobile', 'telecom', 'electricity'],
    ['utilities', 'phone', 'internet'],
  ],
  [
    ['advert', 'marketing', 'promotion'],
    ['advertising', 'marketing'],
  ],
  [
    ['training', 'course', 'book', 'conference'],
    ['training', 'education', 'professional'],
  ],
  [
    ['legal', 'consult', 'account'],
    ['professional', 'legal', 'consulting'],
  ],
  [['insurance'], ['insurance']],
  [['rent'], ['rent']],
]

export function suggestExpenseCategory<Account extends { name: string; account_type: string }>(
  category: string | null | undefined,
  accounts: readonly Account[],
): Account | undefined {
  const expenses = accounts.filter(({ account_type }) => account_type.toLowerCase() === 'expense')
  const text = category?.trim().toLowerCase()
  if (!text) return undefined
  const named = (word: string) => expenses.find(({ name }) => name.toLowerCase().includes(word))
  const [, names = []] =
    categoryWords.find(([keywords]) => keywords.some((keyword) => text.includes(keyword))) ?? []
  return named(text) ?? names.map(named).find(Boolean)
}

interface ReceiptChoices {
  parsed: ParsedReceipt
  category_account_id?: string | null
  payment_account_id?: string | null
  payment_source?: PaymentSource
  contact_id?: string | null
  project_id?: string | null
  is_billable?: boolean
  receipt_url?: string | null
  /** For a receipt that names no currency. */
  currency?: string
}

/** The expense of a receipt. Its currency stays open where the receipt names one that nobody knows. */
export function receiptToExpense({
  parsed,
  payment_source = 'personal_card',
  is_billable,
  currency,
  ...choices
}: ReceiptChoices): Omit<ExpenseInput, 'currency'> & { currency?: string } {
  const { vendor, line_items } = parsed
  const amount = Math.max(parsed.amount, 0)
  const known = parsed.currency || currency || 'USD'
  const notes = line_items
    .slice(0, 8)
    .map((item) => `• ${item.description}${item.amount ? ` — ${item.amount.toFixed(2)}` : ''}`)
    .join('\n')
  const given = Object.entries(choices).filter(([, value]) => value)
  return {
    ...Object.fromEntries(given),
    description: parsed.description || (vendor ? `Receipt from ${vendor}` : 'Receipt expense'),
    ...(notes && { notes }),
    date: parsed.date || localToday(),
    amount,
    tax_amount: clamp(parsed.tax_amount, 0, amount),
    ...(isKnownCurrency(known) && { currency: known }),
    payment_source,
    ...(is_billable && choices.project_id && { is_billable }),
    ...(vendor && { merchant: vendor }),
    submit: true,
  }
}
