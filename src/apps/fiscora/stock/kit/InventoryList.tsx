import { CircleAlert, Plus, RotateCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { FinanceHeading } from '../../kit/states.tsx'

interface InventoryListHeaderProps {
  title: string
  subtitle?: string
  /** Where the caller may add one. */
  onNew?: () => void
  newLabel?: string
  /** Further buttons, left of the one that adds. */
  children?: ReactNode
}

/** The head of every list of the inventory. */
export function InventoryListHeader({
  title,
  subtitle,
  onNew,
  newLabel = 'New',
  children,
}: InventoryListHeaderProps) {
  const add = { id: `stock.${newLabel}`, label: newLabel, icon: Plus, shortcut: 'n' }
  const commands = onNew ? [{ ...add, run: onNew }] : []
  useCommands(commands)
  return (
    <FinanceHeading
      title={title}
      description={subtitle}
      actions={
        <>
          {children}
          {commands.map((command) => (
            <CommandButton key={command.id} command={command} variant="default" size="sm" />
          ))}
        </>
      }
    />
  )
}

interface InventoryLoadErrorProps {
  message?: string
  onRetry?: () => unknown
}

export const InventoryLoadError = ({
  message = "Couldn't load data.",
  onRetry,
}: InventoryLoadErrorProps) => (
  <div role="alert" className="flex flex-1 flex-col items-center justify-center gap-3 py-16">
    <CircleAlert aria-hidden className="size-6 text-destructive" />
    <p>{message}</p>
    {onRetry && (
      <Button variant="outline" size="sm" onClick={onRetry}>
        <RotateCw aria-hidden />
        Retry
      </Button>
    )}
  </div>
)
