/*
 * Keeps a round button in the corner of narrow screens that opens a short menu of the commands it
 * is given, with search added at the end. The open state lives here alone: the button toggles it,
 * while Escape, a tap on the backdrop or the choice of a command ends it.
 */
import { Plus, Search } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { type Command, runCommand } from '#core/ui/commands.ts'
import { runOffered } from '#core/ui/runOffered.ts'

/** On a phone, what people do most often is one thumb away. */
export function MobileQuickAddButton({ commands }: { commands: readonly Command[] }) {
  const [isOpen, setOpen] = useState(false)
  // The key listener exists only while the menu is open; the cleanup takes it off on closing and
  // on unmount, so none pile up.
  useEffect(() => {
    if (!isOpen) return
    const follow = ({ key }: KeyboardEvent) => key === 'Escape' && setOpen(false)
    addEventListener('keydown', follow)
    return () => removeEventListener('keydown', follow)
  }, [isOpen])
  // Comes last in the array, and the reversed column stacks upwards from the round button, so
  // search ends up at the top.
  const search: Command = {
    id: 'purselo.search',
    label: 'Search',
    icon: Search,
    run: () => runOffered('palette.open'),
  }
  return (
    <div className="sm:hidden">
      {isOpen && (
        <button
          type="button"
          aria-label="Close menu"
          className="fixed inset-0 z-30 bg-background/70 backdrop-blur-xs"
          onClick={() => setOpen(false)}
        />
      )}
      <div className="fixed right-4 bottom-4 z-40 flex flex-col-reverse items-end gap-2">
        <button
          type="button"
          aria-expanded={isOpen}
          aria-label={isOpen ? 'Close menu' : 'Add'}
          onClick={() => setOpen(!isOpen)}
          className="flex size-12 items-center justify-center rounded-full bg-primary text-primary-foreground shadow-dialog"
        >
          <Plus aria-hidden className={cn('transition-transform', isOpen && 'rotate-45')} />
        </button>
        {isOpen &&
          [...commands, search].map((command, i) => {
            // The index staggers the entrance by 50 ms: with three commands given, search has
            // index 3 and starts after 150 ms.
            const { id, label, icon: Icon } = command
            return (
              <button
                key={id}
                type="button"
                style={{ animationDelay: `${i * 50}ms` }}
                className="flex animate-rise items-center gap-3 rounded-full border bg-popover py-1.5 pr-1.5 pl-4 shadow-popover"
                onClick={() => {
                  // Closes first, so that the menu and its backdrop don't lie over whatever the
                  // command opens.
                  setOpen(false)
                  void runCommand(command)
                }}
              >
                {label}
                <span className="flex size-8 items-center justify-center rounded-full bg-primary-tint text-primary">
                  {Icon && <Icon aria-hidden className="size-4" />}
                </span>
              </button>
            )
          })}
      </div>
    </div>
  )
}
