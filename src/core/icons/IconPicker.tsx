import { type ReactElement, Suspense, useState } from 'react'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { OutsideField } from '#core/ui/Field.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { Popover } from '#core/ui/Popover.tsx'
import type { IconChoiceProps } from './IconChoice.tsx'

const LateChoice = lazyView(() => import('./IconChoice.tsx'))

/** For a popover that is there already; it takes a width of `w-90`. */
export const IconChoice = (props: IconChoiceProps) => (
  // Without a connection it may be missing, and what stands around it must stay.
  <AppErrorBoundary>
    <Suspense fallback={<div className="h-96" />}>
      <OutsideField>
        <LateChoice {...props} />
      </OutsideField>
    </Suspense>
  </AppErrorBoundary>
)

interface IconPickerProps {
  icon: string | null
  onChange: (icon: string | null) => unknown
  trigger: ReactElement
}

export function IconPicker({ icon, onChange, trigger }: IconPickerProps) {
  const [open, setOpen] = useState(false)
  return (
    <Popover open={open} onOpenChange={setOpen} trigger={trigger} className="w-90 p-2">
      <IconChoice
        icon={icon}
        onChoose={(next) => {
          setOpen(false)
          void onChange(next)
        }}
      />
    </Popover>
  )
}
