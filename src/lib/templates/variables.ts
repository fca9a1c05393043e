import type { TemplateVariable, VariableKind, VariableRegistry } from './variable.ts'

type Details = Partial<Omit<TemplateVariable, 'key' | 'label' | 'variable_type' | 'category'>>

/** A field's key, its label and kind, and what else there is to say of it. */
type Row = [key: string, label: string, kind?: VariableKind, details?: Details]

const about = (description: string, details: Details = {}): Details => ({
  description,
  ...details,
})
const usually = (value: string | number, description?: string): Details => ({
  default_value: value,
  ...(description && { description }),
})

const categories: Record<string, Row[]> = {
  Company: [
    ['company_name', 'Company Name'],
    ['company_entity_type', 'Entity Type', 'string', about('As in “a corporation”')],
    ['company_jurisdiction', 'Jurisdiction'],
    ['company_number', 'Registration Number'],
    ['company_address', 'Company Address', 'address'],
    ['company_email', 'Company E-mail', 'email', about('For notices')],
    ['company_signer_name', 'Company Signer', 'string', about('Who signs for the company')],
    ['company_signer_title', 'Company Signer Title'],
    ['authorized_shares', 'Authorized Shares', 'number'],
    ['par_value', 'Par Value', 'currency', { isExact: true }],
  ],
  'Other party': [
    ...party('counterparty', 'Counterparty'),
    ['recipient_name', 'Recipient Name'],
    ['recipient_role', 'Role', 'string', about('As in “Chief Technology Officer”')],
    ['recipient_address', 'Recipient Address', 'address'],
    ['recipient_email', 'Recipient E-mail', 'email'],
    ...party('transferor', 'Transferor'),
    ...party('transferee', 'Transferee'),
    ['spouse_name', 'Spouse Name'],
  ],
  Terms: [
    ['effective_date', 'Effective Date', 'date'],
    ['closing_date', 'Closing Date', 'date'],
    ['offer_expiry_date', 'Offer Open Until', 'date'],
    ['round_name', 'Round Name'],
    ['purchase_amount', 'Purchase Amount', 'currency'],
    ['share_count', 'Number of Shares', 'number'],
    ['share_class_name', 'Share Class', 'string', usually('common')],
    ['price_per_share', 'Price per Share', 'currency', { isExact: true }],
    ['company_valuation', 'Post-Money Valuation', 'currency'],
    ['valuation_cap', 'Valuation Cap', 'currency'],
    [
      'discount_rate',
      'Discount',
      'percent',
      about('What the investor pays less than new investors'),
    ],
    ['interest_rate', 'Interest Rate', 'percent', about('A year')],
    ['maturity_date', 'Maturity Date', 'date'],
    [
      'qualified_financing_amount',
      'Qualified Financing',
      'currency',
      about('The least that a round must raise to convert the note'),
    ],
    [
      'pool_percent',
      'Option Pool',
      'percent',
      usually(10, 'Free for new grants after the closing'),
    ],
    [
      'liquidation_multiple',
      'Liquidation Preference',
      'number',
      usually(1, 'Times the price paid'),
    ],
    ['board_size', 'Board Members', 'number', usually(3)],
    [
      'major_investor_amount',
      'Major Investor from',
      'currency',
      about('The least that an investor must hold for these rights'),
    ],
    ['exclusivity_days', 'Exclusivity (days)', 'number', usually(30)],
    ['legal_fee_cap', 'Legal Costs up to', 'currency'],
    ['advisory_services', 'Services', 'text', about('As in “its product strategy and hiring”')],
    ['advisory_hours', 'Hours a Month', 'number', usually(4)],
    ['engagement_months', 'Engagement (months)', 'number', usually(24)],
    ['expense_limit', 'Expenses without Consent', 'currency'],
  ],
  'Equity plan and vesting': [
    ['plan_name', 'Plan Name'],
    ['total_pool_shares', 'Shares in the Plan', 'number'],
    ['grant_reference', 'Grant Reference'],
    ['grant_date', 'Grant Date', 'date'],
    [
      'option_type',
      'Option Type',
      'enum',
      {
        default_value: 'NSO',
        enum_options: [
          { value: 'ISO', label: 'Incentive stock option (ISO)' },
          { value: 'NSO', label: 'Nonstatutory option (NSO)' },
        ],
      },
    ],
    ['strike_price', 'Exercise Price', 'currency', about('For each share', { isExact: true })],
    ['vesting_start_date', 'Vesting Start', 'date'],
    ['vesting_months', 'Vesting (months)', 'number', usually(48)],
    ['cliff_months', 'Cliff (months)', 'number', usually(12)],
    [
      'exercise_window_days',
      'Exercise Window (days)',
      'number',
      usually(90, 'To exercise after service has ended'),
    ],
    ['expiration_years', 'Option Term (years)', 'number', usually(10)],
    ['annual_ceiling_percent', 'Annual Ceiling', 'percent', usually(25, 'Of the opening reserve')],
    [
      'full_score_percent',
      'Full Score Earns',
      'percent',
      usually(0.5, 'Of the fully diluted capital'),
    ],
  ],
  'Law and disputes': [
    [
      'governing_law',
      'Governing Law',
      'string',
      about('As in “the laws of the State of Delaware”'),
    ],
    [
      'dispute_venue',
      'Courts or Seat',
      'string',
      about('Where disputes are decided, as in “the State of Delaware”'),
    ],
    [
      'arbitration_rules',
      'Arbitration Rules',
      'string',
      usually('the Rules of Arbitration of the International Chamber of Commerce'),
    ],
    ['confidentiality_term_years', 'Confidentiality Term (years)', 'number', usually(3)],
    ['non_solicit_months', 'No Solicitation (months)', 'number', usually(12)],
  ],
  Payment: [
    ['bank_name', 'Bank Name'],
    ['bank_account_name', 'Account Name'],
    ['bank_account_number', 'Account Number'],
    ['bank_swift_iban', 'IBAN / SWIFT'],
  ],
}

function party(key: string, label: string): Row[] {
  return [
    [`${key}_name`, `${label} Name`],
    [`${key}_address`, `${label} Address`, 'address'],
    [`${key}_email`, `${label} E-mail`, 'email'],
    [`${key}_signer_name`, `${label} Signer`, 'string', about('Only where a company signs')],
    [`${key}_title`, `${label} Signer Title`],
  ]
}

/** The fields that the studio knows, in the order in which forms and menus list them. */
export const variables: VariableRegistry = Object.fromEntries(
  Object.entries(categories).flatMap(([category, rows]) =>
    rows.map(([key, label, variable_type = 'string', details]) => [
      key,
      { key, label, variable_type, category, ...details },
    ]),
  ),
)

/** The known fields together with those that a template brings itself. */
export const registryWith = (own: TemplateVariable[] = []): VariableRegistry => ({
  ...variables,
  ...Object.fromEntries(own.map((variable) => [variable.key, variable])),
})
