import { PanelLeft } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { useTextScale } from '#core/ui/useTextScale.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { Drawer } from './Drawer.tsx'

interface PanelLayoutProps {
  /** What the list is called, on the button that opens it where there is no room beside the panel. */
  label: string
  /** Told how to close that list once a panel is chosen. */
  nav: (close: () => void) => ReactNode
  children: ReactNode
}

/** A list of panels on the left, the chosen one beside it; each scrolls by itself. */
export function PanelLayout({ label, nav, children }: PanelLayoutProps) {
  const [layout, setLayout] = useState<HTMLElement | null>(null)
  const width = useWidth(layout) / useTextScale()
  const isFolded = width > 0 && width < 720
  const [isOpen, setOpen] = useState(false)
  const list = nav(() => setOpen(false))

  return (
    <div ref={setLayout} className="flex h-full min-h-0">
      {!isFolded && <div className="w-56 shrink-0 overflow-y-auto border-r px-3 py-4">{list}</div>}
      <div className="relative min-w-0 flex-1 scroll-pb-16 overflow-y-auto px-8 py-6 max-sm:px-4">
        {isFolded && (
          <>
            <Button variant="outline" size="sm" className="mb-4" onClick={() => setOpen(true)}>
              <PanelLeft aria-hidden />
              {label}
            </Button>
            <Drawer label={label} open={isOpen} onOpenChange={setOpen}>
              <div className="w-64 overflow-y-auto px-3 py-4">{list}</div>
            </Drawer>
          </>
        )}
        {children}
      </div>
    </div>
  )
}
