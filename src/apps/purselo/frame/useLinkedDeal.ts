import { useEffect } from 'react'
import { useSearchParams } from 'react-router'
import { useDealFlowState } from '../records/dealFlow.ts'

/** A link to a deal opens it once; after that the address belongs to the view. */
export function useLinkedDeal(): void {
  const { handleDealClick } = useDealFlowState()
  const [search, setSearch] = useSearchParams()
  const linked = search.get('deal')
  useEffect(() => {
    if (!linked) return
    handleDealClick(linked)
    setSearch(
      (params) => {
        params.delete('deal')
        return params
      },
      { replace: true },
    )
  }, [linked, setSearch, handleDealClick])
}
