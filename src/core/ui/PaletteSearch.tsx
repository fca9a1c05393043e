import { Command as Palette } from 'cmdk'
import { Search } from 'lucide-react'
import { useState } from 'react'
import { type Command, offeredCommands, runCommand } from './commands.ts'
import { Kbd } from './Kbd.tsx'

const screenActions = 'Actions'

/** Every word must be there. What the label says counts for more than its heading. */
function matchCommand(_id: string, search: string, [label = '', group = '']: string[] = []) {
  const typed = search.trim().toLowerCase()
  const name = label.toLowerCase()
  const words = typed.split(/\s+/)
  if (name.startsWith(typed)) return 1
  if (words.every((word) => name.includes(word))) return 0.8
  return words.every((word) => `${name} ${group.toLowerCase()}`.includes(word)) ? 0.4 : 0
}

/** The palette's inside, loaded when it is first opened. */
export default function PaletteSearch({ onDone }: { onDone: () => void }) {
  const [groups] = useState(() =>
    Object.entries(
      Object.groupBy(
        offeredCommands().filter(({ id }) => id !== 'palette.open'),
        ({ group = screenActions }) => group,
      ),
    ).sort(([a], [b]) => Number(b === screenActions) - Number(a === screenActions)),
  )
  const choose = (command: Command) => {
    onDone()
    // After the palette has given the focus back, so that a dialog which opens can take it.
    setTimeout(() => void runCommand(command))
  }
  return (
    <Palette label="Commands" loop filter={matchCommand}>
      <div className="flex h-12 items-center gap-3 border-b px-4">
        <Search aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <Palette.Input
          autoFocus
          placeholder="What would you like to do?"
          className="h-full flex-1 bg-transparent text-base outline-none"
        />
      </div>
      <Palette.List className="max-h-[min(24rem,60dvh)] scroll-py-2 overflow-y-auto overscroll-contain p-2">
        <Palette.Empty className="py-8 text-center text-muted-foreground">
          No command matches.
        </Palette.Empty>
        {groups.map(([group, commands]) => (
          <Palette.Group
            key={group}
            heading={group}
            className="[&_[cmdk-group-heading]]:px-2 [&_[cmdk-group-heading]]:pt-2 [&_[cmdk-group-heading]]:pb-1 [&_[cmdk-group-heading]]:font-medium [&_[cmdk-group-heading]]:text-muted-foreground [&_[cmdk-group-heading]]:text-xs"
          >
            {commands?.map((command) => (
              <Palette.Item
                key={command.id}
                value={command.id}
                keywords={[command.label, group]}
                onSelect={() => choose(command)}
                className="flex h-9 cursor-default select-none items-center gap-3 rounded-md px-2 data-[selected=true]:bg-accent"
              >
                {command.icon ? (
                  <command.icon aria-hidden className="size-4 text-muted-foreground" />
                ) : (
                  <span className="size-4" />
                )}
                <span className="flex-1 truncate">{command.label}</span>
                {command.shortcut && <Kbd keys={command.shortcut} />}
              </Palette.Item>
            ))}
          </Palette.Group>
        ))}
      </Palette.List>
    </Palette>
  )
}
