import {
  AtSign,
  Calculator,
  Calendar,
  CircleDot,
  Gauge,
  Hash,
  Link,
  ListChecks,
  type LucideIcon,
  Paperclip,
  Phone,
  Sigma,
  SquareCheck,
  Star,
  Text,
  Type,
  Waypoints,
} from 'lucide-react'
import type { PropertyTypeName } from '#lib/databases/propertyTypes.ts'

const icons: Record<PropertyTypeName, LucideIcon> = {
  title: Type,
  text: Text,
  number: Hash,
  select: CircleDot,
  multiselect: ListChecks,
  date: Calendar,
  checkbox: SquareCheck,
  relation: Waypoints,
  rollup: Sigma,
  formula: Calculator,
  url: Link,
  email: AtSign,
  phone: Phone,
  rating: Star,
  progress: Gauge,
  attachment: Paperclip,
}

export const iconOfType = (type: string): LucideIcon => icons[type as PropertyTypeName] ?? Text
