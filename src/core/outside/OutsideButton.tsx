import type { ComponentProps } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Spinner } from '#core/ui/Spinner.tsx'

const variants = {
  primary: 'bg-primary-fill text-white active:bg-primary-fill-hover',
  secondary: 'bg-accent text-foreground active:bg-border',
  plain: 'text-muted-foreground active:bg-accent',
}

const shape =
  'relative inline-flex h-12 select-none items-center justify-center gap-2 rounded-xl px-5 font-medium text-lg transition-[background-color,opacity]'

/** The look of such a button, for a link. */
export const outsideButtonClass = (variant: keyof typeof variants = 'primary') =>
  cn(shape, variants[variant])

interface OutsideButtonProps extends ComponentProps<'button'> {
  variant?: keyof typeof variants
  busy?: boolean
}

/** A button for thumbs. It keeps its width while it works, and ignores further presses. */
export function OutsideButton({
  variant = 'primary',
  busy = false,
  disabled,
  className,
  children,
  ...props
}: OutsideButtonProps) {
  return (
    <button
      type="button"
      {...props}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={cn(outsideButtonClass(variant), disabled && !busy && 'opacity-45', className)}
    >
      <span className={cn('inline-flex items-center gap-2', busy && 'opacity-0')}>{children}</span>
      {busy && <Spinner className="absolute size-5" />}
    </button>
  )
}
