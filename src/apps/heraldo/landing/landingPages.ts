/*
 * Holds what the list and the editor share about landing pages: the records, the section types
 * that can be added, and how addresses are made.
 */
import {
  AlignLeft,
  ClipboardPen,
  Image,
  LayoutGrid,
  Megaphone,
  MousePointerClick,
  Quote,
} from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Icon } from '#core/ui/icon.ts'
import { slugOf } from '#lib/slug.ts'

export type Landing = Row<'heraldo_landing_pages'>

/**
 * Kept by workspace, newest first.
 */
export const landingPages = defineRecords({
  table: 'heraldo_landing_pages',
  key: 'heraldo-landing-pages',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Landing page created', removed: 'Landing page deleted' },
})

/**
 * The order is that of the menu. Each type needs its entry in sectionFields; without one, a new
 * section begins empty and offers no fields.
 */
export const sectionPalette: { type: string; label: string; icon: Icon }[] = [
  { type: 'hero', label: 'Opening', icon: Megaphone },
  { type: 'features', label: 'Features', icon: LayoutGrid },
  { type: 'text', label: 'Text', icon: AlignLeft },
  { type: 'image', label: 'Picture', icon: Image },
  { type: 'quote', label: 'Quote', icon: Quote },
  { type: 'form', label: 'Sign-up form', icon: ClipboardPen },
  { type: 'cta', label: 'Call to action', icon: MousePointerClick },
]

/** A name as the end of an address. */
export const landingSlug = (name: string): string => slugOf(name, 100) || 'page'

/**
 * Must match the path in outside.ts: code “ab1” and slug “spring” give /page/ab1/spring.
 */
export const landingAddress = ({ code, slug }: Pick<Landing, 'code' | 'slug'>) =>
  publicLink(`/page/${code}/${slug}`)
