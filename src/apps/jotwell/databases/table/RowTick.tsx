import { cn } from '#core/ui/cn.ts'

/** Whether a row is selected. The kit's box is more than a long table can draw while it scrolls. */
export const RowTick = ({ isOn, className }: { isOn: boolean; className?: string }) => (
  <span
    className={cn(
      'flex size-4 items-center justify-center rounded-sm border font-bold text-xs leading-none',
      isOn ? 'border-primary-fill bg-primary-fill text-white' : 'border-input bg-field',
      className,
    )}
  >
    {isOn && '✓'}
  </span>
)
