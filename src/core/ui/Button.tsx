import { Button as BaseButton } from '@base-ui/react/button'
import type { ComponentProps, MouseEvent } from 'react'
import { cn } from './cn.ts'
import { useFormIsBusy } from './formBusy.ts'
import { Spinner } from './Spinner.tsx'
import { useBusy } from './useBusy.ts'

const variants = {
  default: {
    face: 'bg-primary-fill hover:bg-primary-fill-hover active:bg-primary-fill-hover',
    ink: 'text-white',
  },
  secondary: { face: 'bg-accent hover:bg-border active:bg-border', ink: 'text-foreground' },
  outline: {
    face: 'border border-input/60 bg-field hover:bg-muted active:bg-accent data-popup-open:bg-muted',
    ink: 'text-foreground',
  },
  ghost: {
    face: 'hover:bg-accent active:bg-border data-popup-open:bg-accent',
    ink: 'text-foreground',
  },
  destructive: {
    face: 'bg-destructive-fill hover:bg-destructive-fill-hover active:bg-destructive-fill-hover',
    ink: 'text-white',
  },
  link: { face: 'finger-room underline-offset-4 hover:underline', ink: 'text-primary' },
}

const sizes = {
  default: 'h-8 px-3 gap-1.5',
  sm: 'h-7 px-2.5 gap-1.5 text-xs',
  icon: 'size-8',
  'icon-sm': 'size-7',
}

export type ButtonVariant = keyof typeof variants
export type ButtonSize = keyof typeof sizes

const shape =
  'relative inline-flex shrink-0 select-none items-center justify-center whitespace-nowrap rounded-md font-medium text-sm transition-colors data-disabled:pointer-events-none [&_svg:not([class*=size-])]:size-4 [&_svg]:shrink-0'

/** The look of a button, for a link that should look like one. */
export function buttonClass(variant: ButtonVariant = 'default', size: ButtonSize = 'default') {
  return cn(shape, sizes[size], variants[variant].face, variants[variant].ink)
}

export interface ButtonProps extends Omit<ComponentProps<typeof BaseButton>, 'className'> {
  variant?: ButtonVariant
  size?: ButtonSize
  className?: string
  /** Work that runs elsewhere. An `onClick` that returns a promise needs no flag. */
  busy?: boolean
}

/**
 * A button whose `onClick` may be asynchronous: it shows that it works until the promise settles,
 * keeps its width and the focus, and ignores further presses. One that submits a form does the same
 * while the form is being sent.
 */
export function Button({
  variant = 'default',
  size = 'default',
  busy: busyElsewhere = false,
  className,
  disabled,
  onClick,
  children,
  ...props
}: ButtonProps) {
  const [busyHere, run] = useBusy()
  const formIsBusy = useFormIsBusy() && props.type === 'submit'
  const busy = busyElsewhere || busyHere || formIsBusy
  const { face, ink } = variants[variant]

  return (
    <BaseButton
      type="button"
      {...props}
      disabled={disabled || busy}
      focusableWhenDisabled={busy || props.focusableWhenDisabled}
      aria-busy={busy || undefined}
      onClick={(event: MouseEvent<HTMLButtonElement> & { preventBaseUIHandler: () => void }) =>
        run(() => onClick?.(event))
      }
      className={cn(
        shape,
        sizes[size],
        face,
        ink,
        // The label stays for a moment, so that quick work doesn't flicker.
        busy ? 'text-transparent delay-150 duration-0' : 'data-disabled:opacity-50',
        className,
      )}
    >
      {children}
      {busy && (
        <span className={cn('absolute inset-0 grid animate-appear-late place-items-center', ink)}>
          <Spinner />
        </span>
      )}
    </BaseButton>
  )
}
