import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type VestingEvent = Row<'sharewick_vesting_events'>

const vestingEventRecords = defineRecords({
  table: 'sharewick_vesting_events',
  key: 'sharewick-vesting-events',
  scope: 'company_id',
  order: [['vest_date', 'asc']],
  alsoChanges: ['sharewick_option_grants'],
  messages: { added: 'Vesting event added', removed: 'Vesting event removed' },
})

/** A company's dated vesting steps, or those of one grant. Both read the same cached list. */
export function useVestingEvents(companyId: string | null | undefined, grantId?: string) {
  const query = useQuery({
    ...vestingEventRecords.list(companyId),
    select: (events) => (grantId ? events.filter((event) => event.grant_id === grantId) : events),
  })
  return {
    events: query.data ?? [],
    isLoading: query.isLoading,
    query,
    addEvent: vestingEventRecords.add,
    deleteEvent: vestingEventRecords.remove,
  }
}
