import { Suspense } from 'react'
import { AppErrorBoundary } from './AppErrorBoundary.tsx'
import { cn } from './cn.ts'
import { OutsideField } from './Field.tsx'
import { lazyView } from './lazyView.ts'
import { Popover } from './Popover.tsx'

const AdvancedColorPicker = lazyView(async () => ({
  default: (await import('./AdvancedColorPicker.tsx')).AdvancedColorPicker,
}))

interface LateColorPickerProps {
  value: string
  onChange: (color: string) => void
}

/** The chooser of colours, fetched when it is first opened. What is stored, and compared with, is written small. */
export const LateColorPicker = ({ value, onChange }: LateColorPickerProps) => (
  // Without a connection it may be missing, and the form around it must stay.
  <AppErrorBoundary>
    <Suspense fallback={<div className="h-72 w-68" />}>
      <OutsideField>
        <AdvancedColorPicker value={value} onChange={(color) => onChange(color.toLowerCase())} />
      </OutsideField>
    </Suspense>
  </AppErrorBoundary>
)

interface ColorButtonProps extends LateColorPickerProps {
  label: string
  /** For what is written once, and not with every step of a slider. */
  onClose?: () => void
  className?: string
}

/** A colour that opens the chooser when it is pressed. */
export const ColorButton = ({ label, value, onChange, onClose, className }: ColorButtonProps) => (
  <Popover
    onOpenChange={(open) => !open && onClose?.()}
    trigger={
      <button
        type="button"
        aria-label={`${label}, ${value}`}
        title={value}
        style={{ background: value }}
        className={cn('block h-8 w-14 shrink-0 rounded-md border border-foreground/15', className)}
      />
    }
  >
    <LateColorPicker value={value} onChange={onChange} />
  </Popover>
)
