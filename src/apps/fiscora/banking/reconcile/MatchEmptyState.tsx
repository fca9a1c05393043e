import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

interface MatchEmptyStateProps {
  icon: LucideIcon
  title: ReactNode
  text: ReactNode
  children?: ReactNode
}

export const MatchEmptyState = ({ icon: Icon, title, text, children }: MatchEmptyStateProps) => (
  <div className="flex flex-col items-center px-6 py-10 text-center">
    <Icon aria-hidden className="size-5 text-muted-foreground" />
    <p className="mt-2 font-medium">{title}</p>
    <p className="mt-0.5 max-w-xs text-balance text-muted-foreground">{text}</p>
    {children && <div className="mt-3">{children}</div>}
  </div>
)
