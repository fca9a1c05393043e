import { Form as BaseForm } from '@base-ui/react/form'
import { type ReactNode, useState } from 'react'
import { BackendError } from '#core/data/errors.ts'
import { cn } from './cn.ts'
import { FormBusyContext } from './formBusy.ts'
import { LookUpContext, useAfterLookUp } from './lookUp.ts'
import { Notice } from './Notice.tsx'
import { useBusy } from './useBusy.ts'

/** What is wrong, by the `name` of the field that holds it. */
export type FormErrors = Record<string, string | undefined>

export const hasErrors = (errors: FormErrors): boolean => Object.values(errors).some(Boolean)

interface FormProps {
  /**
   * Saves what was typed. Mistakes that it returns appear beside their fields, and the first of
   * them gets the focus; what it throws appears above the fields. Either way the typing stays.
   */
  // biome-ignore lint/suspicious/noConfusingVoidType: most handlers have no mistakes to return.
  onSubmit: () => void | FormErrors | Promise<void | FormErrors>
  className?: string
  children: ReactNode
  'aria-label'?: string
  /** There is something to lose: whoever closes the dialog around it is asked first. */
  'data-dirty'?: ''
}

/** Enter submits; while it is being sent, its submit button works and a second press does nothing. */
export function Form({ onSubmit, className, children, ...props }: FormProps) {
  const [busy, run] = useBusy()
  const [errors, setErrors] = useState<Record<string, string>>({})
  const [failure, setFailure] = useState<string>()
  const [lookUps, send] = useAfterLookUp(onSubmit)

  const submit = async () => {
    setFailure(undefined)
    try {
      const found = Object.entries((await send()) ?? {})
      setErrors(Object.fromEntries(found.flatMap(([name, text]) => (text ? [[name, text]] : []))))
    } catch (error) {
      setFailure(error instanceof Error && error.message ? error.message : 'That did not work.')
      if (error instanceof BackendError) error.isShown = true
    }
  }

  return (
    <FormBusyContext value={busy}>
      <BaseForm
        {...props}
        errors={errors}
        onFormSubmit={() => run(submit)}
        className={cn('flex min-h-0 flex-col gap-4', className)}
      >
        {failure && (
          <Notice tone="destructive" className="mx-(--notice-inset,0px)">
            {failure}
          </Notice>
        )}
        <LookUpContext value={lookUps}>{children}</LookUpContext>
      </BaseForm>
    </FormBusyContext>
  )
}
