import { useDeferredValue, useMemo } from 'react'
import { matchesSearch } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { contacts } from './choices.ts'

/** A typed text as documents are searched by: in their numbers, and by the contacts it names. */
export function useDocumentSearch(typed: string) {
  const { companyId } = useCompanyContext()
  const { rows: people } = contacts.useList(companyId)
  const search = useDeferredValue(typed)
  return useMemo(() => {
    const named = search.trim() ? people.filter(({ name }) => matchesSearch(search, [name])) : []
    // As many as an address holds.
    return { search, contactIds: named.slice(0, 100).map(({ id }) => id) }
  }, [people, search])
}
