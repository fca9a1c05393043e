/*
 * One labelled fact with an icon, for use inside a dl. The icon is hidden from screen readers
 * because the label already says it.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

interface DetailInfoRowProps {
  icon: LucideIcon
  label: string
  children: ReactNode
}

export const DetailInfoRow = ({ icon: Icon, label, children }: DetailInfoRowProps) => (
  <div className="relative min-w-0 pl-6.5">
    <dt className="text-muted-foreground text-xs">
      <Icon aria-hidden className="absolute top-0.5 left-0 size-4" />
      {label}
    </dt>
    <dd className="wrap-anywhere">{children}</dd>
  </div>
)
