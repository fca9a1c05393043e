import {
  Briefcase,
  ChartColumn,
  Coins,
  FlaskConical,
  Folder,
  Globe,
  type LucideIcon,
  type LucideProps,
  MessageCircle,
  Palette,
  Rocket,
  Shield,
  Smartphone,
  Target,
  Wrench,
  Zap,
} from 'lucide-react'
import { lazy, Suspense } from 'react'
import { cn } from '#core/ui/cn.ts'

/** What folders and collections offer is at hand; the whole set loads only for another name. */
const atHand: Record<string, LucideIcon> = {
  'bar-chart-3': ChartColumn,
  briefcase: Briefcase,
  coins: Coins,
  'flask-conical': FlaskConical,
  folder: Folder,
  globe: Globe,
  'message-circle': MessageCircle,
  palette: Palette,
  rocket: Rocket,
  shield: Shield,
  smartphone: Smartphone,
  target: Target,
  wrench: Wrench,
  zap: Zap,
}

// An icon that can't be loaded is no reason for its screen to fail.
const AnyIcon = lazy(() =>
  import('./AnyIcon.tsx').catch(() => ({ default: () => <Folder className="size-4" /> })),
)

interface IconByNameProps extends Omit<LucideProps, 'ref' | 'name'> {
  /** In kebab case, such as "bar-chart-3"; an emoji shows itself. */
  name: string
}

/** The line icon with a name that was chosen by a user. */
export function IconByName({ name, className, ...props }: IconByNameProps) {
  const Icon = atHand[name]
  const shape = cn('size-4 shrink-0', className)
  if (Icon) return <Icon aria-hidden {...props} className={shape} />
  return (
    <Suspense fallback={<span className={shape} />}>
      <AnyIcon {...props} name={name} className={shape} />
    </Suspense>
  )
}
