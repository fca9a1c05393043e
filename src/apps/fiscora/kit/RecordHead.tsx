import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'

interface RecordHeadProps {
  title: ReactNode
  /** Beside the title: where it stands. */
  status?: ReactNode
  /** Where the arrow leads. */
  back?: string
  onBack: () => void
  /** What can be done. The next step comes last and stands out. */
  commands?: readonly Command[]
  /** Off where the last command is no step forward. */
  hasNext?: boolean
  /** At the right end, before the commands. */
  children?: ReactNode
}

/** Above one record that has taken the place of its list. */
export function RecordHead({
  title,
  status,
  back = 'Back to the list',
  onBack,
  commands = [],
  hasNext = true,
  children,
}: RecordHeadProps) {
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-2">
      <IconButton icon={ArrowLeft} label={back} onClick={onBack} />
      <h2 className="min-w-0 truncate font-semibold text-lg">{title}</h2>
      {status}
      <div className="ml-auto flex flex-wrap items-center justify-end gap-2">
        {children}
        {commands.map((command, index) => (
          <CommandButton
            key={command.id}
            command={command}
            size="sm"
            variant={hasNext && index === commands.length - 1 ? 'default' : 'ghost'}
          />
        ))}
      </div>
    </header>
  )
}
