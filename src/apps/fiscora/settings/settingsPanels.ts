import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { type FinancePanel, settingsGroups } from './FinancePanel.ts'

/** Company matters come first and the app itself last, whichever folder is found first. */
const order = ['company-profile', 'business-profile', 'companies', 'modules']
const groupRank = (key: string) => settingsGroups.findIndex((group) => group.key === key)
const rank = (key: string) =>
  key === 'about'
    ? Number.POSITIVE_INFINITY
    : order.includes(key)
      ? order.indexOf(key)
      : order.length

/** Every panel that a folder of this app lists in its `panels.ts`, in the order of the groups. */
export const settingsPanels: readonly SettingsPanel[] = Object.values(
  import.meta.glob<readonly FinancePanel[]>('../*/**/panels.ts', {
    eager: true,
    import: 'default',
  }),
)
  .flat()
  .map(({ load, for: right = 'settings.view', ...panel }) => ({
    ...panel,
    right: right === 'everyone' ? undefined : right,
    screen: lazyView(load),
  }))
  .sort((a, b) => groupRank(a.group) - groupRank(b.group) || rank(a.key) - rank(b.key))
