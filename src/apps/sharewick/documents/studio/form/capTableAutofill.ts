import type { Day } from '#lib/day.ts'
import { parseProfileBlock } from '#lib/notes/stakeholderProfile.ts'
import { toNumber } from '#lib/number.ts'
import type { FieldValue, FieldValues } from '#lib/templates/variable.ts'
import { plural } from '#lib/text.ts'
import type { EquitySettings } from '../../../frame/settings/equitySettings.ts'
import type { EquityCompany } from '../../../records/companies.ts'
import type { OptionGrant } from '../../../records/grants.ts'
import type { FundingRound } from '../../../records/rounds.ts'
import type { ShareClass } from '../../../records/shareClasses.ts'
import type { Shareholder } from '../../../records/shareholders.ts'
import { governingLawOf } from './governingLaw.ts'

/** How a company appears in its agreements, beside what its record says. */
export interface CompanyProfile {
  address?: string
  email?: string
  number?: string
  signerName?: string
  signerTitle?: string
}

type Holder = Pick<Shareholder, 'name' | 'email' | 'notes' | 'shares' | 'invested_amount'>

/** The records that an agreement is about. */
export interface Picked {
  shareholder?: Holder
  transferee?: Holder
  grant?: Pick<
    OptionGrant,
    | 'id'
    | 'recipient_name'
    | 'recipient_email'
    | 'shares_granted'
    | 'strike_price'
    | 'grant_date'
    | 'vesting_start_date'
    | 'vesting_period_months'
    | 'cliff_months'
    | 'exercise_window_days'
    | 'grant_type'
  >
  round?: Pick<
    FundingRound,
    | 'name'
    | 'round_date'
    | 'price_per_share'
    | 'post_money_valuation'
    | 'valuation_cap'
    | 'discount_percent'
    | 'lead_investor'
    | 'raised_amount'
  >
  shareClass?: Pick<ShareClass, 'name' | 'price_per_share'>
}

interface Sources extends Picked {
  company?: Pick<EquityCompany, 'name' | 'jurisdiction' | 'authorized_shares' | 'par_value'>
  profile?: CompanyProfile
  safes?: EquitySettings['safes']
  poolSize?: number
  today: Day
}

/** Name, e-mail and address of a holder as they stand in an agreement. */
function partyOf(holder: Holder) {
  const { profile } = parseProfileBlock(holder.notes)
  const isEntity = profile?.kind === 'entity'
  return {
    name: profile?.legal_name || holder.name,
    email: holder.email || (isEntity ? profile.signatory_email : undefined),
    address: profile?.address,
    title: isEntity ? profile.signatory_title : undefined,
    signer: isEntity ? profile.signatory_name : undefined,
  }
}

/** What the company's records say about the fields of an agreement. */
export function buildCapTableAutofill(sources: Sources): FieldValues {
  const { company, profile = {}, safes, poolSize = 0, today } = sources
  const { shareholder, transferee, grant, round, shareClass } = sources
  const values: FieldValues = { effective_date: today }
  /** Later sources win over earlier ones, but only with something to say. */
  const fill = (found: Record<string, FieldValue | undefined>) => {
    for (const [key, value] of Object.entries(found)) {
      if (value !== null && value !== undefined && value !== '') values[key] = value
    }
  }
  const amount = (value: unknown) => toNumber(value) || undefined

  if (company) {
    const { name, jurisdiction, authorized_shares, par_value } = company
    fill({
      company_name: name,
      company_jurisdiction: jurisdiction,
      governing_law: jurisdiction && governingLawOf(jurisdiction).law,
      authorized_shares: amount(authorized_shares),
      par_value: par_value === null ? undefined : toNumber(par_value),
    })
  }
  fill({
    total_pool_shares: poolSize > 0 ? poolSize : undefined,
    company_address: profile.address,
    company_email: profile.email,
    company_number: profile.number,
    company_signer_name: profile.signerName,
    company_signer_title: profile.signerTitle,
    valuation_cap: amount(safes?.defaultCap),
    discount_rate: amount(safes?.defaultDiscount),
  })
  if (shareholder) {
    const party = partyOf(shareholder)
    for (const role of ['counterparty', 'recipient', 'transferor']) {
      fill({
        [`${role}_name`]: party.name,
        [`${role}_email`]: party.email,
        [`${role}_address`]: party.address,
      })
    }
    fill({
      counterparty_title: party.title,
      counterparty_signer_name: party.signer,
      transferor_title: party.title,
      transferor_signer_name: party.signer,
      // What they paid for these stays out: a new agreement is about new money.
      share_count: amount(shareholder.shares),
    })
  }
  if (transferee) {
    const party = partyOf(transferee)
    fill({
      transferee_name: party.name,
      transferee_email: party.email,
      transferee_address: party.address,
      transferee_title: party.title,
      transferee_signer_name: party.signer,
    })
  }
  if (grant) {
    fill({
      recipient_name: grant.recipient_name,
      recipient_email: grant.recipient_email,
      grant_reference: grant.id?.slice(0, 8).toUpperCase(),
      share_count: toNumber(grant.shares_granted),
      strike_price: toNumber(grant.strike_price),
      grant_date: grant.grant_date,
      vesting_start_date: grant.vesting_start_date,
      vesting_months: toNumber(grant.vesting_period_months),
      cliff_months: toNumber(grant.cliff_months),
      exercise_window_days: toNumber(grant.exercise_window_days),
      option_type: grant.grant_type?.toLowerCase() === 'nso' ? 'NSO' : 'ISO',
    })
  }
  if (round) {
    fill({
      round_name: round.name,
      closing_date: round.round_date,
      price_per_share: amount(round.price_per_share),
      company_valuation: amount(round.post_money_valuation),
      valuation_cap: amount(round.valuation_cap),
      discount_rate: amount(round.discount_percent),
      counterparty_name: values.counterparty_name ?? round.lead_investor,
      purchase_amount: values.purchase_amount ?? amount(round.raised_amount),
    })
  }
  if (shareClass) {
    fill({ share_class_name: shareClass.name, price_per_share: amount(shareClass.price_per_share) })
  }
  return values
}

export interface Filled {
  context: FieldValues
  machineFilledKeys: string[]
  /** What was filled in from where; nothing when nothing changed. */
  notice?: string
}

/**
 * Fills what is empty and renews what came from the records before. What a person typed stays.
 * Only the fields that the document uses are filled, so that the notice counts what people see.
 */
export function applyCapTableAutofill(
  { context, machineFilledKeys = [] }: Pick<Filled, 'context'> & Partial<Filled>,
  found: FieldValues,
  sources: Pick<Sources, 'company' | 'shareholder' | 'transferee' | 'grant' | 'round'>,
  usedKeys: readonly string[] = Object.keys(found),
): Filled {
  const next = { ...context }
  const filled = new Set(machineFilledKeys)
  let changed = 0
  for (const key of usedKeys) {
    const value = found[key]
    const current = context[key]
    const isEmpty = current === null || current === undefined || current === ''
    if (value === undefined || !(isEmpty || filled.has(key))) continue
    if (value !== current) changed += 1
    next[key] = value
    filled.add(key)
  }
  const { company, shareholder, transferee, grant, round } = sources
  const from = [
    company?.name,
    shareholder?.name,
    transferee?.name,
    grant && `${grant.recipient_name}'s grant`,
    round?.name,
  ].filter(Boolean)
  return {
    context: next,
    machineFilledKeys: [...filled],
    notice:
      changed > 0 ? `${plural(changed, 'field')} pre-filled from ${from.join(', ')}` : undefined,
  }
}

/**
 * Empties what the records filled in earlier and don't say any more, so that nobody gets the address
 * of whoever was chosen before.
 */
export function withoutStale(
  { context, machineFilledKeys = [] }: Pick<Filled, 'context'> & Partial<Filled>,
  found: FieldValues,
): Pick<Filled, 'context' | 'machineFilledKeys'> {
  const isStale = (key: string) => machineFilledKeys.includes(key) && found[key] === undefined
  return {
    context: Object.fromEntries(Object.entries(context).filter(([key]) => !isStale(key))),
    machineFilledKeys: machineFilledKeys.filter((key) => !isStale(key)),
  }
}
