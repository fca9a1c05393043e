import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Day, localToday } from '#lib/day.ts'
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

/** The ids of what still runs under a person's name. What is over keeps the name that it had. */
export function entriesOf(
  person: Person,
  { holders, grants, safes, warrants }: Entries,
  today: Day,
) {
  const people = new PeopleIndex([person])
  const idsOf = <Row extends { id: string }>(rows: readonly Row[], named: (row: Row) => Person) =>
    rows.filter((row) => people.first(named(row))).map(({ id }) => id)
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

/** Somebody who has another name now would count as two people while other entries have the former one. */
export async function renameElsewhere(former: Shareholder, name: string): Promise<void> {
  if (nameKey(former.name) === nameKey(name)) return
  const { company_id: companyId } = former
  const [holders, grants, safes, warrants] = await Promise.all([
    queryClient.fetchQuery({ ...shareholderRecords.list(companyId), staleTime: 0 }),
    queryClient.fetchQuery({ ...grantRecords.list(companyId), staleTime: 0 }),
    queryClient.fetchQuery({ ...safeRecords.list(companyId), staleTime: 0 }),
    queryClient.fetchQuery({ ...warrantRecords.list(companyId), staleTime: 0 }),
  ])
  const others = entriesOf(former, { holders, grants, safes, warrants }, localToday())
  const count = Object.values(others).flat().length
  if (count === 0) return
  const agreed = await confirm({
    title: `Rename ${former.name} everywhere?`,
    description: `${plural(count, 'other entry', 'other entries')} of the cap table, such as further holdings, options or SAFEs, ${count === 1 ? 'has' : 'have'} the former name. They would count as somebody else’s.`,
    confirmLabel: `Rename to ${name}`,
    cancelLabel: 'Leave them',
  })
  if (!agreed) return
  await write({
    run: () =>
      callDatabase('sharewick_rename_person', {
        p_company_id: companyId,
        p_name: name,
        ...others,
      }),
    changes: [
      'sharewick_shareholders',
      'sharewick_option_grants',
      'sharewick_safes',
      'sharewick_warrants',
      'sharewick_audit_log',
    ],
    success: `Renamed ${plural(count, 'entry', 'entries')}`,
  })
}
