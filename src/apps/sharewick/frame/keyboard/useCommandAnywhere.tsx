import { useCallback, useEffect, useState } from 'react'
import { useEquity } from '../EquityProvider.tsx'
import type { TopLevelView } from '../navigation/equityNavigation.ts'
import type { OfferedView } from '../navigation/offeredViews.ts'
import { runOffered } from './runOffered.ts'

/**
 * Runs a screen's command from anywhere: the screen is opened first when another one is in front.
 * `arrival` stands behind the screen and so is there when the screen is.
 */
export function useCommandAnywhere(views: OfferedView[]) {
  const { navigate, canEdit } = useEquity()
  const [wanted, setWanted] = useState<string>()
  const forget = useCallback(() => setWanted(undefined), [])

  const runAnywhere = (command: string, view: TopLevelView) => {
    if (!canEdit || runOffered(command) || !views.some(({ key }) => key === view)) return
    setWanted(command)
    navigate(view)
  }
  return { runAnywhere, arrival: <RunOnArrival command={wanted} onDone={forget} /> }
}

function RunOnArrival({ command, onDone }: { command: string | undefined; onDone: () => void }) {
  useEffect(() => {
    if (!command) return
    runOffered(command)
    onDone()
  }, [command, onDone])
  return null
}
