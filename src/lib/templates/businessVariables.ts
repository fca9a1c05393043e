/*
 * Provides the list of variables for everyday agreements and letters, unfolded from a compact
 * table when the module loads. In the table, each heading holds strings of keys separated by
 * spaces, grouped by the kind of value. The list follows the table's order: heading, then kind,
 * then key. Labels are derived from the keys, so a renamed key also gets a new label.
 */
import type { TemplateVariable, VariableKind } from './variable.ts'

/** What everyday agreements and letters fill in, by heading and kind. A key says its own name. */
const categories: Record<string, Partial<Record<VariableKind, string>>> = {
  'Our side': {
    string: 'our_company our_name our_contact our_phone support_address',
    address: 'our_address',
  },
  'The other side': {
    string:
      'counterparty client_company client_contact other_company other_contact contractor_name processor_company candidate_name landlord tenant',
    address: 'client_address other_address contractor_address address',
  },
  Dates: {
    date: 'date agreement_date start_date end_date expiration_date target_date answer_by exclusivity_end',
  },
  'Terms and notice': {
    string: 'agreement_title notice_period renewal_terms jurisdiction',
    number: 'payment_days notice_days secrecy_years disclosure_years warranty_days warranty_months',
    percent: 'late_interest',
    currency: 'contract_value budget deal_price rate',
  },
  'What is agreed': {
    string:
      'product_name service_name project_name rate_unit availability business_hours delivery_place country',
    text: 'purpose services goods project_purpose out_of_scope intended_deal deal_subject deal_conditions deliverable_1 deliverable_2 deliverable_3 criteria_1 criteria_2 criteria_3 processing_purpose data_categories data_subjects security_measures sub_processors',
    number: 'delivery_days user_count breach_hours',
    date: 'due_1 due_2 due_3',
  },
  Employment: {
    string: 'job_title manager_name work_place',
    text: 'bonus equity_grant other_benefits',
    number: 'weekly_hours holiday_days probation_months probation_notice',
    currency: 'annual_salary',
  },
  'Rent and rooms': {
    text: 'area',
    currency: 'monthly_rent monthly_costs deposit',
  },
}

const labelOf = (key: string) => {
  const words = key.replaceAll('_', ' ')
  // Only the first letter is raised, so "support_address" becomes "Support address". The key must
  // not be empty, since there would be no first letter.
  return words[0]!.toUpperCase() + words.slice(1)
}

/**
 * Keys are split at every single space, so a doubled space would yield an empty key and make
 * labelOf throw. "late_interest" under percent becomes the label "Late interest" with the kind
 * percent and the heading "Terms and notice".
 */
export const businessVariables: TemplateVariable[] = Object.entries(categories).flatMap(
  ([category, kinds]) =>
    Object.entries(kinds).flatMap(([kind, keys]) =>
      keys.split(' ').map((key) => ({
        key,
        label: labelOf(key),
        variable_type: kind as VariableKind,
        category,
      })),
    ),
)
