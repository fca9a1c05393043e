/*
 * Describes the fields by which an investor is shown, asked for and changed. The three lists of
 * choices are built once, when the module loads, while the fields are built anew for a currency,
 * the colleagues and, where there is one, the investor. That investor matters to a single field:
 * enteredWires looks at their money and decides whether the wires may be typed, and under which
 * label.
 */
import type { FieldChoice, RegisterField } from '#core/registers/register.ts'
import { type FundraiseInvestor, fundraiseStages, investorTypes } from '#lib/fundraising/records.ts'
import { warmthStyle } from '../parts/styles.ts'

/**
 * The key of investorTypes is what gets stored, its text is what gets shown. A new type there
 * becomes a choice here by itself.
 */
export const typeChoices: FieldChoice[] = Object.entries(investorTypes).map(([value, label]) => ({
  value,
  label,
}))
export const stageChoices: FieldChoice[] = fundraiseStages.map(({ id, label }) => ({
  value: id,
  label,
}))
/**
 * The order is from hot to cold, and the labels come from warmthStyle, so that the form and the
 * styled warmth use the same words.
 */
export const warmthChoices: FieldChoice[] = ['hot', 'warm', 'cold'].map((value) => ({
  value,
  label: warmthStyle(value).label,
}))

/**
 * An empty value passes, since the score may be left out. The value is text: “0” and “100” pass,
 * “101” gets the message. What is no number passes as well, because comparisons with NaN are
 * false.
 */
const inRange = (value: string) =>
  value && (Number(value) < 0 || Number(value) > 100) ? 'From 0 to 100.' : undefined

/** What arrived without being logged. Logged wires are corrected in the history, each by itself. */
export function enteredWires(
  currency: string,
  { wiredAmount, typedWires }: Partial<FundraiseInvestor> = {},
): RegisterField<{ id: string; typedWires?: number }>[] {
  // The two differ once something was logged. Wired 150 with 100 typed leaves the 100 to correct,
  // under the longer label. Wired 50 with nothing typed gives no field at all. Without an investor
  // both are undefined and therefore equal, which gives “Wired so far”.
  const isLogged = wiredAmount !== typedWires
  if (isLogged && !typedWires) return []
  const label = isLogged ? 'Wired beside what was logged' : 'Wired so far'
  return [{ key: 'typedWires', label, kind: 'money', currency, form: 'change' }]
}

/** What is known of an investor. A new one needs a name, and the rest when it comes. */
export const investorFields = (
  currency: string,
  colleagues: readonly FieldChoice[],
  investor?: FundraiseInvestor,
): RegisterField<FundraiseInvestor>[] => [
  { key: 'name', label: 'Name', required: true },
  { key: 'firm', label: 'Firm' },
  { key: 'title', label: 'Role there' },
  { key: 'email', label: 'E-mail', kind: 'email' },
  { key: 'phone', label: 'Phone', form: 'change' },
  {
    key: 'type',
    label: 'Type',
    kind: 'choice',
    choices: typeChoices,
    required: true,
    initial: 'angel',
    isKept: true,
  },
  {
    key: 'stage',
    label: 'Stage',
    kind: 'choice',
    choices: stageChoices,
    required: true,
    initial: 'identified',
  },
  {
    key: 'warmth',
    label: 'Warmth',
    kind: 'choice',
    choices: warmthChoices,
    required: true,
    initial: 'cold',
  },
  { key: 'checkSizeMin', label: 'Usual check from', kind: 'money', currency },
  { key: 'checkSizeMax', label: 'To', kind: 'money', currency },
  { key: 'typedCommitment', label: 'Committed', kind: 'money', currency, form: 'change' },
  ...enteredWires(currency, investor),
  {
    key: 'thesisFitScore',
    label: 'How well we fit their thesis',
    kind: 'number',
    help: 'From 0 to 100.',
    check: inRange,
  },
  { key: 'introSource', label: 'Introduced by' },
  { key: 'sectorFocus', label: 'Sectors', kind: 'tags' },
  { key: 'portfolioCompanies', label: 'Portfolio companies', kind: 'tags', form: 'change' },
  {
    key: 'stageFocus',
    label: 'Invests in',
    kind: 'tags',
    help: 'Such as Seed, Series A.',
    form: 'change',
  },
  {
    key: 'tags',
    label: 'Tags',
    kind: 'tags',
    help: 'Parted by commas. “top-tier”, “board-seat” and “platform-team” count in the score.',
  },
  { key: 'nextFollowUpDate', label: 'Next follow-up', kind: 'day' },
  {
    key: 'ownerId',
    label: 'Looked after by',
    kind: 'choice',
    choices: [...colleagues],
    // With one colleague or none there is nobody to choose between.
    when: () => colleagues.length > 1,
  },
  { key: 'notes', label: 'Notes', kind: 'long', blank: '' },
]
