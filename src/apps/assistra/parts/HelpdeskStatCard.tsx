/*
 * Hands a figure on to the shared `StatCard`, with `sub` passed as its `detail`, and adds the
 * class for its entrance.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { StatCard } from '#core/ui/StatCard.tsx'

interface HelpdeskStatCardProps {
  icon: LucideIcon
  label: string
  value: ReactNode
  /** What puts the figure in proportion. */
  sub?: ReactNode
  color: string
}

export const HelpdeskStatCard = ({ sub, ...props }: HelpdeskStatCardProps) => (
  <StatCard {...props} detail={sub} className="animate-appear" />
)
