import { saveTextFile } from '#core/files/saveTextFile.ts'
import { buildPaymentRunCsv } from '#lib/trade/paymentRuns.ts'
import { noteExported, type WholeRun } from './paymentRuns.ts'

type Vendor = WholeRun['lines'][number]['vendor']

/** An IBAN names the bank too; a plain account number needs its routing number beside it. */
const canBePaid = (vendor: Vendor) =>
  Boolean(
    vendor?.bank?.bank_iban ||
      (vendor?.bank?.bank_account_number && vendor.bank.bank_routing_number),
  )

/** The suppliers whose bank details a transfer lacks. */
export const withoutAccount = ({ lines }: WholeRun): string[] => [
  ...new Set(
    lines.filter(({ vendor }) => !canBePaid(vendor)).map(({ vendor }) => vendor?.name ?? 'Vendor'),
  ),
]

/** Hands over the file with which the bank is told whom to pay. */
export async function exportBankFile(run: WholeRun): Promise<void> {
  const { id, run_number, payment_date, currency } = run
  const text = buildPaymentRunCsv({
    runNumber: run_number || id.slice(0, 8),
    paymentDate: payment_date,
    currency,
    lines: run.lines.map(({ vendor, bill, bill_id, amount }) => ({
      vendor_name: vendor?.name ?? 'Vendor',
      vendor_account: vendor?.bank?.bank_iban || vendor?.bank?.bank_account_number,
      vendor_routing: vendor?.bank?.bank_iban
        ? vendor.bank.bank_bic
        : vendor?.bank?.bank_routing_number,
      bill_number: bill?.bill_number,
      amount,
      reference: `${run_number ?? ''}/${bill?.bill_number || bill_id.slice(0, 6)}`,
    })),
  })
  saveTextFile(run_number ? `${run_number}.csv` : 'payment-run.csv', text)
  await noteExported(id)
}
