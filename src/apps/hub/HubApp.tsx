import { QueryClientProvider } from '@tanstack/react-query'
import { queryClient } from '#core/data/queries.ts'
import { DesktopUpdateToast } from '#core/desktop/DesktopUpdateToast.tsx'
import { TooltipProvider } from '#core/ui/Tooltip.tsx'
import { HubScreen } from './HubScreen.tsx'

/**
 * The hub's whole page. It has no accounts, no workspaces and no data, and it stays in the dark theme
 * that the document begins with.
 */
export function HubApp() {
  return (
    <QueryClientProvider client={queryClient}>
      <TooltipProvider>
        <DesktopUpdateToast />
        <HubScreen />
      </TooltipProvider>
    </QueryClientProvider>
  )
}
