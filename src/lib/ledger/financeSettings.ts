/**
 * What a finance company can set, by the key under which its settings keep it, each with what holds until
 * someone chooses. Panels and server read it here, and the database by `app.setting`.
 */
import { isObject, readObject } from '../read.ts'
import { localeDefaults } from './localeSettings.ts'

/** Something that lines and documents can be tagged with. */
export interface Dimension {
  id: string
  key: 'class' | 'cost_center' | 'location' | 'project'
  label: string
  /** The kinds of documents on which it has to be given. */
  required_on: string[]
  enabled: boolean
}
const dimension = (key: Dimension['key'], label: string): Dimension => ({
  id: key,
  key,
  label,
  required_on: [],
  enabled: false,
})

/** What a company says of its business when it is set up. */
export interface BusinessAnswers {
  businessKind: 'services' | 'products' | 'mixed' | 'software' | 'other'
  tracksInventory: boolean
  runsPayroll: boolean
  usesProjects: boolean
  multiCurrency: boolean
  sendsEstimates: boolean
  usesPurchaseOrders: boolean
  teamSize: 'solo' | 'small' | 'medium' | 'large'
  wantsPortal: boolean
}
const answers: BusinessAnswers = {
  businessKind: 'services',
  tracksInventory: false,
  runsPayroll: false,
  usesProjects: false,
  multiCurrency: false,
  sendsEstimates: false,
  usesPurchaseOrders: false,
  teamSize: 'solo',
  wantsPortal: false,
}

const gateway = (id: string, name: string) => ({
  id,
  name,
  enabled: false,
  default_for: [] as string[],
})
const feed = (id: string, name: string) => ({ id, name, status: 'disconnected' })
const app = (id: string, label: string, enabled: boolean) => ({ id, label, enabled })

export const financeSettings = {
  onboarding: { version: 1, answers },
  locale: localeDefaults,
  preferences: { rounding: 'half_up' },
  invoicing: {
    payment_terms_days: 14,
    /** Percent; 0 leaves the choice to the rate that is the default under Tax. */
    default_tax_rate: 0,
    late_fee_enabled: false,
    late_fee_basis: 'percent',
    late_fee_value: 1.5,
    late_fee_grace_days: 3,
  },
  accounting_policy: {
    basis: 'accrual',
    period_lock_strength: 'soft',
    period_lock_override_roles: ['owner', 'admin'],
    retained_earnings_account: '3900',
    rounding_account: '8900',
    suspense_account: '1090',
    auto_post_threshold: 0,
    approval_required_over: 5000,
    approval_enabled: false,
    opening_balances_locked: false,
    dimensions: [
      dimension('class', 'Class'),
      dimension('location', 'Location'),
      dimension('project', 'Project'),
    ],
  },
  /** Accounts chosen in place of those of the starter chart, by their purpose. */
  default_accounts: {} as Record<string, string | undefined>,
  banking: {
    default_clearing_account: '1090',
    default_fee_account: '6800',
    default_interest_income_account: '7100',
    default_interest_expense_account: '8100',
    default_rounding_account: '8900',
    statement_format: 'auto',
    csv_date_column: 'Date',
    csv_amount_column: 'Amount',
    csv_description_column: 'Description',
    csv_invert_amount: false,
    ofx_strict_mode: false,
    reconciliation_tolerance_amount: 0.05,
    reconciliation_tolerance_days: 2,
    /** Percent. */
    match_confidence_threshold: 80,
    auto_match_enabled: true,
    rules: [] as {
      id: string
      field: string
      operator: string
      value: string
      account_id: string
    }[],
  },
  fx: {
    enabled_currencies: ['USD', 'EUR', 'GBP'],
    fx_provider: 'ecb',
    refresh_cadence: 'daily',
    rounding: 'half_up',
    rounding_precision: 2,
    realized_gain_account: '7300',
    realized_loss_account: '8300',
    unrealized_gain_account: '7310',
    unrealized_loss_account: '8310',
    revaluation_enabled: false,
    revaluation_cadence: 'monthly',
    revaluation_day: 1,
    manual_rates: {},
  },
  tax: {
    registrations: [] as { id: string; country: string; number: string; scheme: string }[],
    reverse_charge: false,
    withholding_enabled: false,
    withholding_rate: 0,
    place_of_supply: 'destination',
    filing_frequency: 'quarterly',
    prices_include_tax: false,
  },
  einvoicing: { regime: '', vatNumber: '', sellerName: '' },
  automation: {
    rules: [] as { id: string; enabled: boolean; event: string; email: string }[],
    alerts: [] as { id: string; about: string; limit: number; email: string }[],
    schedules: [] as { id: string; what: string; frequency: string; email: string }[],
  },
  integrations: {
    bank_feeds: [feed('plaid', 'Plaid'), feed('yodlee', 'Yodlee'), feed('truelayer', 'TrueLayer')],
    gateways: [
      gateway('stripe', 'Stripe'),
      gateway('paddle', 'Paddle'),
      gateway('paypal', 'PayPal'),
    ],
    cross_apps: [
      app('daymark', 'Daymark - book payment reminders', true),
      app('postara', 'Postara - send branded emails', true),
      app('inkseal', 'Inkseal - sign quotes and contracts', false),
      app('pactora', 'Pactora - attach engagement letters', false),
      app('crewden', 'Crewden - sync employees and payroll', false),
    ],
    storage_backend: 's3',
  },
  ai: {
    enabled: true,
    default_model: 'google/gemini-2.5-flash',
    surfaces: {
      categorisation: true,
      receipt_ocr: true,
      anomaly_detection: true,
      narrative_reports: false,
      search: true,
      forecasting: false,
      suggested_journals: false,
    },
    auto_apply_threshold: 0.85,
    data_sharing: 'anonymised',
    retention_days: 30,
    per_user_optout: true,
    custom_instructions: '',
  },
  data: {
    backup: {
      enabled: false,
      frequency: 'weekly',
      hour: 2,
      destination: 's3',
      encrypt: true,
      retain_count: 8,
    },
    retention: {
      enabled: false,
      documents_years: 7,
      journals_years: 10,
      audit_log_days: 365,
      attachments_years: 7,
      auto_purge: false,
    },
    gdpr: {
      data_region: 'auto',
      allow_data_export_self_serve: true,
      allow_deletion_self_serve: false,
    },
  },
}
export type FinanceSettings = typeof financeSettings

/** One group of a company's settings, complete whatever was stored. */
export const readFinanceSettings = <Group extends keyof FinanceSettings>(
  stored: unknown,
  group: Group,
): FinanceSettings[Group] => complete(financeSettings[group], readObject(stored)[group])

/** The stored values as far as they are of the default's kind and not empty; keys that have no default stay. */
function complete<Value>(usual: Value, stored: unknown): Value {
  if (!isObject(usual)) {
    const fits = typeof stored === typeof usual && Array.isArray(stored) === Array.isArray(usual)
    return fits && stored !== '' ? (stored as Value) : usual
  }
  const own = readObject(stored)
  const known = Object.entries(usual).map(([key, value]) => [key, complete(value, own[key])])
  return { ...own, ...Object.fromEntries(known) } as Value
}
