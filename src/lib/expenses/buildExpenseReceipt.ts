import type { Day } from '../day.ts'
import { type JsonObject, readFilled, readText } from '../read.ts'
import { designOf, paperFormats, partiesOf } from '../trade/papers/buildTradePaper.ts'
import { pickDocumentLanguage } from '../trade/papers/paperTexts.ts'
import type { TradePaper } from '../trade/papers/TradePaper.ts'
import { expenseReceiptTexts } from './expenseReceiptTexts.ts'
import { expenseReference, type FinanceExpense, shownStatus } from './expenses.ts'

interface ExpenseReceipt {
  company: JsonObject
  contact: { name: string; email: string | null; billing_address: unknown } | null
  expense: FinanceExpense
  /** Of whoever prints it, as "en-GB". */
  language: string | undefined
  submittedBy?: string
  approvedBy?: string
  logo?: Uint8Array | string
  today: Day
}

/** The voucher of an expense, for the file of its original receipt. */
export function buildExpenseReceipt(source: ExpenseReceipt): TradePaper {
  const { company, contact, expense, logo } = source
  const language = pickDocumentLanguage(source.language)
  const t = expenseReceiptTexts[language]
  const { money: write, day } = paperFormats(company.settings, language)
  const currency = expense.currency || readText(company.base_currency, 'USD')
  const money = (amount: number) => write(amount, currency)
  const parties = partiesOf({ company, contact }, t.paid_to)
  const status = shownStatus(expense)
  const fact = (label: string, value: string | null | undefined): [string, string][] =>
    value ? [[label, value]] : []
  const text = (title: string, value: string | null | undefined) =>
    readFilled(value) ? [{ title, text: value!.trim() }] : []
  return {
    language,
    design: designOf(company.settings, null),
    title: t.doc_kind,
    number: expenseReference(expense.id),
    company: { ...parties.company, ...(logo && { logo }) },
    ...(parties.party && { party: parties.party }),
    facts: [
      ...fact(t.date, day(expense.date)),
      ...fact(t.currency, currency),
      ...fact(t.category, expense.category_name || t.uncategorized),
      ...fact(t.payment_source, t[`src_${expense.payment_source}`]),
      ...fact(t.submitted_by, source.submittedBy),
      ...fact(t.approved_by, source.approvedBy),
    ],
    columns: [{ title: t.description }, { title: t.total, isFigure: true }],
    rows: [
      [
        [expense.description || t.no_description, expense.is_billable && t.billable_badge]
          .filter(Boolean)
          .join(' — '),
        money(expense.amount),
      ],
    ],
    sums: [
      { label: t.subtotal, value: money(expense.amount - expense.tax_amount) },
      { label: t.tax, value: money(expense.tax_amount) },
      { label: t.total, value: money(expense.amount), isMain: true },
    ],
    texts: [
      ...text(t.notes, expense.notes),
      ...text(t.rejected_reason, expense.status === 'rejected' ? expense.rejected_reason : null),
      ...text(
        t.policy_heading,
        expense.policy_violations.map(({ message }) => `• ${message}`).join('\n'),
      ),
    ],
    signatures: [],
    stamp: t[`status_${status}` as 'status_pending'] ?? status,
    footer: `${t.disclaimer} ${t.generated}: ${day(source.today)}`,
  }
}
