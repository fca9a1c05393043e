import { RefreshCw } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { writeTime } from '#core/ui/notation.ts'
import type { PortalData } from './usePortalData.ts'
import { type Cadence, cadences, useRefreshCadence } from './useRefreshCadence.ts'

const timeText = (moment: string) => writeTime(moment)

function stateText(state: PortalData<unknown>): string {
  const shownSince = state.lastUpdated ?? state.cacheStoredAt
  if (state.lastRefreshStatus === 'error' && !state.isFetching) {
    const older = shownSince ? `Showing ${timeText(shownSince)}` : 'Not loaded'
    return state.isRetrying ? `${older} · trying again` : `${older} · update failed`
  }
  return shownSince ? `Updated ${timeText(shownSince)}` : 'Updating'
}

/** How fresh the page is, a press to refresh it, and how often that happens by itself. */
export function RefreshIndicator({ state }: { state: PortalData<unknown> }) {
  const { cadence, setCadence } = useRefreshCadence()
  return (
    <div className="flex flex-wrap items-center justify-center gap-x-1 text-muted-foreground text-sm">
      <button
        type="button"
        onClick={state.refresh}
        aria-label={`${stateText(state)}. Refresh`}
        className="inline-flex h-11 items-center gap-2 rounded-lg px-3"
      >
        <RefreshCw aria-hidden className={cn('size-4', state.isFetching && 'animate-spin')} />
        {stateText(state)}
      </button>
      <select
        aria-label="How often it is refreshed"
        value={cadence}
        onChange={(event) => setCadence(event.target.value)}
        className="field-sizing-content h-11 rounded-lg bg-transparent px-2"
      >
        {Object.keys(cadences).map((each) => (
          <option key={each} value={each} className="bg-popover text-foreground">
            {cadences[each as Cadence].label}
          </option>
        ))}
      </select>
    </div>
  )
}
