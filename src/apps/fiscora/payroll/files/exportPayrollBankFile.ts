import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import {
  type BankFileCompany,
  type BankFileEmployee,
  type BankFileFormat,
  bankFileName,
  buildPayrollBankFile,
} from '#lib/payroll/bankFiles.ts'
import type { WholePayRun } from '../runs/payRuns.ts'

/** Writes the file with which the bank pays a run. It is kept first, and handed over only then. */
export async function exportPayrollBankFile(
  run: WholePayRun,
  format: BankFileFormat,
  company: BankFileCompany,
  employees: readonly BankFileEmployee[],
): Promise<void> {
  const now = new Date()
  const { content, total, count } = buildPayrollBankFile(format, company, employees, now)
  const name = bankFileName(format, company, now)
  await write({
    run: async () =>
      dataOf(
        await supabase
          .from('ledgra_bank_files')
          .insert({
            company_id: run.company_id,
            pay_run_id: run.id,
            format,
            file_name: name,
            file_content: content,
            total_amount: total,
            record_count: count,
          })
          .select('id')
          .single(),
      ),
    changes: ['ledgra_bank_files', 'ledgra_audit_log'],
    success: 'Bank file generated',
  })
  saveTextFile(name, content, 'text/plain')
}

/** Hands over a file that was made before, as it was. */
export async function downloadBankFile(id: string): Promise<void> {
  const { data, error } = await supabase
    .from('ledgra_bank_files')
    .select('file_name, file_content')
    .eq('id', id)
    .single()
  if (error) throw error
  saveTextFile(data.file_name, data.file_content, 'text/plain')
}
