import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type Day, localToday } from '#lib/day.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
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

/** The grants that a company has at this moment. */
const heldBy = (companyId: string) =>
  queryClient.fetchQuery({ ...records.list(companyId), staleTime: 0 })

/** What new grants take from the pool. */
const drawnBy = (grants: NewRow<'sharewick_option_grants'>[]) =>
  sum(grants.map((grant) => grantBudgetUnits({ status: 'offered', ...grant }, localToday())))

/** Whoever grants more than the pool holds is asked first. */
export const grantRecords = {
  ...records,
  add: async (grant: NewRow<'sharewick_option_grants'>) => {
    await askAboutPool(grant.company_id, drawnBy([grant]), await heldBy(grant.company_id))
    return records.add(grant)
  },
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

/** Adds the grants of a cohort: all of them, or none when one is refused. */
export async function addGrants(grants: NewRow<'sharewick_option_grants'>[]) {
  const companyId = grants[0]?.company_id
  if (companyId) await askAboutPool(companyId, drawnBy(grants), await heldBy(companyId))
  return write({
    run: async () =>
      dataOf(await supabase.from('sharewick_option_grants').insert(grants).select()) ?? [],
    changes: ['sharewick_option_grants'],
    success: `${plural(grants.length, 'grant')} added`,
  })
}

/** Records that people took their offers; their shares vest. */
export const acceptGrants = (ids: string[]) =>
  write({
    run: async () => {
      const offers = supabase.from('sharewick_option_grants').update({ status: 'vesting' })
      const accepted = dataOf(await offers.in('id', ids).eq('status', 'offered').select('id')) ?? []
      if (accepted.length === 0) {
        throw new BackendError('refused', 'You may not accept these offers, or they are gone.')
      }
      return accepted.length
    },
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
}

/** Ends the vesting of all of someone's grants on one day, or of none of them. */
export const endService = ({ companyId, grantIds, lastDay, eventId }: EndOfService) =>
  write({
    run: () =>
      callDatabase('sharewick_end_service', {
        p_company_id: companyId,
        p_grant_ids: grantIds,
        p_last_day: lastDay ?? undefined,
        p_event_id: eventId,
      }),
    changes: ['sharewick_option_grants', 'sharewick_crewden_sync_events'],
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
