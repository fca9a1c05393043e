import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { screenAt } from '../../views.ts'
import { type TopLevelView, topLevelViews } from '../navigation/equityNavigation.ts'
import { useOfferedViews } from '../navigation/useOfferedViews.ts'
import { digitViews } from './equityShortcuts.ts'

const headings = ['Everywhere', 'Go to', 'Add'] as const

interface ShortcutItem {
  keys: string
  heading: (typeof headings)[number]
  name: string
  /** The view that it belongs to; it is listed while that view is offered. */
  view?: TopLevelView
}

const items: ShortcutItem[] = [
  { keys: '⌘K', heading: 'Everywhere', name: 'Find a view, setting or action' },
  { keys: '⌘B', heading: 'Everywhere', name: 'Sidebar' },
  { keys: 'S', heading: 'Everywhere', name: 'Settings' },
  { keys: '/', heading: 'Everywhere', name: 'Search the settings' },
  ...(screenAt('learn')
    ? [{ keys: 'L', heading: 'Everywhere', name: 'Learning center' } as const]
    : []),
  { keys: 'T', heading: 'Everywhere', name: 'Take the tour' },
  ...Object.entries(digitViews).flatMap(([digit, view]): ShortcutItem[] => {
    const name = topLevelViews.find(({ key }) => key === view)?.label
    return name ? [{ keys: digit, heading: 'Go to', name, view }] : []
  }),
  { keys: 'N', heading: 'Add', name: 'Shareholder', view: 'stakeholders' },
  { keys: 'R', heading: 'Add', name: 'Round', view: 'rounds' },
  { keys: 'G', heading: 'Add', name: 'Grant', view: 'grants' },
]

interface ShortcutsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

export function ShortcutsDialog({ open, onOpenChange }: ShortcutsDialogProps) {
  const offered = useOfferedViews()
  const listed = items.filter(({ view }) => !view || offered.some(({ key }) => key === view))
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title="Keyboard Shortcuts" size="sm">
      <DialogBody className="gap-5 pb-5">
        {headings.map((heading) => {
          const rows = listed.filter((item) => item.heading === heading)
          if (rows.length === 0) return null
          return (
            <section key={heading}>
              <h3 className="mb-1 font-medium text-2xs text-muted-foreground uppercase tracking-wide">
                {heading}
              </h3>
              {rows.map(({ keys, name }) => (
                <div key={keys} className="flex h-7 items-center justify-between">
                  {name}
                  <Kbd keys={keys} />
                </div>
              ))}
            </section>
          )
        })}
        <p className="text-muted-foreground text-xs">
          Press <Kbd keys="?" /> anytime to show this dialog
        </p>
      </DialogBody>
    </Dialog>
  )
}
