/*
 * Builds the form for setting up a round or changing one, and turns its values into what the
 * fundraise state stores. The form is flat, while a round keeps the facts about its company under
 * `details`, so values are split on adding, renamed on changing and spread out again when an
 * existing round is opened. A new round can follow the active one: it then takes over lasting
 * facts and begins with a chosen group of its investors. The new round becomes the active one.
 */
import { Rocket } from 'lucide-react'
import { useCompanyCurrency } from '#apps/dealwright/public.ts'
import { formRecords } from '#core/registers/formRecords.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import type { Register } from '#core/registers/register.ts'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { currencyTable } from '#lib/currency.ts'
import type { CompanyFacts, FundraiseRound } from '#lib/fundraising/records.ts'
import { partName } from '#lib/jsonParts.ts'
import type { NewRound } from '../records/actions.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * The order carries meaning, as typeAfter takes the next one: Seed leads to Series A. Series C has
 * nothing after it and Bridge is not on the ladder, so both give an empty type. A former round
 * without a type counts as Pre-Seed and suggests Seed.
 */
const ladder = ['Pre-Seed', 'Seed', 'Series A', 'Series B', 'Series C']
/** After a bridge, or a round without a type, comes whatever it led to. */
const typeAfter = (type = 'Pre-Seed') =>
  (ladder.includes(type) && ladder[ladder.indexOf(type) + 1]) || ''
const asChoices = (values: readonly string[]) => values.map((value) => ({ value, label: value }))

/** Whom a new round begins with. */
const companions = {
  open: 'Those who haven’t said no',
  invested: 'Those who invested',
  none: 'Nobody',
} as const

interface RoundForm extends Omit<FundraiseRound, 'details'>, CompanyFacts {
  /**
   * Lives in the form only: `add` takes it out before the round is put together.
   */
  companions?: keyof typeof companions
  [key: string]: unknown
}

/**
 * Kept as a list of their own because they mean nothing without the currency of their round.
 */
const amounts = ['arr', 'cash', 'burn']
/** What a round says of its company; kept beside its own columns. */
const facts = ['company', 'tagline', 'sectors', 'milestone', ...amounts]

/** What the next round knows of the company. What was done in the one before stays there. */
function factsAfter({ details, currency }: FundraiseRound, next: unknown) {
  // If a round in USD is followed by one in EUR, these amounts are dropped, since their bare
  // figures would be read as euros. In the same currency they go along.
  const lasting = facts.filter((key) => currency === next || !amounts.includes(key))
  return Object.fromEntries(
    Object.entries(details).filter(([key]) => key === 'companyId' || lasting.includes(key)),
  )
}

/**
 * Gives facts the name of their part within `details` and leaves other keys as they are. Both the
 * changed and the seen values pass through here, so that the two can be compared under the same
 * names.
 */
function columnsOf(values: Record<string, unknown>) {
  return Object.fromEntries(
    Object.entries(values).map(([key, value]) => [
      facts.includes(key) ? partName('details', key) : key,
      value,
    ]),
  )
}

interface RoundDialogProps {
  /** The one to change; a new one without it. */
  round?: FundraiseRound
  onClose: () => void
}

/** Sets up a round in a minute: a name and a target are enough. */
export function RoundDialog({ round, onClose }: RoundDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const state = useFundraiseState()
  const { activeRound, addRound, beginRound, updateRound, setActiveRound, investors, isSample } =
    state
  // Stays undefined when a round is being changed, and when the state holds the sample: a first
  // real round takes nothing over from it. Most defaults below depend on this.
  const former = round || isSample ? undefined : activeRound
  const companyCurrency = useCompanyCurrency(currentWorkspace?.id)

  const add = async ({ companions: along, ...values }: Record<string, unknown>) => {
    const entries = Object.entries(values)
    // The form's facts are spread after those of the former round, so what was typed wins over
    // what was taken along.
    const wanted = {
      ...Object.fromEntries(entries.filter(([key]) => !facts.includes(key))),
      details: {
        ...(former && factsAfter(former, values.currency)),
        ...Object.fromEntries(entries.filter(([key]) => facts.includes(key))),
      },
    } as unknown as NewRound
    // With no round before it there are no investors to bring, so the choice of companions is not
    // looked at.
    if (!former) return setActiveRound(addRound(wanted))
    // `invested` keeps those with a committed amount other than zero, and `open` those who haven't
    // passed. For `none`, or no choice at all, the condition is false for each of them and the
    // round begins with nobody.
    const people = investors.filter(({ passedOn, committedAmount }) =>
      along === 'invested' ? committedAmount : along === 'open' && !passedOn,
    )
    // Awaited before the message, so that a round that could not begin is neither made active nor
    // announced as begun.
    setActiveRound(
      await beginRound(
        wanted,
        people.map(({ id }) => id),
      ),
    )
    toast.success(`${wanted.name} has begun`)
  }

  // Made anew on each render, because its defaults, and where some fields appear, depend on the
  // former round, the round being changed and the currency of the company.
  const register: Register<RoundForm> = {
    id: 'round',
    noun: 'round',
    icon: Rocket,
    hint: '',
    records: formRecords(add, (id, changed, seen) =>
      updateRound(id, columnsOf(changed), columnsOf(seen)),
    ),
    fields: [
      { key: 'name', label: 'Name', required: true, initial: former ? '' : 'Seed' },
      {
        key: 'type',
        label: 'Type',
        kind: 'choice',
        choices: asChoices([...ladder, 'Bridge']),
        initial: typeAfter(former?.type),
      },
      { key: 'targetAmount', label: 'Target', kind: 'money', currency: 'currency', required: true },
      {
        key: 'currency',
        label: 'Currency',
        kind: 'choice',
        choices: currencyTable.map(({ code, name }) => ({ value: code, label: `${code} ${name}` })),
        initial: former?.currency ?? companyCurrency.data ?? 'USD',
        required: true,
        help: round && 'Amounts keep their figures.',
      },
      {
        key: 'preMoneyValuation',
        label: 'Pre-money valuation',
        kind: 'money',
        currency: 'currency',
      },
      {
        key: 'postMoneyValuation',
        label: 'Post-money valuation',
        kind: 'money',
        currency: 'currency',
        form: 'change',
      },
      {
        key: 'minCheckSize',
        label: 'Smallest check',
        kind: 'money',
        currency: 'currency',
        form: 'change',
      },
      {
        key: 'maxCheckSize',
        label: 'Largest check',
        kind: 'money',
        currency: 'currency',
        form: 'change',
      },
      { key: 'startDate', label: 'Begins', kind: 'day', initial: state.today },
      { key: 'targetCloseDate', label: 'Should close', kind: 'day' },
      {
        key: 'company',
        label: 'Company, as letters name it',
        initial: former?.details.company ?? companyNameOf(currentWorkspace),
      },
      { key: 'tagline', label: 'What it does, in half a sentence', form: 'change' },
      { key: 'sectors', label: 'Its sectors', kind: 'tags', form: 'change' },
      {
        key: 'milestone',
        label: 'Newest milestone, for letters',
        help: 'As in “crossed 2M in yearly revenue”.',
        form: 'change',
      },
      {
        key: 'arr',
        label: 'Recurring revenue of a year',
        kind: 'money',
        currency: 'currency',
        form: 'change',
      },
      { key: 'cash', label: 'Cash', kind: 'money', currency: 'currency', form: 'change' },
      {
        key: 'burn',
        label: 'Spent each month',
        kind: 'money',
        currency: 'currency',
        form: 'change',
      },
      {
        key: 'companions',
        label: 'Investors to begin with',
        kind: 'choice',
        choices: Object.entries(companions).map(([value, label]) => ({ value, label })),
        initial: 'open',
        form: former ? 'add' : 'change',
        // Asks only when there is a former round whose investors could come along.
        when: () => Boolean(former),
        help: 'From the first stage, and without their amounts.',
      },
      { key: 'notes', label: 'Notes', kind: 'long', form: 'change' },
    ],
  }
  // A form keeps what it began with.
  if (companyCurrency.isLoading) return null
  // The details are spread beside the round's own columns, so that a field such as `arr` finds its
  // value under its plain key. columnsOf turns the names back on saving.
  return (
    <RegisterDialog
      register={register}
      scopeId="round"
      entry={round && ({ ...round, ...round.details } as RoundForm)}
      onClose={onClose}
    />
  )
}
