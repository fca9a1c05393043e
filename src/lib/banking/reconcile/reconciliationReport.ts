import { exactSum } from '../../number.ts'
import { type JsonObject, readFilled, readList, readObject, readText } from '../../read.ts'

/** What the documents of a reconciliation tell. */
export interface ReconciliationReportModel {
  company: {
    name: string | null
    legal_name: string | null
    tax_id: string | null
    logo_url: string | null
    base_currency: string | null
  }
  header: {
    report_number: string
    bank_account_name: string | null
    bank_account_number: string | null
    period_start: string
    period_end: string
    opening_balance: number
    closing_balance: number
    ledger_balance: number
    difference: number
    status: string
    currency: string
    sealed_at: string | null
    seal_hash: string | null
    reopened_at: string | null
    reopen_reason: string | null
  }
  signoff: {
    signature_name: string
    /** The account that signed, whatever name was typed. */
    account_email: string | null
    signed_off_at: string
    notes: string | null
    statement_file_name: string | null
    statement_file_sha256: string | null
    statement_file_size_bytes: number | null
  } | null
  lines: ReconciledLine[]
  language: string
}

interface ReconciledLine {
  date: string
  description: string | null
  reference: string | null
  /** Money in. */
  credit: number | null
  /** Money out. */
  debit: number | null
}

/** The number that a report is known by; one that was never signed has only its period. */
export const reconciliationReportLabel = (
  id: string,
  periodEnd: string,
  number?: string | null,
): string => number?.trim() || `REC-${periodEnd}-${id.slice(0, 4)}`

const figure = (value: unknown): number => {
  const number = Number(value)
  return Number.isFinite(number) ? number : 0
}

/** The model out of what the database answers. */
export function readReconciliationReport(answer: unknown): ReconciliationReportModel {
  const from = readObject(answer)
  const [report, company, account] = [from.report, from.company, from.account].map(readObject) as [
    JsonObject,
    JsonObject,
    JsonObject,
  ]
  const textOf = (object: JsonObject, key: string) => readFilled(object[key]) ?? null
  const end = readText(report.period_end, '')
  const signoff = from.signoff ? readObject(from.signoff) : null
  const locale = readObject(readObject(company.settings).locale)
  const lines = readList(from.lines)
    .map(readObject)
    .map((line) => ({
      date: readText(line.date, ''),
      description: textOf(line, 'description'),
      reference: textOf(line, 'reference'),
      credit: line.txn_type === 'credit' ? figure(line.amount) : null,
      debit: line.txn_type === 'credit' ? null : figure(line.amount),
    }))
  const [opening, closing] = [figure(report.opening_balance), figure(report.closing_balance)]
  const status = readText(report.status, '')
  // A month that was opened again keeps the balance of its old seal, but not the lines that led to it.
  const ledger =
    status === 'draft'
      ? exactSum([opening, ...lines.map(({ credit, debit }) => (credit ?? 0) - (debit ?? 0))])
      : figure(report.ledger_balance)
  return {
    company: {
      name: textOf(company, 'name'),
      legal_name: textOf(company, 'legal_name'),
      tax_id: textOf(company, 'tax_id') ?? textOf(company, 'trn'),
      logo_url: textOf(company, 'logo_url'),
      base_currency: textOf(company, 'base_currency'),
    },
    header: {
      report_number: reconciliationReportLabel(
        readText(report.id, ''),
        end,
        textOf(report, 'report_number'),
      ),
      bank_account_name: textOf(account, 'account_name'),
      bank_account_number: textOf(account, 'account_number'),
      period_start: readText(report.period_start, ''),
      period_end: end,
      opening_balance: opening,
      closing_balance: closing,
      ledger_balance: ledger,
      difference: status === 'draft' ? exactSum([closing, -ledger]) : figure(report.difference),
      status,
      currency: (
        textOf(account, 'currency') ??
        textOf(company, 'base_currency') ??
        'USD'
      ).toUpperCase(),
      sealed_at: textOf(report, 'sealed_at'),
      seal_hash: textOf(report, 'seal_hash'),
      reopened_at: textOf(report, 'reopened_at'),
      reopen_reason: textOf(report, 'reopen_reason'),
    },
    signoff: signoff && {
      signature_name: readText(signoff.signature_name, ''),
      account_email: textOf(signoff, 'account_email'),
      signed_off_at: readText(signoff.signed_off_at, ''),
      notes: textOf(signoff, 'notes'),
      statement_file_name: textOf(signoff, 'statement_file_name'),
      statement_file_sha256: textOf(signoff, 'statement_file_sha256'),
      statement_file_size_bytes: signoff.statement_file_size_bytes
        ? figure(signoff.statement_file_size_bytes)
        : null,
    },
    lines,
    language:
      textOf(company, 'print_language') ??
      textOf(company, 'default_language') ??
      textOf(company, 'locale') ??
      readFilled(locale.language) ??
      'en',
  }
}

export const reconciliationWorkbookName = (number: string, periodEnd: string) =>
  `${(number || `recon-${periodEnd}`).replace(/[^A-Za-z0-9._-]+/g, '-').slice(0, 80)}.xlsx`
