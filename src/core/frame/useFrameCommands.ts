import { Keyboard, Moon, PanelLeft, Settings, Sun } from 'lucide-react'
import { useTheme } from '#core/theme/ThemeProvider.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import type { ViewGroup } from './appViews.ts'
import type { SettingsPanel } from './settings/settingsPanels.ts'

interface Places {
  groups: readonly ViewGroup[]
  panels: readonly SettingsPanel[]
  open: (place: string) => unknown
  toggleSidebar: () => void
  showKeys: () => void
}

/** Makes every view and setting of an app findable in the palette, and gives all apps the same keys. */
export function useFrameCommands({ groups, panels, open, toggleSidebar, showKeys }: Places): void {
  const { resolvedTheme, setTheme } = useTheme()
  const otherTheme = resolvedTheme === 'dark' ? 'light' : 'dark'

  const goTo = (
    group: string,
    place: string,
    label: string,
    icon: Command['icon'],
    alias?: string,
  ): Command => ({
    id: `open.${place}`,
    label,
    icon,
    group,
    alias,
    run: () => open(place),
  })
  useCommands([
    ...groups
      .flatMap(({ views }) => views)
      .filter(({ isUnlisted }) => !isUnlisted)
      .flatMap(({ key, label, title, icon, tabs = [] }) =>
        tabs.length > 1
          ? tabs.map((tab) =>
              goTo('Go to', `${key}/${tab.key}`, `${label} › ${tab.label}`, icon, tab.title),
            )
          : [goTo('Go to', key, label, icon, title)],
      ),
    ...panels.map(({ key, label, icon = Settings }) =>
      goTo('Settings', `settings/${key}`, label, icon),
    ),
    {
      id: 'sidebar.toggle',
      label: 'Change the sidebar',
      icon: PanelLeft,
      group: 'Appearance',
      shortcut: '⌘B',
      run: toggleSidebar,
    },
    {
      id: 'shortcuts.show',
      label: 'Keyboard shortcuts',
      icon: Keyboard,
      shortcut: '?',
      run: showKeys,
    },
    {
      id: 'theme.change',
      label: `Use the ${otherTheme} theme`,
      icon: otherTheme === 'dark' ? Moon : Sun,
      group: 'Appearance',
      run: () => setTheme(otherTheme),
    },
  ])
}
