/*
 * Holds the fixed lists that the inbox is built from: folders, jump keys, mail categories and
 * quick filters. The key types are derived from the lists, so a new entry widens its type by
 * itself. Reminders and junk have no jump key.
 */
import {
  Archive,
  CalendarClock,
  Clock,
  FileText,
  Inbox,
  type LucideIcon,
  Mails,
  OctagonAlert,
  Send,
  Star,
  Trash2,
} from 'lucide-react'
import type { MailText } from '../texts/useMailLocale.tsx'

/** The places of mail, as the sidebar lists them. */
export const folders = [
  { key: 'inbox', icon: Inbox },
  { key: 'starred', icon: Star },
  { key: 'snoozed', icon: Clock },
  { key: 'reminders', icon: CalendarClock },
  { key: 'sent', icon: Send },
  { key: 'drafts', icon: FileText },
  { key: 'archive', icon: Archive },
  { key: 'all', icon: Mails },
  { key: 'junk', icon: OctagonAlert },
  { key: 'trash', icon: Trash2 },
] as const satisfies readonly { key: string; icon: LucideIcon }[]

/**
 * A union of the literal keys, which "as const" keeps from widening to string; a jump to an
 * unknown folder therefore fails to compile.
 */
export type FolderKey = (typeof folders)[number]['key']

/** What the second key leads to after "g". */
export const folderJumps: Partial<Record<string, FolderKey>> = {
  i: 'inbox',
  s: 'starred',
  z: 'snoozed',
  t: 'sent',
  d: 'drafts',
  a: 'archive',
  m: 'all',
  x: 'trash',
}

/** What people write has none. */
export const categories = [
  { key: 'primary', label: 'category.primary', color: '#2563eb' },
  { key: 'updates', label: 'category.updates', color: '#b45309' },
  { key: 'promotions', label: 'category.promotions', color: '#15803d' },
  { key: 'forums', label: 'category.forums', color: '#7c3aed' },
] as const satisfies readonly { key: string; label: MailText; color: string }[]

/**
 * The filter bar shows them in this order and uses each key twice: for its text under
 * "quickFilter." and to look up its count.
 */
export const quickFilters = [
  'unread',
  'starred',
  'attachments',
  'replies',
  'snoozed',
  'important',
] as const
export type QuickFilter = (typeof quickFilters)[number]
