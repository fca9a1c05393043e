import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { normalizeEmail } from '#lib/email.ts'
import { isOutstanding } from '#lib/equity/conversion.ts'
import { openWarrantShares } from '#lib/equity/fullyDiluted.ts'
import { PeopleIndex, type Person } from '#lib/equity/holders.ts'
import { isOutstanding as isRunning } from '#lib/grants/grant.ts'
import { nameKey, plural } from '#lib/text.ts'
import { grantRecords, type OptionGrant } from '../records/grants.ts'
import { type SafeInstrument, safeRecords } from '../records/safes.ts'
import { type Shareholder, shareholderRecords } from '../records/shareholders.ts'
import { type Warrant, warrantRecords } from '../records/warrants.ts'

interface Entries {
  holders: readonly Pick<Shareholder, 'id' | 'name' | 'email' | 'archived_at'>[]
  grants: readonly OptionGrant[]
  safes: readonly SafeInstrument[]
  warrants: readonly Warrant[]
}

/**
 * The ids of what still runs under a person's name, or only of what has their address too. What is over keeps the name
 * that it had.
 */
export function entriesOf(
  person: Person,
  { holders, grants, safes, warrants }: Entries,
  today: Day,
  withAddress = false,
) {
  const people = new PeopleIndex([person])
  const isOne = (other: Person) =>
    people.first(other) && (!withAddress || normalizeEmail(other.email))
  const idsOf = <Row extends { id: string }>(rows: readonly Row[], named: (row: Row) => Person) =>
    rows.filter((row) => isOne(named(row))).map(({ id }) => id)
  return {
    p_holder_ids: idsOf(
      holders.filter((holder) => !holder.archived_at),
      (holder) => holder,
    ),
    p_grant_ids: idsOf(grants.filter(isRunning), (grant) => ({
      name: grant.recipient_name,
      email: grant.recipient_email,
    })),
    p_safe_ids: idsOf(safes.filter(isOutstanding), (safe) => ({
      name: safe.investor_name,
      email: safe.investor_email,
    })),
    p_warrant_ids: idsOf(
      warrants.filter((warrant) => openWarrantShares(warrant, today) > 0),
      (warrant) => ({ name: warrant.holder_name, email: warrant.holder_email }),
    ),
  }
}

/** Somebody whose name or address has changed would count as two people while other entries have the former one. */
export async function renameElsewhere(
  former: Shareholder,
  now: { name: string; email?: string | null },
): Promise<void> {
  const isRenamed = nameKey(former.name) !== nameKey(now.name)
  const addresses = [former.email, now.email].map(normalizeEmail)
  const hasMoved = addresses.every(Boolean) && addresses[0] !== addresses[1]
  if (!isRenamed && !hasMoved) return
  const { company_id: companyId } = former
  const [holders, grants, safes, warrants] = await Promise.all([
    queryClient.fetchQuery({ ...shareholderRecords.list(companyId), staleTime: 0 }),
    queryClient.fetchQuery({ ...grantRecords.list(companyId), staleTime: 0 }),
    queryClient.fetchQuery({ ...safeRecords.list(companyId), staleTime: 0 }),
    queryClient.fetchQuery({ ...warrantRecords.list(companyId), staleTime: 0 }),
  ])
  const lists = { holders: holders.filter(({ id }) => id !== former.id), grants, safes, warrants }
  const others = entriesOf(former, lists, localToday(), !isRenamed)
  const count = Object.values(others).flat().length
  if (count === 0) return
  const agreed = await confirm({
    title: `Change ${former.name} everywhere?`,
    description: `The former ${isRenamed ? 'name' : 'address'} also stands in ${plural(count, 'other entry', 'other entries')} of the cap table, such as further holdings, options or SAFEs. As it is, they count as somebody else’s.`,
    confirmLabel: 'Change everywhere',
    cancelLabel: 'Only here',
  })
  if (!agreed) return
  await write({
    run: () =>
      callDatabase('sharewick_rename_person', {
        p_company_id: companyId,
        p_name: now.name,
        p_former_email: hasMoved ? (former.email ?? '') : '',
        p_email: now.email ?? '',
        ...others,
      }),
    changes: [
      'sharewick_shareholders',
      'sharewick_option_grants',
      'sharewick_safes',
      'sharewick_warrants',
      'sharewick_audit_log',
    ],
    success: `Changed ${plural(count, 'entry', 'entries')}`,
  })
}
