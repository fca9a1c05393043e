import { isEmail } from '../email.ts'
import { type FieldIssue, issuesOf } from '../fieldIssues.ts'
import { safeLink } from '../richText/safeLink.ts'

/** An application as its form holds it: figures are texts until it is saved. */
export interface LoanForm {
  legal_name: string
  trade_name: string
  registration_number: string
  country: string
  industry: string
  website: string
  employee_count: string
  loan_type: string
  requested_amount: string
  currency: string
  term_months: string
  purpose: string
  contact_name: string
  contact_title: string
  contact_email: string
  contact_phone: string
  annual_revenue: string
  monthly_revenue: string
  monthly_expenses: string
  existing_debt: string
  cash_on_hand: string
  accounts_receivable: string
  accounts_payable: string
}

/** The financial figures that every application has, with their labels. */
export const loanFigures = [
  ['annual_revenue', 'Annual Revenue'],
  ['monthly_revenue', 'Avg Monthly Revenue'],
  ['monthly_expenses', 'Avg Monthly Expenses'],
  ['existing_debt', 'Existing Debt'],
  ['cash_on_hand', 'Cash on Hand'],
  ['accounts_receivable', 'Accounts Receivable'],
  ['accounts_payable', 'Accounts Payable'],
] as const satisfies readonly (readonly [keyof LoanForm, string])[]

/** The web address that someone typed; nothing for one that leads elsewhere than to the web. */
export function readWebsite(typed: string): string | undefined {
  const link = safeLink(typed)
  return link?.startsWith('mailto:') ? undefined : link
}

/** What is wrong with an application. A draft may still lack things; what it has must be sound. */
export function validateLoan(form: LoanForm, isComplete: boolean): FieldIssue[] {
  const lacks = (key: keyof LoanForm, what: string): [boolean, string, string, string] => [
    isComplete && !form[key].trim(),
    key,
    'required',
    `${what} is required`,
  ]
  const [amount, term] = [form.requested_amount, form.term_months]
  return issuesOf([
    lacks('legal_name', 'Legal name'),
    [
      form.website.trim() !== '' && !readWebsite(form.website),
      'website',
      'invalid',
      'Enter a web address, such as https://example.com',
    ],
    lacks('requested_amount', 'Amount'),
    [
      amount !== '' && !(Number(amount) > 0),
      'requested_amount',
      'invalid',
      'Amount must be more than 0',
    ],
    [!/^[A-Z]{3}$/.test(form.currency), 'currency', 'invalid', 'Use a code such as USD'],
    lacks('term_months', 'Term'),
    [
      term !== '' && !(Number(term) >= 1 && Number(term) <= 480 && Number.isInteger(Number(term))),
      'term_months',
      'invalid',
      'Term must be 1 to 480 whole months',
    ],
    lacks('purpose', 'Purpose'),
    lacks('contact_name', 'Full name'),
    lacks('contact_title', 'Title'),
    lacks('contact_email', 'Email'),
    [
      form.contact_email.trim() !== '' && !isEmail(form.contact_email.trim()),
      'contact_email',
      'invalid',
      'Enter an e-mail address',
    ],
    lacks('contact_phone', 'Phone'),
    ...loanFigures.flatMap(([key, label]): [boolean, string, string, string][] => [
      lacks(key, label),
      [
        form[key] !== '' && !(Number(form[key]) >= 0),
        key,
        'invalid',
        `${label} must not be below 0`,
      ],
    ]),
  ])
}
