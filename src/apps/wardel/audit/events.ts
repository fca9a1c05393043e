/*
 * Puts audit entries into words and pictures for the log and the dashboard. `lookOf` gives an
 * event type its label, colour and icon, with a general look for types that the table doesn't
 * know. `changeWords` reads the entry's metadata and says what changed, in a phrase made to follow
 * the subject's name.
 */
import {
  AppWindow,
  Download,
  FileMinus,
  FilePlus,
  FileText,
  KeyRound,
  LogIn,
  LogOut,
  type LucideIcon,
  Megaphone,
  Settings,
  Shield,
  UserCog,
} from 'lucide-react'
import { changesIn } from '#core/history/history.ts'
import type { Tone } from '#core/ui/Badge.tsx'
import type { Json } from '#lib/database.generated.ts'
import { readObject } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'

interface EventLook {
  label: string
  tone: Tone
  icon: LucideIcon
}

/**
 * The order here is the order of the choices in the log's event filter. `undefined` in the type
 * makes the compiler insist on a fallback for unknown types.
 */
const looks: Record<string, EventLook | undefined> = {
  login: { label: 'Login', tone: 'success', icon: LogIn },
  logout: { label: 'Logout', tone: 'neutral', icon: LogOut },
  page_created: { label: 'Page Created', tone: 'primary', icon: FilePlus },
  page_deleted: { label: 'Page Deleted', tone: 'destructive', icon: FileMinus },
  role_changed: { label: 'Role Changed', tone: 'warning', icon: Shield },
  setting_updated: { label: 'Setting Updated', tone: 'primary', icon: Settings },
  settings_exported: { label: 'Settings Exported', tone: 'primary', icon: Download },
  settings_restored: { label: 'Settings Restored', tone: 'warning', icon: Download },
  app_toggled: { label: 'App Toggled', tone: 'primary', icon: Settings },
  user_suspended: { label: 'User Suspended', tone: 'destructive', icon: UserCog },
  user_created: { label: 'User Created', tone: 'success', icon: UserCog },
  document_created: { label: 'Doc Created', tone: 'primary', icon: FileText },
  export: { label: 'Data Export', tone: 'neutral', icon: Download },
  member_added: { label: 'Member Added', tone: 'success', icon: UserCog },
  member_removed: { label: 'Member Removed', tone: 'destructive', icon: UserCog },
  member_role_changed: { label: 'Member Role Changed', tone: 'warning', icon: Shield },
  password_set: { label: 'Password Set', tone: 'warning', icon: KeyRound },
  announcement_published: { label: 'Announcement Published', tone: 'primary', icon: Megaphone },
  announcement_drafted: { label: 'Announcement Drafted', tone: 'neutral', icon: Megaphone },
}

/**
 * Types without a look of their own still appear in the log, but can't be chosen in the filter.
 */
export const eventTypes = Object.keys(looks)

/**
 * An unknown type such as `team_renamed` is labelled from its own words, `team renamed`, after
 * `capitalize`.
 */
export const lookOf = (type: string): EventLook =>
  looks[type] ?? { label: capitalize(type.replaceAll('_', ' ')), tone: 'neutral', icon: AppWindow }

/**
 * Tells an absent value from a false one: null, undefined and empty text become `nothing`, whereas
 * false and 0 are written out. Strings go without quotes, and objects and lists as JSON.
 */
const written = (value: unknown): string =>
  value === null || value === undefined || value === ''
    ? 'nothing'
    : typeof value === 'string'
      ? value
      : JSON.stringify(value)

/** What an entry says besides its subject: the new role, or each value that a setting had and has. */
export function changeWords(type: string, metadata: unknown): string {
  // Which of these fields are filled depends on the event type, so each case uses its own.
  const { granted, enabled, workspace, from, to, invited_by } = readObject(metadata)
  switch (type) {
    case 'role_changed':
      return granted ? 'now a super admin' : 'no longer a super admin'
    case 'app_toggled':
      return enabled ? 'switched on' : 'switched off'
    case 'member_added':
      // With the role `editor`, the workspace `Studio` and Ana as the inviter this gives `editor
      // of Studio, invited by Ana`.
      return `${to} of ${workspace}${invited_by ? `, invited by ${invited_by}` : ''}`
    case 'member_removed':
      return `no longer ${from} of ${workspace}`
    case 'member_role_changed':
      return `${from} → ${to} of ${workspace}`
    default:
      // Covers settings and all other types. Each named field is written as `field: old → new`;
      // without any, the result is an empty string, which the log leaves out.
      return changesIn({ details: metadata as Json })
        .filter(({ field }) => field)
        .map((change) => `${change.field}: ${written(change.from)} → ${written(change.to)}`)
        .join(', ')
  }
}
