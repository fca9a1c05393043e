import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type BankFileCompany,
  type BankFileEmployee,
  type BankFileFormat,
  bankFileFormats,
  bankFileName,
  buildPayrollBankFile,
  missingBankData,
} from '#lib/payroll/bankFiles.ts'
import { findPayrollCountry, payrollCountries } from '#lib/payroll/countries.ts'
import { readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { saveCompanySettings } from '../../frame/companies.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { usePayrollEmployees } from '../people/employees.ts'
import type { WholePayRun } from '../runs/payRuns.ts'

const usual: Partial<Record<string, BankFileFormat>> = { US: 'ACH', AE: 'WPS' }

const formats = (Object.keys(bankFileFormats) as BankFileFormat[]).map((value) => ({
  value,
  label: bankFileFormats[value].label,
}))

interface BankFileDialogProps {
  run: WholePayRun
  banks: readonly Row<'ledgra_bank_accounts'>[]
  onClose: () => void
}

/** Makes the file with which the bank is told whom to pay, once it has all that the bank asks for. */
export function BankFileDialog({ run, banks, onClose }: BankFileDialogProps) {
  const company = useActiveCompany()
  const { money } = useFinanceFormats()
  const { employees, query } = usePayrollEmployees()
  const stored = readText(readObject(readObject(company?.settings).payroll).establishment_id, '')
  const [format, setFormat] = useState<BankFileFormat>(usual[run.country] ?? 'SEPA')
  const [chosen, setChosen] = useState<string>()
  const [typedId, setTypedId] = useState<string>()
  const establishment = typedId ?? stored
  const bank =
    banks.find(({ id }) => id === (chosen ?? run.bank_account_id)) ??
    banks.find(({ currency }) => currency === run.currency) ??
    banks[0]

  const country = findPayrollCountry(run.country)
  const clearing = country && payrollCountries[country]
  const payer: BankFileCompany = {
    company_name: company?.name ?? 'Company',
    company_id_number: format === 'WPS' ? establishment : (company?.tax_id ?? ''),
    company_routing: bank?.routing_number,
    company_account: bank?.account_number,
    company_iban: bank?.iban,
    company_bic: bank?.bic,
    clearing_code: clearing && 'clearingCode' in clearing ? clearing.clearingCode : undefined,
    payment_date: run.payment_date,
    period_start: run.pay_period_start,
    period_end: run.pay_period_end,
    currency: run.currency,
  }
  const byId = new Map(employees.map((employee) => [employee.id, employee]))
  // A bank refuses payments of nothing.
  const paid = run.lines
    .filter(({ net_pay }) => net_pay > 0)
    .map((line): BankFileEmployee => {
      const employee = byId.get(line.employee_id)
      return {
        employee_id: line.employee_id,
        employee_name: line.employee_name,
        bank_account: employee?.bank_account_number,
        bank_routing: employee?.bank_routing_number,
        iban: employee?.bank_iban,
        emirates_id: employee?.emirates_id,
        labour_card: employee?.labour_card_no,
        net_pay: line.net_pay,
        variable_pay: line.bonus,
        leave_days: line.unpaid_days,
      }
    })
  const missing = missingBankData(format, payer, paid)
  const isComplete = missing.company.length + missing.employees.length === 0

  const save = async () => {
    const now = new Date()
    if (format === 'WPS' && establishment !== stored) {
      await saveCompanySettings(run.company_id, { payroll: { establishment_id: establishment } })
    }
    const { content, total, count } = buildPayrollBankFile(format, payer, paid, now)
    const name = bankFileName(format, payer, now)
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

  return (
    <FormDialog
      title="Bank file"
      description={`Pays ${plural(paid.length, 'person', 'people')} ${money(run.net_total, run.currency)}.`}
      submitLabel="Download"
      canSubmit={query.data !== undefined && paid.length > 0 && isComplete}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Format">
        <Select options={formats} value={format} onValueChange={setFormat} />
      </Field>
      <Field label="Pay from">
        <Select
          value={bank?.id ?? null}
          placeholder="No bank account yet"
          options={banks.map(({ id, account_name }) => ({ value: id, label: account_name }))}
          onValueChange={setChosen}
        />
      </Field>
      {format === 'WPS' && (
        <Field
          label="Establishment number"
          className="col-span-2"
          help="At the Ministry of Human Resources and Emiratisation, up to 13 digits."
        >
          <Input value={establishment} onValueChange={setTypedId} />
        </Field>
      )}
      {query.data && !isComplete && (
        <Notice tone="warning" title="The bank would send this file back" className="col-span-2">
          {missing.company.length > 0 && <p>Missing: {missing.company.join('; ')}.</p>}
          {missing.employees.length > 0 && <p>Enter these under Employees:</p>}
          {missing.employees.length > 0 && (
            <ul className="max-h-48 overflow-auto">
              {missing.employees.map(({ name, lacks }, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two people may have one name.
                <li key={i}>
                  {name}: {lacks}
                </li>
              ))}
            </ul>
          )}
        </Notice>
      )}
    </FormDialog>
  )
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
