import { useCallback, useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { landOn, type OfferedView } from './offeredViews.ts'
import { readViewFromAddress, writeViewAddress } from './viewAddress.ts'

const productPath = '/sharewick'

/** Opens a place such as "grants/exercises", from wherever in the product one is, its list narrowed to a text if there is one. */
export function useOpenPlace(): (path: string, search?: string) => void {
  const navigate = useNavigate()
  return useCallback(
    (path, search) =>
      void navigate({ pathname: productPath, hash: `#view=${path}` }, { state: { search } }),
    [navigate],
  )
}

/**
 * The view that the page's address names, or the nearest one that is offered; the address follows.
 * `isShown` is false while the page shows something that has a path of its own.
 */
export function useViewAddress(views: OfferedView[], isShown = true) {
  const { hash: fragment, pathname } = useLocation()
  const navigate = useNavigate()
  const here = landOn(readViewFromAddress(fragment), views)
  const own = writeViewAddress(here)
  const isNamed = fragment === own && pathname === productPath
  useEffect(() => {
    if (isShown && !isNamed) void navigate({ pathname: productPath, hash: own }, { replace: true })
  }, [isShown, isNamed, own, navigate])
  return here
}
