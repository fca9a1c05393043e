import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

interface DetailInfoRowProps {
  icon: LucideIcon
  label: string
  children: ReactNode
}

export const DetailInfoRow = ({ icon: Icon, label, children }: DetailInfoRowProps) => (
  <div className="flex min-w-0 gap-2.5">
    <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
    <div className="min-w-0">
      <dt className="text-muted-foreground text-xs">{label}</dt>
      <dd className="wrap-anywhere">{children}</dd>
    </div>
  </div>
)
