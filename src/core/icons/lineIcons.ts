import {
  Briefcase,
  ChartColumn,
  Coins,
  FlaskConical,
  Folder,
  Globe,
  type LucideIcon,
  MessageCircle,
  Palette,
  Rocket,
  Shield,
  Smartphone,
  Target,
  Wrench,
  Zap,
} from 'lucide-react'

/** What folders and groups offer, at hand when the launcher opens. */
export const lineIcons = new Map<string, LucideIcon>(
  Object.entries({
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
  }),
)
