/*
 * Maps the stored type and status keys of documents to their labels, icons and tones.
 */
import {
  FileSignature,
  FileText,
  Gavel,
  type LucideIcon,
  Mail,
  ScrollText,
  StickyNote,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'

export const documentTypes: Readonly<Record<string, { label: string; icon: LucideIcon }>> = {
  brief: { label: 'Brief', icon: ScrollText },
  pleading: { label: 'Pleading', icon: Gavel },
  contract: { label: 'Contract', icon: FileSignature },
  letter: { label: 'Letter', icon: Mail },
  memo: { label: 'Memo', icon: StickyNote },
  other: { label: 'Other', icon: FileText },
}
/**
 * A type that isn't in the map is still drawn, with its raw key as the label and the plain file
 * icon.
 */
export const documentTypeOf = (type: string) =>
  documentTypes[type] ?? { label: type, icon: FileText }

/**
 * The order of the keys is also the order of the status commands in a document's menu.
 */
export const documentStatuses: Readonly<Record<string, { label: string; tone: Tone }>> = {
  draft: { label: 'Draft', tone: 'neutral' },
  review: { label: 'In review', tone: 'warning' },
  final: { label: 'Final', tone: 'success' },
  filed: { label: 'Filed', tone: 'primary' },
}
