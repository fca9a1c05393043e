import type { LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { takeLostFocus } from './takeLostFocus.ts'

interface OutsideFormProps {
  /** Stands at the top of the page, away from the form. */
  masthead?: ReactNode
  icon: LucideIcon
  title: string
  intro: string
  error?: string
  busy: boolean
  onSubmit: () => void
  children: ReactNode
}

/** A page that asks a visitor for one thing before it shows more. */
export function OutsideForm({
  masthead,
  icon: Icon,
  title,
  intro,
  error,
  busy,
  onSubmit,
  children,
}: OutsideFormProps) {
  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-md flex-col gap-8 px-5 py-8">
      {masthead}
      <form
        onSubmit={(event) => {
          event.preventDefault()
          if (!busy) onSubmit()
        }}
        className="my-auto flex flex-col items-center sm:rounded-2xl sm:border sm:bg-card sm:p-8"
      >
        <span className="grid size-14 place-items-center rounded-full bg-primary-tint text-primary">
          <Icon aria-hidden className="size-6" />
        </span>
        <h1
          ref={takeLostFocus}
          tabIndex={-1}
          className="mt-5 text-balance text-center font-semibold text-2xl tracking-tight outline-none"
        >
          {title}
        </h1>
        <p className="wrap-anywhere mt-2 text-pretty text-center text-lg text-muted-foreground">
          {intro}
        </p>
        {error && (
          <Notice tone="destructive" className="mt-5 w-full text-base">
            {error}
          </Notice>
        )}
        {children}
      </form>
    </main>
  )
}

/** A field for thumbs. */
export const OutsideInput = ({ className, ...props }: ComponentProps<'input'>) => (
  <input
    {...props}
    className={cn(
      'h-14 w-full rounded-xl border border-input bg-field px-4 text-xl outline-offset-0',
      className,
    )}
  />
)

interface MailedCodeInputProps {
  value: string
  onChange: (code: string) => void
}

/** Takes the six digits that were mailed to a visitor. */
export const MailedCodeInput = ({ value, onChange }: MailedCodeInputProps) => (
  <OutsideInput
    autoFocus
    aria-label="Six digit access code"
    inputMode="numeric"
    autoComplete="one-time-code"
    placeholder="123456"
    maxLength={6}
    value={value}
    onChange={(event) => onChange(event.target.value.replace(/\D/g, '').slice(0, 6))}
    className="text-center font-mono text-2xl tracking-[0.4em]"
  />
)
