import { useMemo } from 'react'
import { screenAt } from '../../views.ts'
import { useEquity } from '../EquityProvider.tsx'
import { offeredViews, placeOf } from '../navigation/offeredViews.ts'
import { useViewAddress } from '../navigation/useViewAddress.ts'
import { UnsavedChangesGuard } from '../settings/UnsavedChangesGuard.tsx'
import { readStored, useStoredValue } from '../useStoredValue.ts'
import { CompanySwitcher } from './CompanySwitcher.tsx'
import { ShellFrame } from './ShellFrame.tsx'
import { Sidebar } from './Sidebar.tsx'
import { ViewContent } from './ViewContent.tsx'

const sidebarKey = 'sharewick-sidebar-open'

/** One company's views, each under its address. */
export function CompanyShell() {
  const { settings, restriction } = useEquity()
  const [sidebarIsOpen, setSidebarOpen] = useStoredValue(
    sidebarKey,
    () => readStored(sidebarKey) !== false,
  )
  const { features } = settings
  const views = useMemo(
    () => offeredViews({ features, restriction, exists: (place) => Boolean(screenAt(place)) }),
    [features, restriction],
  )
  const { view, subTab } = useViewAddress(views)
  const place = placeOf(view, subTab)
  const Screen = screenAt(place)

  return (
    <ShellFrame
      title={
        <h1 className="truncate font-semibold">{views.find(({ key }) => key === view)?.label}</h1>
      }
      sidebar={{ isOpen: sidebarIsOpen, toggle: () => setSidebarOpen(!sidebarIsOpen) }}
    >
      {sidebarIsOpen && <Sidebar views={views} current={view} top={<CompanySwitcher />} />}
      <main className="flex min-w-0 flex-1 flex-col">
        <UnsavedChangesGuard>
          <ViewContent place={place}>{Screen && <Screen />}</ViewContent>
        </UnsavedChangesGuard>
      </main>
    </ShellFrame>
  )
}
