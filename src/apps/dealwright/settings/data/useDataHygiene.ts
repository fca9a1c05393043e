import { useMemo } from 'react'
import { findOrphanedContacts, findStaleDeals } from '#lib/deals/duplicates.ts'
import { useDuplicates } from '../../duplicates/useDuplicates.ts'
import { useCrm } from '../../records/crm.ts'

/** What is double, forgotten or belongs to nothing, worked out anew whenever the records change. */
export function useDataHygiene(staleDaysThreshold = 90) {
  const { deals, contacts, activities, pipelines } = useCrm()
  const { found, error } = useDuplicates()
  const others = useMemo(() => {
    const used = new Set(deals.map(({ pipelineId }) => pipelineId))
    return {
      staleDeals: findStaleDeals(deals, activities, staleDaysThreshold),
      orphanedContacts: findOrphanedContacts(contacts, deals),
      emptyPipelines: pipelines.filter(({ id }) => !used.has(id)),
    }
  }, [deals, contacts, activities, pipelines, staleDaysThreshold])
  const { staleDeals, orphanedContacts, emptyPipelines } = others
  return {
    error,
    result: found && { ...others, duplicates: found },
    /** Contacts without a deal are one thing to do, however many there are. */
    totalIssues: found
      ? found.contacts.length +
        found.deals.length +
        found.companies.length +
        staleDeals.length +
        Number(orphanedContacts.length > 0) +
        emptyPipelines.length
      : 0,
  }
}
