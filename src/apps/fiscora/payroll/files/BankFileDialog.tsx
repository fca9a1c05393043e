import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import {
  type BankFileCompany,
  type BankFileEmployee,
  type BankFileFormat,
  bankFileFormats,
  missingBankData,
} from '#lib/payroll/bankFiles.ts'
import { findPayrollCountry, payrollCountries } from '#lib/payroll/countries.ts'
import { peopleById } from '#lib/payroll/people.ts'
import { readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { saveCompanySettings } from '../../frame/companies.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { PayFromSelect, usualBank } from '../../trade/PayFromSelect.tsx'
import { usePayrollEmployees } from '../people/employees.ts'
import type { WholePayRun } from '../runs/payRuns.ts'
import { exportPayrollBankFile } from './exportPayrollBankFile.ts'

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
  const { open } = useFrame()
  const { money } = useFinanceFormats()
  const { employees, query } = usePayrollEmployees()
  const stored = readText(readObject(readObject(company?.settings).payroll).establishment_id, '')
  const country = payrollCountries[findPayrollCountry(run.country) ?? 'US']
  const [format, setFormat] = useState<BankFileFormat>(country.bankFile)
  const [chosen, setChosen] = useState<string>()
  const [typedId, setTypedId] = useState<string>()
  const [payDay, setPayDay] = useState<string | null>(run.payment_date)
  const establishment = typedId ?? stored
  const bank =
    banks.find(({ id }) => id === (chosen ?? run.bank_account_id)) ?? usualBank(banks, run.currency)

  const payer: BankFileCompany = {
    company_name: company?.name ?? 'Company',
    company_id_number: format === 'WPS' ? establishment : (company?.tax_id ?? ''),
    company_routing: bank?.routing_number,
    company_account: bank?.account_number,
    company_iban: bank?.iban,
    company_bic: bank?.bic,
    clearing_code: country.clearingCode,
    payment_date: payDay ?? run.payment_date,
    period_start: run.pay_period_start,
    period_end: run.pay_period_end,
    currency: run.currency,
  }
  const byId = peopleById(employees)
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
        labour_card: employee?.labour_card_no,
        net_pay: line.net_pay,
        variable_pay: exactSum([line.bonus, line.untaxed_pay]),
        leave_days: line.unpaid_days,
      }
    })
  const missing = missingBankData(format, payer, paid)
  const isComplete = missing.company.length + missing.employees.length === 0

  const save = async () => {
    if (format === 'WPS' && establishment !== stored) {
      await saveCompanySettings(run.company_id, { payroll: { establishment_id: establishment } })
    }
    await exportPayrollBankFile(run, format, payer, paid)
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
        <PayFromSelect banks={banks} value={bank?.id} onValueChange={setChosen} />
      </Field>
      <Field
        label="Pay day"
        help={
          payDay && payDay < localToday()
            ? 'This day has passed, and banks refuse it. Choose a later one.'
            : undefined
        }
      >
        <DatePicker required value={payDay} onValueChange={setPayDay} />
      </Field>
      {format === 'WPS' && (
        <Field
          label="Establishment number"
          help="At the Ministry of Human Resources, up to 13 digits."
        >
          <Input value={establishment} onValueChange={setTypedId} />
        </Field>
      )}
      {query.data && !isComplete && (
        <Notice
          tone="warning"
          title="The bank would send this file back"
          className="col-span-2"
          actions={
            missing.employees.length > 0 && (
              <Button variant="outline" size="sm" onClick={() => open('employees')}>
                Employees
              </Button>
            )
          }
        >
          {missing.company.length > 0 && <p>Missing: {missing.company.join('; ')}.</p>}
          {missing.employees.length > 0 && <p>Missing for these people:</p>}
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
