import { type Json, type NewRow, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type Day, localToday } from '#lib/day.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { addedBefore } from './addedBefore.ts'
import { askAboutPool } from './askAboutPool.tsx'

export type OptionGrant = Row<'sharewick_option_grants'>

const records = defineRecords({
  table: 'sharewick_option_grants',
  key: 'sharewick-option-grants',
  scope: 'company_id',
  order: [
    ['grant_date', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: {
    added: 'Grant added',
    updated: 'Grant updated',
    removed: 'Grant removed',
    archived: 'Grant archived',
    restored: 'Grant restored',
  },
})

/** A grant to add. It may name who of the staff gets it; else their address tells. */
export type NewGrant = NewRow<'sharewick_option_grants'> & { employee_id?: string }

/** The grants that a company has at this moment. */
const heldBy = (companyId: string) =>
  queryClient.fetchQuery({ ...records.list(companyId), staleTime: 0 })

/** What new grants take from the pool. */
const drawnBy = (grants: NewRow<'sharewick_option_grants'>[]) =>
  sum(grants.map((grant) => grantBudgetUnits({ status: 'offered', ...grant }, localToday())))

/** Whoever grants more than the pool holds is asked first. */
export const grantRecords = {
  ...records,
  /** A form names the id: what was added although the reply got lost is changed to what is typed by now. */
  add: async ({ employee_id, ...grant }: NewGrant & { id: string }) =>
    (await addedBefore('sharewick_option_grants', grant.id))
      ? grantRecords.update(grant)
      : addGrants([{ ...grant, employee_id }]),
  update: async (change: Parameters<typeof records.update>[0]) => {
    if (change.shares_granted !== undefined) {
      const stored = supabase.from('sharewick_option_grants').select().eq('id', change.id)
      const grant = dataOf(await stored.maybeSingle())
      if (grant) {
        const today = localToday()
        const added =
          grantBudgetUnits({ ...grant, ...change }, today) - grantBudgetUnits(grant, today)
        await askAboutPool(grant.company_id, added, await heldBy(grant.company_id))
      }
    }
    return records.update(change)
  },
}

/**
 * Adds grants: all of them, or none when one is refused. They are tied to whoever holds them, so that
 * nothing vests after somebody's last day.
 */
export async function addGrants(grants: NewGrant[]) {
  const companyId = grants[0]?.company_id
  if (!companyId) return []
  await askAboutPool(companyId, drawnBy(grants), await heldBy(companyId))
  return write({
    run: () =>
      callDatabase('sharewick_add_grants', {
        p_company_id: companyId,
        p_grants: grants as unknown as Json,
      }),
    changes: [
      'sharewick_option_grants',
      'sharewick_shareholders',
      'crewden_employees',
      'sharewick_crewden_sync_events',
    ],
    success: grants.length === 1 ? 'Grant added' : `${plural(grants.length, 'grant')} added`,
  })
}

/** Records that people took their offers on a day; their shares vest. */
export const acceptGrants = (ids: string[], day: Day) =>
  write({
    run: () => callDatabase('sharewick_accept_grants', { p_grant_ids: ids, p_day: day }),
    changes: ['sharewick_option_grants'],
    success: (accepted) => `${plural(accepted, 'grant')} accepted`,
  })

interface EndOfService {
  companyId: string
  /** All live grants of the person. */
  grantIds: string[]
  /** None takes a leaving back. */
  lastDay: Day | null
  /** The notice of the staff records that is settled with it. */
  eventId?: string
  /** What had been let vest early after that day vests on it. */
  keepsEarly?: boolean
}

/** Ends the vesting of all of someone's grants on one day, or of none of them. */
export const endService = ({ companyId, grantIds, lastDay, eventId, keepsEarly }: EndOfService) =>
  write({
    run: () =>
      callDatabase('sharewick_end_service', {
        p_company_id: companyId,
        p_grant_ids: grantIds,
        p_last_day: lastDay ?? undefined,
        p_event_id: eventId,
        p_keeps_early: keepsEarly,
      }),
    changes: [
      'sharewick_option_grants',
      'sharewick_vesting_events',
      'sharewick_crewden_sync_events',
    ],
    success: lastDay
      ? `Vesting ends for ${plural(grantIds.length, 'grant')}`
      : `Vesting goes on for ${plural(grantIds.length, 'grant')}`,
  })

const writes = {
  addGrant: grantRecords.add,
  updateGrant: grantRecords.update,
  deleteGrant: grantRecords.remove,
  archiveGrant: grantRecords.archive,
  restoreGrant: grantRecords.restore,
}

export function useGrants(companyId: string | null | undefined) {
  const { rows: grants, ...list } = grantRecords.useList(companyId)
  return { grants, ...list, ...writes }
}
