import { createContext, useContext } from 'react'

/** What the shell hands to every settings panel. */
export interface SettingsHost {
  companyId: string
  onOpenShortcuts: () => void
}

export const SettingsHostContext = createContext<SettingsHost | undefined>(undefined)

export function useSettingsHost(): SettingsHost {
  const host = useContext(SettingsHostContext)
  if (!host) throw new Error('useSettingsHost must be used within a SettingsPage')
  return host
}
