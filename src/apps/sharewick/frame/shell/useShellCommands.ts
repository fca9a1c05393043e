import {
  Compass,
  GraduationCap,
  Keyboard,
  type LucideIcon,
  Moon,
  PanelLeft,
  Plus,
  Sun,
} from 'lucide-react'
import { useTheme } from '#core/theme/ThemeProvider.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { accountSections } from '../account/accountSections.ts'
import { useEquity } from '../EquityProvider.tsx'
import type { TopLevelView } from '../navigation/equityNavigation.ts'
import { type OfferedView, placeOf } from '../navigation/offeredViews.ts'
import { viewIcons } from '../navigation/viewIcons.ts'
import { useSettingsPanels } from '../settings/page/useSettingsPanels.ts'

/** What can be added from every screen: its command, and the view that offers it. */
const additions = [
  { command: 'shareholder.add', view: 'stakeholders', label: 'Add stakeholder' },
  { command: 'round.add', view: 'rounds', label: 'Plan a round' },
  { command: 'grant.add', view: 'grants', label: 'Add grant' },
] as const

interface ShellActions {
  /** The view in front, which offers its own commands. */
  view: string
  runAnywhere: (command: string, view: TopLevelView) => void
  addCompany: () => unknown
  startTour: () => void
  toggleSidebar: () => void
  openShortcuts: () => void
  openLearning: () => unknown
}

/** Makes every view, setting and company findable in the palette. */
export function useShellCommands(views: OfferedView[], actions: ShellActions): void {
  const { company, companies, selectCompany, navigate, canEdit } = useEquity()
  const panels = useSettingsPanels()
  const { resolvedTheme, setTheme } = useTheme()
  const otherTheme = resolvedTheme === 'dark' ? 'light' : 'dark'

  const goTo = (group: string, place: string, label: string, icon: LucideIcon): Command => ({
    id: `open.${place}`,
    label,
    icon,
    group,
    run: () => navigate(place),
  })

  useCommands([
    ...views.flatMap(({ key, label, subTabs }) =>
      subTabs.length > 1
        ? subTabs.map((tab) =>
            goTo('Go to', placeOf(key, tab.slug), `${label} › ${tab.label}`, viewIcons[key]),
          )
        : [goTo('Go to', key, label, viewIcons[key])],
    ),
    {
      id: 'sidebar.toggle',
      label: 'Change the sidebar',
      icon: PanelLeft,
      shortcut: '⌘B',
      run: actions.toggleSidebar,
    },
    {
      id: 'learn.open',
      label: 'Learning center',
      icon: GraduationCap,
      group: 'Go to',
      run: actions.openLearning,
    },
    ...additions
      .filter(({ view }) => view !== actions.view && views.some(({ key }) => key === view))
      .map(({ command, view, label }) => ({
        id: `anywhere.${command}`,
        label,
        icon: Plus,
        available: canEdit,
        run: () => actions.runAnywhere(command, view),
      })),
    ...panels
      .filter(({ group }) => group !== 'platform')
      .map(({ key, label, icon, keywords }) => ({
        ...goTo('Settings', `settings/${key}`, label, icon),
        alias: keywords?.join(' '),
      })),
    ...accountSections.map(({ key, label, icon }) =>
      goTo('Your account', `account/${key}`, label, icon),
    ),
    ...companies
      .filter(({ id }) => id !== company.id)
      .map(({ id, name }) => ({
        id: `company.open.${id}`,
        label: `Switch to ${name}`,
        group: 'Companies',
        run: () => selectCompany(id),
      })),
    {
      id: 'company.add',
      label: 'Add company…',
      icon: Plus,
      group: 'Companies',
      run: actions.addCompany,
    },
    {
      id: 'theme.change',
      label: `Use the ${otherTheme} theme`,
      icon: otherTheme === 'dark' ? Moon : Sun,
      group: 'Sharewick',
      run: () => setTheme(otherTheme),
    },
    {
      id: 'tour.start',
      label: 'Take the tour',
      icon: Compass,
      group: 'Sharewick',
      run: actions.startTour,
    },
    {
      id: 'shortcuts.open',
      label: 'Keyboard shortcuts',
      icon: Keyboard,
      group: 'Sharewick',
      run: actions.openShortcuts,
    },
  ])
}
