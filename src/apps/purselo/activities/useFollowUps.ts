import { useMemo } from 'react'
import { useDealFlowState } from '../records/dealFlow.ts'
import { groupFollowUps } from './followUps.ts'
import { useZone } from './useZone.ts'

/** What to come back to, by its urgency on the fund's day. */
export function useFollowUps() {
  const { activities, today, dealOf } = useDealFlowState()
  const zone = useZone()
  return useMemo(
    () => groupFollowUps(activities, today, zone, dealOf),
    [activities, today, zone, dealOf],
  )
}
