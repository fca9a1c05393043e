import { FileText, LayoutDashboard, LayoutTemplate, Menu, Plus } from 'lucide-react'
import { BarItem } from '#core/frame/BarItem.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'

const mobileDestinations = [
  { key: 'dashboard', label: 'Dashboard', icon: LayoutDashboard },
  { key: 'documents', label: 'Agreements', icon: FileText },
  { key: 'templates', label: 'Templates', icon: LayoutTemplate },
] as const

/** The places that a thumb reaches. */
export function MobileBottomNav() {
  const { view, open, sidebar } = useFrame()
  const { newAgreement } = useAgreementPlaces()
  const [first, second, third] = mobileDestinations.map(({ key, label, icon }) => (
    <BarItem
      key={key}
      label={label}
      icon={icon}
      isActive={view === key}
      onClick={() => open(key)}
    />
  ))
  return (
    <nav
      aria-label="Main places"
      className="grid shrink-0 grid-cols-5 border-t bg-card pb-[env(safe-area-inset-bottom)]"
    >
      {first}
      {second}
      <button
        type="button"
        aria-label="Create new agreement"
        onClick={newAgreement.run}
        className={cn(
          'flex min-h-12 items-center justify-center',
          !newAgreement.available && 'invisible',
        )}
      >
        <span className="-mt-4 flex size-12 items-center justify-center rounded-full bg-primary-fill text-primary-foreground shadow-md">
          <Plus aria-hidden className="size-5" />
        </span>
      </button>
      {third}
      <BarItem
        label="More"
        description="Open more Inkseal destinations"
        icon={Menu}
        isActive={!mobileDestinations.some(({ key }) => key === view)}
        onClick={sidebar.toggle}
      />
    </nav>
  )
}
