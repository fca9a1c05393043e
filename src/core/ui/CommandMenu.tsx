import { Ellipsis } from 'lucide-react'
import type { ComponentProps } from 'react'
import { CommandItem } from './CommandControls.tsx'
import type { Command } from './commands.ts'
import { IconButton } from './IconButton.tsx'
import { DropdownMenu } from './Menu.tsx'

interface CommandMenuProps extends Omit<ComponentProps<typeof IconButton>, 'icon'> {
  commands: readonly Command[]
}

/** The three dots behind which a record keeps its commands. Without any, nothing stands there. */
export const CommandMenu = ({ commands, size = 'icon-sm', ...button }: CommandMenuProps) =>
  commands.length > 0 && (
    <DropdownMenu align="end" trigger={<IconButton icon={Ellipsis} size={size} {...button} />}>
      {commands.map((command) => (
        <CommandItem key={command.id} command={command} />
      ))}
    </DropdownMenu>
  )
