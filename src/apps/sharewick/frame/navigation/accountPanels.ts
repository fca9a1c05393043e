export const accountPanels = [
  { key: 'profile', label: 'Profile' },
  { key: 'files', label: 'Files' },
  { key: 'invitations', label: 'Invitations' },
  { key: 'notifications', label: 'Notifications' },
] as const
export type AccountPanelKey = (typeof accountPanels)[number]['key']

export const normalizeAccountPanel = (key: string | undefined): AccountPanelKey =>
  accountPanels.find((panel) => panel.key === key)?.key ?? 'profile'
