import { useEffect } from 'react'
import { useNavigate, useSearchParams } from 'react-router'

/** Letters lead to "/fiscora?loan=<id>": from there on to the application. */
export function useLoanLink(): void {
  const [search] = useSearchParams()
  const navigate = useNavigate()
  const id = search.get('loan')
  useEffect(() => {
    if (id) void navigate(`/fiscora/loans/${encodeURIComponent(id)}`, { replace: true })
  }, [id, navigate])
}
