import type { ReactNode } from 'react'
import type { Icon } from '#core/ui/icon.ts'

interface DetailRowProps {
  icon: Icon
  label: string
  value: ReactNode
  color?: string
}

/** One fact with its name. */
export function DetailRow({ icon: Icon, label, value, color }: DetailRowProps) {
  return (
    <div className="relative min-w-0 pl-6.5">
      <dt className="text-muted-foreground text-xs">
        <Icon aria-hidden className="absolute top-0.5 left-0 size-4" />
        {label}
      </dt>
      <dd className="truncate first-letter:uppercase" style={{ color }}>
        {value}
      </dd>
    </div>
  )
}
