import { amountText } from '../money.ts'
import { exactSum } from '../number.ts'

/** What decides over a customer's credit. */
export interface CreditContact {
  id: string
  name: string
  display_name: string | null
  parent_contact_id: string | null
  billing_rollup_to_parent: boolean
  credit_limit: number | null
  credit_limit_currency: string | null
  credit_limit_enforced: boolean
  credit_limit_policy: string | null
  credit_hold: boolean
  credit_hold_reason: string | null
}

export type CreditLevel = 'ok' | 'warning' | 'over' | 'hold'

/**
 * A customer's standing against their credit limit, or that of the account their balance counts against. `owed`
 * holds what each contact's invoices still come to.
 */
export function creditStatus(
  contact: CreditContact,
  contacts: readonly CreditContact[],
  owed: Readonly<Record<string, number>>,
) {
  const { parent_contact_id: parentContactId, billing_rollup_to_parent: rollupToParent } = contact
  const parent = rollupToParent && contacts.find(({ id }) => id === parentContactId)
  const account = parent || contact
  const family = contacts.filter(
    (other) => other.parent_contact_id === account.id && other.billing_rollup_to_parent,
  )
  const outstanding = exactSum([account, ...family].map(({ id }) => owed[id] ?? 0))
  const limit = account.credit_limit
  const headroom = limit === null ? null : exactSum([limit, -outstanding])
  const utilization = limit ? outstanding / limit : null
  const isEnforced = limit !== null && account.credit_limit_enforced

  let level: CreditLevel = 'ok'
  let message = 'Within credit limit'
  if (account.credit_hold) {
    level = 'hold'
    message = account.credit_hold_reason || 'Account on credit hold'
  } else if (isEnforced && headroom! < 0) {
    level = 'over'
    message = `Over limit by ${amountText(-headroom!)}`
  } else if (isEnforced && utilization !== null && utilization >= 0.9) {
    level = 'warning'
    message = `Near limit (${Math.round(utilization * 100)}%)`
  }
  return {
    contactId: contact.id,
    contactName: contact.display_name || contact.name,
    rollupToParent: Boolean(parent),
    effectiveContactId: account.id,
    limit,
    currency: account.credit_limit_currency,
    outstanding,
    headroom,
    utilization,
    level,
    message,
  }
}
