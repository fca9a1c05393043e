/*
 * Holds the fixed set of pages with their words and icons, from which labels and select options
 * are derived. The order of the array is the order of the options.
 */
import { BookOpenText, FileText, Megaphone } from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'

export type PageKey = 'docs' | 'proposal' | 'sales'

/** The pages that a company writes, each in sections. */
export const pages: readonly { key: PageKey; label: string; icon: Icon; purpose: string }[] = [
  {
    key: 'proposal',
    label: 'Proposal',
    icon: FileText,
    purpose: 'What you offer, for how much, and what happens next',
  },
  {
    key: 'sales',
    label: 'Sales page',
    icon: Megaphone,
    purpose: 'Why somebody should choose you',
  },
  {
    key: 'docs',
    label: 'Documentation',
    icon: BookOpenText,
    purpose: 'How what you sell works',
  },
]

/**
 * Takes any string and gives an unknown key back unchanged, so a caller always has something to
 * show.
 */
export const pageLabel = (key: string): string =>
  pages.find((page) => page.key === key)?.label ?? key

export const pageOptions = pages.map(({ key, label }) => ({ value: key, label }))
