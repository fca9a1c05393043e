import { Globe, Palette, SlidersHorizontal } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'branding-appearance',
    label: 'Branding & appearance',
    group: 'workspace',
    icon: Palette,
    description: 'How the app looks for everyone in this company.',
    keywords: ['theme', 'dark', 'accent', 'colour', 'density', 'font size', 'motion', 'sidebar'],
    load: () => import('./BrandingAppearancePanel.tsx'),
  },
  {
    key: 'localization',
    label: 'Localization',
    group: 'workspace',
    icon: Globe,
    description: 'How numbers, money, dates and times are written.',
    keywords: ['language', 'date format', 'currency', 'negative', 'time zone', 'week', 'decimal'],
    load: () => import('./LocalizationPanel.tsx'),
  },
  {
    key: 'preferences',
    label: 'Preferences',
    group: 'workspace',
    icon: SlidersHorizontal,
    description: 'The fiscal year, the currency of the books, and rounding.',
    keywords: ['fiscal year', 'base currency', 'rounding'],
    load: () => import('./PreferencesPanel.tsx'),
  },
] satisfies FinancePanel[]
