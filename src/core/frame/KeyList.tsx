import { offeredCommands } from '#core/ui/commands.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'

export interface AppKey {
  label: string
  /** Keys that follow each other have "then" between them, as in "G then D". */
  keys: string
  /** Does something where one is, and leads nowhere else. */
  isHere?: boolean
}

interface KeyListProps {
  /** Keys of the app that belong to no command. */
  keys: readonly AppKey[]
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** What "?" shows in every app: all keys that do something at this moment. */
export function KeyList({ keys, ...props }: KeyListProps) {
  const commands = props.open ? offeredCommands() : []
  // Of two with the same keys, the last one runs.
  const byKeys = new Map(
    commands.flatMap(({ label, shortcut = '' }) => (shortcut ? [[shortcut, label]] : [])),
  )
  const here = [...byKeys]
    .map(([shortcut, label]): AppKey => ({ label, keys: shortcut }))
    .concat(keys.filter(({ isHere }) => isHere))
  const places = keys.filter(({ isHere }) => !isHere)
  return (
    <Dialog {...props} title="Keyboard Shortcuts" size="sm">
      <DialogBody className="gap-5 pb-5">
        <KeySection title="Here" keys={here} />
        {places.length > 0 && <KeySection title="Go to" keys={places} />}
      </DialogBody>
    </Dialog>
  )
}

const KeySection = ({ title, keys }: { title: string; keys: readonly AppKey[] }) => (
  <section>
    <h3 className="mb-1 font-medium text-2xs text-muted-foreground uppercase tracking-wide">
      {title}
    </h3>
    {keys.map((key) => (
      <div key={key.keys} className="flex min-h-7 items-center justify-between gap-4">
        {key.label}
        <span className="flex shrink-0 items-center gap-1 text-muted-foreground text-xs">
          {key.keys
            .split(' ')
            .map((part) => (part === 'then' ? part : <Kbd key={part} keys={part} />))}
        </span>
      </div>
    ))}
  </section>
)
