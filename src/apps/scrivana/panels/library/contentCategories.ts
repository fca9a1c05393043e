import { Building2, FileText, type LucideIcon, Receipt, Scale } from 'lucide-react'

export type ContentCategory = 'legal' | 'company' | 'pricing' | 'general'

interface Category {
  key: ContentCategory
  label: string
  icon: LucideIcon
  /** As a text class. */
  tint: string
}

export const contentCategories: readonly Category[] = [
  { key: 'legal', label: 'Legal', icon: Scale, tint: 'text-amber-600 dark:text-amber-400' },
  { key: 'company', label: 'Company', icon: Building2, tint: 'text-blue-600 dark:text-blue-400' },
  {
    key: 'pricing',
    label: 'Pricing',
    icon: Receipt,
    tint: 'text-emerald-600 dark:text-emerald-400',
  },
  { key: 'general', label: 'General', icon: FileText, tint: 'text-muted-foreground' },
]
