import { useMemo } from 'react'
import { screenAt } from '../../views.ts'
import { useEquity } from '../EquityProvider.tsx'
import { offeredViews } from './offeredViews.ts'

const exists = (place: string) => Boolean(screenAt(place))

/** The views that the user can open in the current company. */
export function useOfferedViews() {
  const { settings, restriction } = useEquity()
  const { features } = settings
  return useMemo(() => offeredViews({ features, restriction, exists }), [features, restriction])
}
