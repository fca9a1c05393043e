import { Button, type ButtonProps } from './Button.tsx'
import { type Command, runCommand, useIsRunning } from './commands.ts'
import { Kbd } from './Kbd.tsx'
import { MenuItem } from './Menu.tsx'
import { Tooltip } from './Tooltip.tsx'

interface CommandButtonProps extends Omit<ButtonProps, 'onClick' | 'children' | 'busy'> {
  command: Command
  /** In a title bar, a phone has room for its icon only. */
  iconOnPhone?: boolean
}

/** An icon size shows the icon alone, with the label as its name and tooltip. */
export function CommandButton({ command, disabled, iconOnPhone, ...props }: CommandButtonProps) {
  const busy = useIsRunning(command.id)
  const iconOnly = props.size === 'icon' || props.size === 'icon-sm'
  const Icon = command.icon
  const button = (
    <Button
      variant={iconOnly ? 'ghost' : command.destructive ? 'destructive' : 'outline'}
      {...props}
      busy={busy}
      disabled={disabled || command.available === false}
      aria-label={iconOnly ? command.label : undefined}
      onClick={() => void runCommand(command)}
    >
      {Icon && <Icon aria-hidden />}
      {iconOnPhone ? (
        <span className="max-sm:sr-only">{command.label}</span>
      ) : (
        !iconOnly && command.label
      )}
    </Button>
  )
  if (!iconOnly && !command.shortcut) return button
  return (
    <Tooltip
      content={
        <span className="flex items-center gap-2">
          {iconOnly && command.label}
          {command.shortcut && <Kbd keys={command.shortcut} />}
        </span>
      }
    >
      {button}
    </Tooltip>
  )
}

export function CommandItem({ command }: { command: Command }) {
  const busy = useIsRunning(command.id)
  return (
    <MenuItem
      icon={command.icon}
      shortcut={command.shortcut}
      destructive={command.destructive}
      disabled={busy || command.available === false}
      onClick={() => void runCommand(command)}
    >
      {command.label}
    </MenuItem>
  )
}
