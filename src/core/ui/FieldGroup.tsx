import type { ReactNode } from 'react'
import { BareField } from './Field.tsx'

interface FieldGroupProps {
  label: string
  /** The key under which a form's errors name this group. */
  name?: string
  help?: string
  optional?: boolean
  children: ReactNode
}

/** Several controls that answer one question. A `Field` would give all of them its own name. */
export const FieldGroup = ({ label, name, help, optional, children }: FieldGroupProps) => (
  <fieldset className="col-span-2 flex min-w-0 flex-col gap-1.5">
    <legend className="mb-1.5 font-medium text-sm">
      {label}
      {optional && <span className="font-normal text-muted-foreground"> Optional</span>}
    </legend>
    {children}
    {name && (
      <BareField name={name} className="empty:hidden">
        {null}
      </BareField>
    )}
    {help && <p className="text-muted-foreground text-xs">{help}</p>}
  </fieldset>
)
