import { Crown, DoorOpen, Eye, PenLine, ShieldCheck } from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import type { Icon } from '#core/ui/icon.ts'

interface RoleLook {
  label: string
  icon: Icon
  tone: Tone
  description: string
}

const roles: Record<string, RoleLook> = {
  owner: {
    label: 'Owner',
    icon: Crown,
    tone: 'warning',
    description: 'Does everything, and decides who else owns the workspace.',
  },
  admin: {
    label: 'Admin',
    icon: ShieldCheck,
    tone: 'primary',
    description: 'Runs the workspace: its people, branding, webhooks and retention.',
  },
  editor: {
    label: 'Editor',
    icon: PenLine,
    tone: 'success',
    description: 'Prepares, sends and follows agreements.',
  },
  viewer: {
    label: 'Viewer',
    icon: Eye,
    tone: 'neutral',
    description: 'Signs what is sent to them. Agreements of others are closed to them.',
  },
  guest: {
    label: 'Guest',
    icon: DoorOpen,
    tone: 'neutral',
    description:
      'Is here for single companies. The agreements of the workspace are closed to them.',
  },
}

export const roleLook = (role: string): RoleLook =>
  roles[role] ?? { label: role, icon: Eye, tone: 'neutral', description: '' }

/** As the database has it: the least role that may. */
export const permissions: [text: string, least: 'viewer' | 'editor' | 'admin' | 'owner'][] = [
  ['Sign agreements', 'viewer'],
  ['See and send agreements', 'editor'],
  ['Keep templates, contacts and workflows', 'editor'],
  ['Delete signed agreements', 'admin'],
  ['Set branding, retention, webhooks and integrations', 'admin'],
  ['Manage members', 'admin'],
  ['Make others owners', 'owner'],
]
