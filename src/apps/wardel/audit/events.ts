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
import type { Tone } from '#core/ui/Badge.tsx'
import { capitalize } from '#lib/text.ts'

interface EventLook {
  label: string
  tone: Tone
  icon: LucideIcon
}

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
  password_set: { label: 'Password Set', tone: 'warning', icon: KeyRound },
  announcement_published: { label: 'Announcement Published', tone: 'primary', icon: Megaphone },
  announcement_drafted: { label: 'Announcement Drafted', tone: 'neutral', icon: Megaphone },
}

export const eventTypes = Object.keys(looks)

export const lookOf = (type: string): EventLook =>
  looks[type] ?? { label: capitalize(type.replaceAll('_', ' ')), tone: 'neutral', icon: AppWindow }
