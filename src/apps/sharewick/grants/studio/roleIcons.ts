import {
  Briefcase,
  Code2,
  Compass,
  Crown,
  type LucideIcon,
  Megaphone,
  Rocket,
  Settings2,
  Sparkles,
  TrendingUp,
} from 'lucide-react'

const icons: Record<string, LucideIcon> = {
  Code2,
  Compass,
  Crown,
  Megaphone,
  Rocket,
  Settings2,
  Sparkles,
  TrendingUp,
}

export const roleIcon = (name: string): LucideIcon => icons[name] ?? Briefcase
