import { Bell, CircleUser, FileText, type LucideIcon, MailPlus } from 'lucide-react'
import { type AccountPanelKey, accountPanels } from '../navigation/accountPanels.ts'

const icons: Record<AccountPanelKey, LucideIcon> = {
  profile: CircleUser,
  files: FileText,
  invitations: MailPlus,
  notifications: Bell,
}

export const accountSections = accountPanels.map((panel) => ({ ...panel, icon: icons[panel.key] }))
