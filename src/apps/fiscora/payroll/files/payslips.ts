import { supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { refreshTables } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { savePdf } from '#core/files/saveFile.ts'
import { warnOfUnwritten } from '#core/papers/savePaper.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { buildPayslipPaper, type PayrollFormats, payslipOf } from '#lib/payroll/payslip.ts'
import { type PayrollEmployee, peopleById } from '#lib/payroll/people.ts'
import { fileNamePart } from '#lib/text.ts'
import type { FinanceCompany } from '../../frame/companies.ts'
import type { PayRunLine, WholePayRun } from '../runs/payRuns.ts'

function toDataAddress(bytes: Uint8Array): string {
  let text = ''
  // In parts, since a call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += 8192) {
    text += String.fromCharCode(...bytes.subarray(at, at + 8192))
  }
  return `data:application/pdf;base64,${btoa(text)}`
}

interface PayslipRequest {
  run: WholePayRun
  company: FinanceCompany
  employees: readonly PayrollEmployee[]
  formats: PayrollFormats
  onProgress: (done: number) => void
  signal: AbortSignal
}

/** Writes the payslips of a pay run one after another and keeps each. Those written before a failure stay. */
export async function generatePayslips({
  run,
  company,
  employees,
  formats,
  onProgress,
  signal,
}: PayslipRequest): Promise<number> {
  const { writePdf } = await import('#lib/papers/writePdf.ts')
  const byId = peopleById(employees)
  const unwritten = new Set<string>()
  let count = 0
  const keep = async (line: PayRunLine, pdf: Uint8Array) => {
    const { error } = await supabase.from('ledgra_payslips').insert({
      company_id: run.company_id,
      pay_run_id: run.id,
      pay_run_line_id: line.id,
      employee_id: line.employee_id,
      pdf_data: toDataAddress(pdf),
      payload: line as unknown as Json,
    })
    if (error) throw error
    count += 1
    onProgress(count)
  }
  // While one is being kept, the next is written already.
  let last: Promise<void> = Promise.resolve()
  try {
    for (const line of run.lines) {
      const employee = byId.get(line.employee_id)
      if (!employee) continue
      if (signal.aborted) break
      const slip = payslipOf(
        {
          company: { name: company.name, tax_id: company.tax_id, currency: run.currency },
          employee: {
            name: line.employee_name,
            id: line.employee_id,
            email: employee.email ?? '',
            department: employee.department ?? '',
            role: employee.role ?? '',
            national_id: employee.national_id || employee.emirates_id,
            bank_account: employee.bank_account_number || employee.bank_iban,
          },
          period: {
            start: run.pay_period_start,
            end: run.pay_period_end,
            payment_date: run.paid_on ?? run.payment_date,
            country: run.country,
          },
        },
        line,
      )
      const pdf = await writePdf(buildPayslipPaper(slip, formats))
      for (const letter of pdf.unwritten) unwritten.add(letter)
      await last
      last = keep(line, pdf.bytes)
      // Its failure is told where it is waited for.
      last.catch(() => {})
    }
    await last
  } finally {
    void refreshTables(['ledgra_payslips'])
    warnOfUnwritten({ unwritten: [...unwritten] })
  }
  return count
}

/** Hands over a payslip that was written before. */
export async function downloadPayslip(id: string, { employee_name }: PayRunLine, end: Day) {
  const { data, error } = await supabase
    .from('ledgra_payslips')
    .select('pdf_data')
    .eq('id', id)
    .single()
  if (error) throw error
  savePdf(`payslip-${fileNamePart(employee_name)}-${end}.pdf`, data.pdf_data)
}

/** Notes that people have their payslips. */
export const markSent = (ids: readonly string[]) =>
  write({
    run: () =>
      inParts(ids, (some) =>
        supabase
          .from('ledgra_payslips')
          .update({ sent_at: new Date().toISOString(), delivered_via: 'in-app' })
          .in('id', some)
          .select('id'),
      ),
    changes: ['ledgra_payslips'],
    success: ids.length === 1 ? 'Payslip marked as sent' : 'Payslips marked as sent',
  })
