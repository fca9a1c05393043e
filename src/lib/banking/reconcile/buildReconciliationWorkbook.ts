import type { SheetData } from 'write-excel-file/universal'
import { bookedDigits } from '../../currency.ts'
import { exactSum, roundTo } from '../../number.ts'
import { moneyFormat } from '../../reports/buildWorkbook.ts'
import { freezeHeaderPanes } from '../../reports/freezeHeaderPanes.ts'
import { workbookProperties } from '../../reports/workbookProperties.ts'
import {
  type ReconciliationReportModel,
  reconciliationWorkbookName,
} from './reconciliationReport.ts'

export const workbookType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

interface Amount {
  amount: number
}
type Value = string | number | Amount | null | undefined
type Row = readonly Value[]

/** The cells of both sheets, row by row. */
function reconciliationSheets({ company, header, signoff, lines }: ReconciliationReportModel): {
  summary: Row[]
  lines: Row[]
} {
  const round = (value: number) => roundTo(value, bookedDigits(header.currency))
  const amount = (value: number): Amount => ({ amount: round(value) })
  const totalOf = (side: 'credit' | 'debit') =>
    round(exactSum(lines.map((line) => round(line[side] ?? 0))))
  const [moneyIn, moneyOut] = [totalOf('credit'), totalOf('debit')]
  return {
    summary: [
      ['Fiscora Reconciliation Report'],
      [],
      ['Company', company.legal_name || company.name],
      ['Tax ID', company.tax_id],
      ['Report number', header.report_number],
      ['Status', header.status],
      ['Currency', header.currency],
      [],
      ['Bank account', header.bank_account_name],
      ['Account number', header.bank_account_number],
      ['Period start', header.period_start],
      ['Period end', header.period_end],
      [],
      ['Opening balance', amount(header.opening_balance)],
      ['Statement closing balance', amount(header.closing_balance)],
      ['Ledger balance', amount(header.ledger_balance)],
      ['Difference', amount(header.difference)],
      [],
      ['Sealed at', header.sealed_at],
      ['Seal hash', header.seal_hash],
      ...(header.reopened_at || header.reopen_reason
        ? [[], ['Reopened at', header.reopened_at], ['Reopen reason', header.reopen_reason]]
        : []),
      [],
      ['Sign-off'],
      ['Signature name', signoff?.signature_name],
      ['Signed off at', signoff?.signed_off_at],
      ['Notes', signoff?.notes],
      ['Statement file', signoff?.statement_file_name],
      ['Statement SHA-256', signoff?.statement_file_sha256],
      ['Statement size (bytes)', signoff?.statement_file_size_bytes],
      ['Signed with account', signoff?.account_email],
    ],
    lines: [
      ['Date', 'Description', 'Reference', 'Money in', 'Money out'],
      ...lines.map(({ date, description, reference, credit, debit }) => [
        date,
        description,
        reference,
        credit === null ? null : amount(credit),
        debit === null ? null : amount(debit),
      ]),
      [],
      [null, null, 'Totals', amount(moneyIn), amount(moneyOut)],
      [null, null, 'Net movement', amount(moneyIn - moneyOut)],
    ],
  }
}

function cellOf(value: Value, format: string) {
  if (value === null || value === undefined || value === '') return null
  if (typeof value === 'object') return { value: value.amount, type: Number, format }
  if (typeof value === 'number') return { value, type: Number }
  return { value, type: String, wrap: true }
}

function dataOf(
  rows: readonly Row[],
  currency: string,
  isHeading: (row: Row, at: number) => boolean,
  look: object = {},
) {
  const format = moneyFormat(currency)
  return rows.map((row, at) => {
    const style = {
      ...look,
      alignVertical: 'top',
      ...(isHeading(row, at) && { fontWeight: 'bold' }),
    }
    return row.map((value) => {
      const cell = cellOf(value, format)
      return cell && { ...cell, ...style }
    })
  }) as SheetData
}

/** The report as a workbook. The same report always gives the same file. */
export async function buildReconciliationWorkbook(model: ReconciliationReportModel) {
  const { default: write } = await import('write-excel-file/universal')
  const { company, header } = model
  const { summary, lines } = reconciliationSheets(model)
  const day = header.sealed_at ?? `${header.period_end}T00:00:00Z`
  const file = write(
    [
      {
        sheet: 'Summary',
        // Beside their labels, not at the far end of a wide column.
        data: dataOf(summary, header.currency, (row, at) => at === 0 || row.length === 1, {
          align: 'left',
        }),
        columns: [28, 72].map((width) => ({ width })),
      },
      {
        sheet: 'Reconciled Lines',
        data: dataOf(lines, header.currency, (_, at) => at === 0 || at >= lines.length - 2),
        columns: [12, 48, 20, 14, 14].map((width) => ({ width })),
      },
    ],
    {
      features: [
        workbookProperties({
          title: `Reconciliation ${header.report_number || header.period_end}`,
          company: company.legal_name || company.name || '',
          moment: new Date(day).toISOString().replace(/\.\d+/, ''),
        }),
      ],
    },
  )
  const written = new Uint8Array(await (await file.toBlob()).arrayBuffer())
  return {
    bytes: freezeHeaderPanes(written, [2, 2]),
    filename: reconciliationWorkbookName(header.report_number, header.period_end),
  }
}
