import type { FormErrors } from '#core/ui/Form.tsx'
import { missingOf } from '#lib/payroll/bankFiles.ts'
import {
  type PayrollCountryCode,
  payrollCountries,
  payrollCountryCodes,
} from '#lib/payroll/countries.ts'
import { readBankCode, readIban } from '#lib/payroll/iban.ts'
import type { PayDetails, PayrollEmployee } from '#lib/payroll/people.ts'

type DetailKey = Exclude<keyof PayDetails, 'country' | 'state_code'>

interface DetailField {
  key: DetailKey
  label: string
  help?: string
}

/** What a pay run and its bank file ask of people in each country. */
export const detailFields: Record<PayrollCountryCode, readonly DetailField[]> = {
  US: [
    { key: 'national_id', label: 'Social Security number' },
    { key: 'bank_account_number', label: 'Account number' },
    { key: 'bank_routing_number', label: 'Routing number', help: 'Nine digits.' },
  ],
  IN: [
    { key: 'national_id', label: 'PAN' },
    { key: 'bank_account_number', label: 'Account number' },
    { key: 'bank_routing_number', label: 'IFSC' },
  ],
  UK: [
    { key: 'national_id', label: 'National Insurance number' },
    { key: 'bank_iban', label: 'IBAN', help: 'Or account number and sort code.' },
    { key: 'bank_account_number', label: 'Account number' },
    { key: 'bank_routing_number', label: 'Sort code' },
  ],
  AE: [
    { key: 'emirates_id', label: 'Emirates ID' },
    { key: 'labour_card_no', label: 'Labour card number', help: 'The 14-digit person ID on it.' },
    { key: 'bank_iban', label: 'IBAN' },
    { key: 'bank_routing_number', label: 'Bank’s routing code', help: 'Nine digits.' },
  ],
  SA: [
    { key: 'national_id', label: 'National ID or Iqama' },
    { key: 'bank_iban', label: 'IBAN' },
  ],
}

/** Typing mistakes that a bank would only find on pay day. */
export function mistakesInDetails({
  country,
  bank_iban,
  bank_routing_number,
}: PayDetails): FormErrors {
  const clearing = payrollCountries[country as PayrollCountryCode]?.clearingCode
  return {
    bank_iban:
      bank_iban?.trim() && !readIban(bank_iban)
        ? 'This IBAN has a typing mistake: its check digits don’t fit.'
        : undefined,
    bank_routing_number:
      clearing && bank_routing_number?.trim() && !readBankCode(clearing, bank_routing_number)
        ? 'No bank has this code. Look for a typing mistake.'
        : undefined,
  }
}

/** Whether the bank file of someone's country has all it needs to pay them. */
export function hasAccount(person: PayDetails, home: PayrollCountryCode | undefined): boolean {
  const country = countryOf(person, home)
  if (!country) return false
  const { bankFile, clearingCode } = payrollCountries[country]
  const account = {
    bank_account: person.bank_account_number,
    bank_routing: person.bank_routing_number,
    iban: person.bank_iban,
    labour_card: person.labour_card_no,
  }
  return missingOf(bankFile, clearingCode, account) === undefined
}

export const countryOf = (
  { country }: Pick<PayrollEmployee, 'country'>,
  home: PayrollCountryCode | undefined,
): PayrollCountryCode | undefined => payrollCountryCodes.find((code) => code === country) ?? home
