/*
 * Gives each type of action its icon; a type that isn't listed yields undefined, which callers
 * must handle.
 */
import {
  CircleDot,
  Flag,
  type LucideIcon,
  MessageSquare,
  StickyNote,
  Tag,
  Tags,
  UserCheck,
} from 'lucide-react'

export const actionIcons: Partial<Record<string, LucideIcon>> = {
  reply: MessageSquare,
  note: StickyNote,
  status: CircleDot,
  priority: Flag,
  assign: UserCheck,
  add_tags: Tag,
  remove_tags: Tags,
}
