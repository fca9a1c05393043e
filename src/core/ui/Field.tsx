import { Field as BaseField } from '@base-ui/react/field'
import { CircleAlert } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { cn } from './cn.ts'
import { FieldCheckContext } from './fieldCheck.ts'

interface FieldProps {
  label: ReactNode
  /** The key under which a form's errors name this field. */
  name?: string
  help?: ReactNode
  /** At the right end of the label's line: where the value comes from, say. */
  aside?: ReactNode
  error?: ReactNode
  optional?: boolean
  disabled?: boolean
  /** A row has its control at the right end, as in settings. */
  layout?: 'column' | 'row'
  className?: string
  children: ReactNode
}

const Mistake = ({ error }: Pick<FieldProps, 'error'>) => (
  <BaseField.Error
    match={error ? true : undefined}
    className="flex items-start gap-1 text-destructive text-xs"
    render={(props) => (
      <div {...props}>
        <CircleAlert aria-hidden className="mt-0.5 size-3 shrink-0" />
        <span>{error || props.children}</span>
      </div>
    )}
  />
)

/** A control with its label, help and mistake, tied together for screen readers. */
export function Field({
  label,
  name,
  help,
  aside,
  error,
  optional,
  disabled,
  layout = 'column',
  className,
  children,
}: FieldProps) {
  const check = useRef<BaseField.Root.Actions>(null)
  const message = (
    <>
      <Mistake error={error} />
      {help && (
        <BaseField.Description className="text-muted-foreground text-xs group-data-invalid/field:hidden">
          {help}
        </BaseField.Description>
      )}
    </>
  )
  const heading = (
    <BaseField.Label className="font-medium text-sm">
      {label}
      {optional && <span className="font-normal text-muted-foreground"> Optional</span>}
    </BaseField.Label>
  )

  return (
    <BaseField.Root
      actionsRef={check}
      name={name}
      disabled={disabled}
      invalid={error ? true : undefined}
      className={cn(
        'group/field min-w-0',
        layout === 'row' ? 'flex flex-wrap items-center gap-x-6 gap-y-2' : 'flex flex-col gap-1.5',
        className,
      )}
    >
      <FieldCheckContext value={check}>
        {layout === 'row' ? (
          <>
            {/* What has no room beside its name goes below it. */}
            <div className="flex min-w-0 flex-1 basis-40 flex-col gap-0.5">
              {heading}
              {message}
            </div>
            <div className="min-w-0 max-w-full">{children}</div>
          </>
        ) : (
          <>
            {aside ? (
              <div className="flex min-w-0 items-center justify-between gap-2">
                {heading}
                {aside}
              </div>
            ) : (
              heading
            )}
            {children}
            {message}
          </>
        )}
      </FieldCheckContext>
    </BaseField.Root>
  )
}

/** For what opens from a field: its controls have names of their own, and would all be called like the field. */
export const OutsideField = ({ children }: Pick<FieldProps, 'children'>) => (
  <BaseField.Root className="contents">
    <FieldCheckContext value={undefined}>{children}</FieldCheckContext>
  </BaseField.Root>
)

/** For a control that carries its own name, as in a table: its mistake stands below it. */
export function BareField({
  name,
  className,
  children,
}: Pick<FieldProps, 'name' | 'className' | 'children'>) {
  const check = useRef<BaseField.Root.Actions>(null)
  return (
    <BaseField.Root
      actionsRef={check}
      name={name}
      className={cn('flex w-full min-w-0 flex-col gap-1', className)}
    >
      <FieldCheckContext value={check}>{children}</FieldCheckContext>
      <Mistake />
    </BaseField.Root>
  )
}
