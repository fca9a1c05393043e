import { useEffect } from 'react'
import { useSearchParams } from 'react-router'
import { useFundraiseState } from '../records/fundraise.ts'

/** A link to an investor opens them once; after that the address belongs to the view. */
export function useLinkedInvestor(): void {
  const { setSelectedInvestorId } = useFundraiseState()
  const [search, setSearch] = useSearchParams()
  const linked = search.get('investor')
  useEffect(() => {
    if (!linked) return
    setSelectedInvestorId(linked)
    setSearch(
      (params) => {
        params.delete('investor')
        return params
      },
      { replace: true },
    )
  }, [linked, setSearch, setSelectedInvestorId])
}
