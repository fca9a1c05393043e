import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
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
  className?: string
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
  className,
}: RecordHeadProps) {
  return (
    <header className={cn('flex shrink-0 flex-wrap items-center gap-2', className)}>
      <IconButton icon={ArrowLeft} label={back} onClick={onBack} />
      <h2
        title={typeof title === 'string' ? title : undefined}
        className="min-w-0 truncate font-semibold text-lg max-sm:line-clamp-4 max-sm:whitespace-normal"
      >
        {title}
      </h2>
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
